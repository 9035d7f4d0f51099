// Tools belong to the application and outlive the documents that they work on. What they remember of one may be
// destroyed at any time.
#pragma once

#include "zyvde-base-names.h"
#include "zyvde-objects.h"

namespace de {

// A pointer to an object that becomes null when the object is destroyed.
class WeakObject {
  public:
    WeakObject() = default;
    WeakObject(sDEObject* object) : reference_(object ? DECreateObject(names::ref, nullptr, nullptr) : nullptr)
    {
        if (reference_) setElement(reference_.get(), names::target, object);
    }

    operator sDEObject*() const { return DEGetAttributeElement(reference_.get(), names::target, 0); }

    void destroyObject()
    {
        if (sDEObject* object = release()) DEDestroyObject(object);
    }
    // Forgets the object.
    sDEObject* release()
    {
        sDEObject* object = *this;
        reference_.reset();
        return object;
    }

  private:
    OwnedObject reference_;
};

// The same for an object that is there only for a while: it goes with the pointer, unless it is gone already.
class TemporaryObject : public WeakObject {
  public:
    using WeakObject::WeakObject;
    TemporaryObject(TemporaryObject&&) = default;
    TemporaryObject& operator=(TemporaryObject&& other) noexcept
    {
        destroyObject();
        WeakObject::operator=(std::move(other));
        return *this;
    }
    ~TemporaryObject() { destroyObject(); }
};

} // namespace de
