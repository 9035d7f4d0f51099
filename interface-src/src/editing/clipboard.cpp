// What was copied last, a string of bytes for each kind of data. A clipboard that has a system_clipboard for a member
// shares its data with other programs; one without is a scratch pad.

#include "zyvde-class.h"
#include "zyvde-commands.h"
#include "zyvde-interface-names.h"

#include <map>

using namespace names;

namespace de {

namespace {

struct Clipboard : Uncopied {
    std::map<int, std::string> data;
    sDEObject* system = nullptr;

    int forward(auto message, auto record, int alone) const
    {
        return system ? DEProcessMessage(system, message, record) : alone;
    }
};

int clear(sDEObject* object, Clipboard& rep)
{
    rep.data.clear();
    DEClearAttribute(object, in_objects);
    return rep.forward(clear_clipboard, nullptr, 1);
}

int setData(Clipboard& rep, DEClipboardItem& item)
{
    if (!item.mData) return -1;
    rep.data[item.type] = std::string(item.mData);
    DEClipboardItem stored{item.type, rep.data[item.type].c_str()};
    rep.forward(set_clipboard_data, &stored, 1);
    return 1;
}

int getData(const Clipboard& rep, DEClipboardItem& item)
{
    const auto found = rep.data.find(item.type);
    item.mData = found == rep.data.end() ? nullptr : found->second.c_str();
    return item.mData ? 1 : rep.forward(get_clipboard_data, &item, 0);
}

int hasData(const Clipboard& rep, DEClipboardItem& item)
{
    return rep.data.contains(item.type) ? 1 : rep.forward(has_clipboard_data, &item, 0);
}

int acceptMember(const Clipboard& rep, const int& classId)
{
    return DEIsClassA(classId, system_clipboard) > 0 ? !rep.system : passOn;
}

int followMember(Clipboard& rep, int message, sDEObject* member)
{
    if (message == notify_member_added && isA(member, system_clipboard)) rep.system = member;
    if (message == notify_member_removed && member == rep.system) rep.system = nullptr;
    return passOn;
}

const Class<Clipboard> clipboard_class{
    .id = clipboard,
    .birth = DEDefined | DENoSerialize,
    .attributes = {{in_objects, any}}, // what a copy uses in its own document
    .messages = {{query_accept_member, acceptMember},
                 {notify_member_added, followMember},
                 {notify_member_removed, followMember},
                 {clear_clipboard, clear},
                 {flush_clipboard, [](const Clipboard& rep) { return rep.forward(flush_clipboard, nullptr, 1); }},
                 {set_clipboard_data, setData},
                 {get_clipboard_data, getData},
                 {has_clipboard_data, hasData}},
};

} // namespace

DE_REGISTRATION(Clipboard, clipboard_class)

} // namespace de
