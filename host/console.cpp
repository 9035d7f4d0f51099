#include "console.h"

#include <zyvde-interface-names.h>

#include <utility>

namespace zyv {

void Console::record()
{
    using Entries = std::deque<Entry>;
    constexpr size_t most_kept = 500;
    const sDEConsole recorder{[](void* context, int level) {
                                  auto& entries = *static_cast<Entries*>(context);
                                  if (level != DEEnd) entries.push_back({level, {}});
                                  if (entries.size() > most_kept) entries.pop_front();
                              },
                              [](void* context, const wchar_t* text, int length) {
                                  auto& entries = *static_cast<Entries*>(context);
                                  if (!entries.empty()) entries.back().text.append(text, length);
                              },
                              &entries_};
    DESetConsole(&recorder);
}

void Console::forget(std::wstring_view word)
{
    std::erase_if(entries_, [=](const Entry& entry) { return entry.text.find(word) != word.npos; });
}

void Console::show(sDEObject* application, const std::wstring& title)
{
    if (!window_) window_ = DECreateObject(names::console_window, application, nullptr);
    if (!window_) return;
    DEProcessMessage(window_, names::set_window_title, const_cast<wchar_t*>(title.c_str()));
    DEProcessMessage(window_, names::attach_console_window, nullptr);
    DEProcessMessage(window_, names::show_window, nullptr);
    for (const Entry& entry : std::exchange(entries_, {})) de::Message(entry.level) << entry.text;
}

} // namespace zyv
