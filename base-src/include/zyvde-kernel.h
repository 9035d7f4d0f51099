// The math kernel for the classes of the modules: its function table, and every kind of kernel object as a value that
// creates, copies and destroys itself.
#pragma once

#include "mk_table.h"
#include "zyvde.h"

#include <new>
#include <stdexcept>
#include <string>
#include <utility>

namespace de {

// The kernel's functions. Throws when the engine has none, which a message procedure turns into the answer -1.
inline const MKFunctionTable& mk()
{
    if (const MKFunctionTable* table = DEGetMathKernelInstance()) return *table;
    throw std::runtime_error("no math kernel");
}

// Collects what the kernel writes: `mk().MKSerializePoint3(point, MKOutStreamToString(text))`.
struct MKOutStreamToString {
    std::wstring& text;
    sMKOutStream stream;
    explicit MKOutStreamToString(std::wstring& target)
        : text(target),
          stream{[](void* self, const wchar_t* piece, int length) {
                     static_cast<MKOutStreamToString*>(self)->text.append(piece, length);
                 },
                 this}
    {
    }
    MKOutStreamToString(const MKOutStreamToString&) = delete;
    operator sMKOutStream*() { return &stream; }
};

// The kinds of kernel objects that other objects own.
#define DE_KERNEL_KINDS(KIND)                                                                                          \
    KIND(Real)                                                                                                         \
    KIND(Expression)                                                                                                   \
    KIND(Vector3)                                                                                                      \
    KIND(Point3)                                                                                                       \
    KIND(Line3)                                                                                                        \
    KIND(LineParameter3)                                                                                               \
    KIND(LineSubset3)                                                                                                  \
    KIND(Plane3)                                                                                                       \
    KIND(PlaneParameter3)                                                                                              \
    KIND(PlaneSubset3)                                                                                                 \
    KIND(PolygonParameter3)                                                                                            \
    KIND(Conic3)                                                                                                       \
    KIND(ConicParameter3)                                                                                              \
    KIND(ConicSubset3)                                                                                                 \
    KIND(CircleArcParameter3)                                                                                          \
    KIND(Quadric3)                                                                                                     \
    KIND(QuadricParameter3)                                                                                            \
    KIND(QuadricSubset3)                                                                                               \
    KIND(Transfo3)                                                                                                     \
    KIND(Net3)                                                                                                         \
    KIND(NetFoldingContext3)

template <class Raw> struct KernelKind;

#define DE_KERNEL_KIND(Name)                                                                                           \
    template <> struct KernelKind<sMK##Name> {                                                                         \
        static constexpr auto create = &MKFunctionTable::MKCreate##Name;                                               \
        static constexpr auto destroy = &MKFunctionTable::MKDestroy##Name;                                             \
        static constexpr auto copy = &MKFunctionTable::MKCopy##Name;                                                   \
        static constexpr auto serialize = &MKFunctionTable::MKSerialize##Name;                                         \
        static constexpr auto parse = &MKFunctionTable::MKParse##Name;                                                 \
    };
DE_KERNEL_KINDS(DE_KERNEL_KIND)
#undef DE_KERNEL_KIND

// A kernel object as a member or a local value. It is one pointer wide and converts to the handle that the kernel's
// functions take, so that a vector of them is an array of handles.
template <class Raw> class Owned {
    using Kind = KernelKind<Raw>;

  public:
    Owned() : raw_((mk().*Kind::create)())
    {
        if (!raw_) throw std::bad_alloc();
    }
    Owned(const Owned& other) : Owned() { *this = other; }
    Owned(Owned&& other) noexcept : raw_(std::exchange(other.raw_, nullptr)) {}
    ~Owned()
    {
        // The kernel may be gone when the engine was stopped before the object died.
        if (const MKFunctionTable* table = raw_ ? DEGetMathKernelInstance() : nullptr) (table->*Kind::destroy)(raw_);
    }
    Owned& operator=(const Owned& other) { return *this = other.raw_; }
    Owned& operator=(Owned&& other) noexcept
    {
        std::swap(raw_, other.raw_);
        return *this;
    }
    // Copies the value behind another handle.
    Owned& operator=(Raw* other)
    {
        if (raw_ != other && (mk().*Kind::copy)(other, raw_) < 0) throw std::runtime_error("kernel copy");
        return *this;
    }

    operator Raw*() const { return raw_; }

    std::wstring text() const
    {
        std::wstring written;
        if ((mk().*Kind::serialize)(raw_, MKOutStreamToString(written)) < 0) throw std::runtime_error("kernel text");
        return written;
    }
    // False, with the old value kept, when the text is not one of this kind.
    bool read(const wchar_t* text)
    {
        const wchar_t* end = nullptr;
        return text && (mk().*Kind::parse)(raw_, text, &end) >= 0;
    }

  private:
    Raw* raw_;
};

#define DE_KERNEL_VALUE(Name) using Name = Owned<sMK##Name>;
DE_KERNEL_KINDS(DE_KERNEL_VALUE)
#undef DE_KERNEL_VALUE

} // namespace de
