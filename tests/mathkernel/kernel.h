#pragma once
// What the kernel's tests share: a started library and handles that free themselves.

#include "mk.h"
#include <gtest/gtest.h>
#include <memory>
#include <string>

class KernelTest : public testing::Test {
  protected:
    KernelTest()
    {
        static char console; // the kernel only keeps its address
        MKInitLibraryInternal(reinterpret_cast<sDEConsole*>(&console));
    }
};

// A handle as a local variable: auto line = MK_NEW(Line3); it passes for an sMKLine3*.
template <class T> class Owned {
  public:
    Owned(T* handle, int (*destroy)(T*)) : handle_(handle, destroy) {}
    operator T*() const { return handle_.get(); }

  private:
    std::unique_ptr<T, int (*)(T*)> handle_;
};
#define MK_NEW(name) Owned<sMK##name>(MKCreate##name(), MKDestroy##name)

// What an entry point writes: textOf(MKSerializeReal, real). It must hand over the text in one piece.
template <class... Arguments, class... Values> std::wstring textOf(int (*write)(Arguments...), const Values&... values)
{
    struct Sink {
        std::wstring text;
        int calls = 0;
    } sink;
    sMKOutStream stream{[](void* context, const wchar_t* text, int length) {
                            static_cast<Sink*>(context)->text.append(text, length);
                            static_cast<Sink*>(context)->calls++;
                        },
                        &sink};
    write(values..., &stream);
    EXPECT_EQ(sink.calls, 1);
    return sink.text;
}
