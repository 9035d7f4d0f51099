#include "resources.h"

#include "paths.h"

#include <zyvde-base.h>
#include <zyvde-interface-names.h>
#include <zyvde-objects.h>

#include <unordered_set>

namespace zyv {

namespace {

// A text says "the point A", "this point", "a point" or "a new point". A language has a pattern for each of these forms
// and writes out only those that differ from it, which are among the objects that were just `read`.
void makeForms(sDEObject* application, const de::Objects& typeNames, const de::Objects& read)
{
    const std::unordered_set<sDEObject*> writtenOut(read.begin(), read.end());
    for (const std::wstring prefix : {L"the_", L"this_", L"a_", L"a_new_"}) {
        std::wstring pattern;
        if (!de::appendStringValue(application, (prefix + L"type_pattern").c_str(), pattern)) continue;
        for (sDEObject* typeName : typeNames) {
            std::wstring name, text = pattern;
            if (DEGetID(typeName) <= 0 || !de::appendStringValue(typeName, name)) continue;
            const int id = DEGetStringIndex((prefix + DEGetString(DEGetID(typeName))).c_str(), 1);
            sDEObject* form = DEGetMemberByID(application, id);
            if (writtenOut.contains(form)) continue;
            if (!form) {
                form = DECreateObject(names::string, application, nullptr);
                DEAssignSpecificID(form, id);
            }
            de::setStringArg(text, 0, name.c_str());
            DEProcessMessage(form, names::set_string_value, text.data());
        }
    }
}

} // namespace

bool loadResourceFile(sDEObject* application, const std::filesystem::path& file)
{
    const de::OwnedTree tree(DEParseTreeRepFromLocalFile(wide(file).c_str()));
    if (!tree) return false;
    de::Objects objects, typeNames;
    const int typeNamesElement = DEGetStringIndex(L"type_names", 1);
    for (const sDETreeRep* element = tree->child; element; element = element->next) {
        if (element->name == typeNamesElement)
            DEParseObjectElements(element, application, DEObjectStreamToVector(typeNames));
        else if (sDEObject* object = DEParseObject(element, application, nullptr))
            objects.push_back(object);
    }
    makeForms(application, typeNames, objects);

    for (sDEObject* object : objects) DEUpdatePrimitiveActivity(object);
    for (sDEObject* object : objects) DEScheduleUpdateLinks(object);
    for (sDEObject* object : objects) DEScheduleOperate(object);
    DEProcessTasks(0);
    // So that a document's view is known as one of these, by its lens and direction.
    for (sDEObject* object : objects)
        if (de::isA(object, names::gview3)) DEProcessMessage(object, names::store_reference_view, nullptr);
    return true;
}

std::vector<std::filesystem::path> loadResources(sDEObject* application, const std::filesystem::path& folder)
{
    DEProcessClassMessage(names::gstyle, names::load_application_constants, application);
    std::vector<std::filesystem::path> unread;
    for (const char* name : {"strings_en.zyv", "bitmaps_32.zyv", "application.zyv", "tools.zyv", "menus.zyv"})
        if (!loadResourceFile(application, folder / name)) unread.push_back(folder / name);
    return unread;
}

} // namespace zyv
