#pragma once
// What all entry points of the kernel share: handles with a tested type, one trap for exceptions, copying and
// destroying, and the way from an object to its text and back.

#include "mk.h"
#include "numbers/real.h"
#include <memory>
#include <optional>
#include <sstream>
#include <type_traits>
#include <typeinfo>

namespace mk {

// The root of every object behind a handle. A handle is the address of this part of the object, so both directions go
// through an Object pointer.
class Object {
  public:
    virtual ~Object() = default;

  protected:
    Object() = default;
    Object(const Object&) = default;
    Object& operator=(const Object&) = default;
};

// The object behind a handle that is only read; throws std::bad_cast for null and for an object of another class.
template <class T> const T* mk_ccast(const void* handle)
{
    const auto* object = static_cast<const Object*>(handle);
    if (!object) throw std::bad_cast();
    // Nearly every handle is exactly a T, and comparing the type is many times faster than the general cast.
    if (typeid(*object) == typeid(T)) return static_cast<const T*>(object);
    return &dynamic_cast<const T&>(*object);
}

// The same for a handle that is written.
template <class T> T* mk_cast(void* handle)
{
    return const_cast<T*>(mk_ccast<T>(handle));
}

// Hands an object over to the caller of the kernel: createHandle<sMKReal>(std::make_unique<Scalar>()).
template <class Handle> Handle* createHandle(std::unique_ptr<Object> object)
{
    return static_cast<Handle*>(static_cast<void*>(object.release()));
}

// Runs the body of an entry point, which returns a result code, a bool (1 or 0) or a handle. No exception leaves the
// kernel: the answer is then -1, or null where a handle is expected.
template <class Body> auto guarded(Body body) noexcept
{
    using Answer = std::invoke_result_t<Body&>;
    using Result = std::conditional_t<std::is_pointer_v<Answer>, Answer, int>;
    try {
        return Result(body());
    } catch (...) {
        if constexpr (std::is_pointer_v<Result>)
            return Result(nullptr);
        else
            return Result(-1);
    }
}

// Writes the result of a construction when it is defined, and answers whether it is.
template <class T> int assign(const std::optional<T>& result, T* output)
{
    if (result) *output = *result;
    return result.has_value();
}

template <class T> int copyObject(const void* source, void* destination)
{
    return guarded([&] {
        const T* from = mk_ccast<T>(source);
        *mk_cast<T>(destination) = *from;
        return 0;
    });
}

template <class T> int destroyObject(void* handle)
{
    return guarded([&] {
        std::unique_ptr<Object> object(mk_cast<T>(handle));
        return 0;
    });
}

// Collects a text and hands the whole of it to the caller's sink, exactly once, when it is destroyed.
class MKwostream : public std::wstringstream {
  public:
    explicit MKwostream(sMKOutStream* sink);
    ~MKwostream() override;

  private:
    sMKOutStream* sink_;
};

// Writes the text of a T through its `serialize(std::wostream&, const T&)`.
template <class T> int serializeObject(const void* handle, sMKOutStream* sink)
{
    return guarded([&] {
        const T* object = mk_ccast<T>(handle);
        MKwostream out(sink);
        serialize(out, *object);
        return 0;
    });
}

// Reads a T through its `bool parse(TextReader&, T&)`. `end` (may be null) receives the place behind the text, and the
// start of the text on failure.
template <class T> int parseObject(void* handle, const wchar_t* text, const wchar_t** end)
{
    return guarded([&] {
        if (end) *end = text;
        T* object = mk_cast<T>(handle);
        TextReader reader(text);
        if (!text || !parse(reader, *object)) return -1;
        if (end) *end = reader.position();
        return 0;
    });
}

// The object behind sMKReal.
struct Scalar final : Object {
    double value = 0;
};
void serialize(std::wostream& out, const Scalar& real);
bool parse(TextReader& reader, Scalar& real);

} // namespace mk

// The entry points that every kind of handle has: MK_HANDLE(Point3, mk::Point3) defines MKCreatePoint3, MKDestroyPoint3
// and MKCopyPoint3, MK_HANDLE_TEXT(Point3, mk::Point3) defines MKSerializePoint3 and MKParsePoint3.
#define MK_HANDLE(name, Class)                                                                                         \
    sMK##name* MKCreate##name()                                                                                        \
    {                                                                                                                  \
        return mk::guarded([] { return mk::createHandle<sMK##name>(std::make_unique<Class>()); });                     \
    }                                                                                                                  \
    int MKDestroy##name(sMK##name* object)                                                                             \
    {                                                                                                                  \
        return mk::destroyObject<Class>(object);                                                                       \
    }                                                                                                                  \
    int MKCopy##name(sMK##name* source, sMK##name* destination)                                                        \
    {                                                                                                                  \
        return mk::copyObject<Class>(source, destination);                                                             \
    }
#define MK_HANDLE_TEXT(name, Class)                                                                                    \
    int MKSerialize##name(sMK##name* object, sMKOutStream* sink)                                                       \
    {                                                                                                                  \
        return mk::serializeObject<Class>(object, sink);                                                               \
    }                                                                                                                  \
    int MKParse##name(sMK##name* object, const wchar_t* text, const wchar_t** end)                                     \
    {                                                                                                                  \
        return mk::parseObject<Class>(object, text, end);                                                              \
    }
