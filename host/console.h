// The engine's messages. They are kept until somebody opens the window that shows them.
#pragma once

#include <zyvde.h>

#include <deque>

namespace zyv {

class Console {
  public:
    struct Entry {
        int level;
        std::wstring text;
    };

    // From now on the engine's messages come here.
    void record();
    const std::deque<Entry>& entries() const { return entries_; }
    void forget(std::wstring_view word); // the entries that hold it
    // The window takes over, and begins with what was kept.
    void show(sDEObject* application, const std::wstring& title);

  private:
    std::deque<Entry> entries_;
    sDEObject* window_ = nullptr;
};

} // namespace zyv
