#include "document-file.h"

#include "paths.h"

#include <zyvde-views.h>
#include <zyvde-windows.h>

#include <algorithm>
#include <fstream>
#include <unistd.h>
#include <unordered_set>
#include <utility>

namespace zyv {

namespace {

void dropElements(sDETreeRep& node, int name)
{
    for (sDETreeRep** link = &node.child; *link;) {
        sDETreeRep* element = *link;
        if (element->name != name) {
            link = &element->next;
            continue;
        }
        *link = std::exchange(element->next, nullptr);
        DEDestroyTreeRep(element);
    }
}

// In a damaged file a relation may claim an object that isn't its own: one of another class, or one that has its maker
// already. It would take the object's value away. Answers how many claims were refused that may be a loss.
int refuseWrongOutputs(sDEObject* document)
{
    int refused = 0;
    std::unordered_set<sDEObject*> made;
    for (sDEObject* relation : de::membersOf(document)) {
        int taken = 0;
        bool makesAnother = false;
        for (const int name : de::outputAttributesOf(relation)) {
            if (name == names::out_real && de::isA(relation, names::expression_instance)) continue; // it computes none
            const de::Objects outputs = de::elementsOf(relation, name);
            const auto isTaken = [&](sDEObject* output) { return output && !made.insert(output).second; };
            DEQueryAcceptAttribute query{static_cast<int>(outputs.size()), name};
            const bool fits = DEProcessMessage(relation, names::query_accept_attribute, &query) > 0;
            if (fits && std::ranges::none_of(outputs, isTaken)) {
                makesAnother = true;
                continue;
            }
            de::Message(DEWarning) << relation << L" computes an object that isn't its own.";
            DEClearAttribute(relation, name);
            ++(fits ? taken : refused);
        }
        // The copy of a page used to claim the marks of distances on other pages, beside the distances themselves.
        if (!makesAnother) refused += taken;
    }
    return refused;
}

std::error_code lastError()
{
    return {errno ? errno : EIO, std::generic_category()};
}

} // namespace

ReadDocument readDocument(sDEObject* application, const std::filesystem::path& file)
{
    if (access(file.c_str(), R_OK) != 0) return {nullptr, ReadDocument::Unreadable, lastError()};
    if (std::error_code ignored; is_directory(file, ignored))
        return {nullptr, ReadDocument::Unreadable, make_error_code(std::errc::is_a_directory)};
    const de::OwnedTree tree(DEParseTreeRepFromLocalFile(wide(file).c_str()));
    if (!tree) return {nullptr, ReadDocument::Damaged};
    if (tree->name != names::document) return {nullptr, ReadDocument::NoDocument};

    // With an id, the file would be read into whatever member of the application has the same.
    dropElements(*tree, names::id);
    int problems = 0;
    sDEObject* document = DEParseObjectChecked(tree.get(), application, nullptr, &problems);
    if (!document) return {nullptr, ReadDocument::Damaged};
    DEAssignIDToMembers(document);
    problems += refuseWrongOutputs(document); // a reference to nothing may have found something by now
    DEProcessMessage(document, names::queue_document_tasks, nullptr);
    DEProcessTasks(0);
    return {document, problems ? ReadDocument::Incomplete : ReadDocument::Whole};
}

void beginEditing(sDEObject* document)
{
    de::askObject(document, names::get_active_view);
    DEProcessTasks(0);
    DEProcessMessage(document, names::mark_document_recovery_state, nullptr);
    markSaved(document);
}

void markSaved(sDEObject* document)
{
    int dirty = 0;
    DEProcessMessage(document, names::set_document_dirty, &dirty);
}

sDEObject* firstPage(sDEObject* document)
{
    const de::Objects pages = de::membersOf(document, names::page);
    const auto numberOf = [](sDEObject* page) {
        DEPageInfo info{};
        DEProcessMessage(page, names::get_page_info, &info);
        return static_cast<unsigned>(info.number); // a page without a number stands last
    };
    return pages.empty() ? nullptr : std::ranges::min(pages, {}, numberOf);
}

std::error_code writeDocument(sDEObject* document, const std::filesystem::path& file)
{
    const de::OwnedTree tree(DESerializeObject(document));
    if (!tree) return make_error_code(std::errc::not_enough_memory);
    errno = 0;
    return DESerializeTreeRepToLocalFile(tree.get(), wide(file).c_str()) == 1 ? std::error_code() : lastError();
}

std::error_code writeBytes(std::span<const char> bytes, const std::filesystem::path& file)
{
    errno = 0;
    sDEByteStreamToLocalFile* out = DEGetByteStreamToLocalFile(wide(file).c_str());
    if (!out) return lastError();
    out->putBytes(out->context, bytes.data(), static_cast<int>(bytes.size()));
    return DEDestroyByteStreamToLocalFile(out) == 1 ? std::error_code() : lastError();
}

std::optional<std::size_t> fingerprintOf(const std::filesystem::path& file)
{
    // What comes through a pipe can be read only once.
    if (std::error_code ignored; !is_regular_file(file, ignored)) return {};
    std::ifstream in(file, std::ios::binary);
    return std::hash<std::string>()({std::istreambuf_iterator(in), {}});
}

} // namespace zyv
