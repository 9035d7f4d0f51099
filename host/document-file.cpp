#include "document-file.h"

#include "resources.h"

#include <zyvde-interface-names.h>

#include <memory>
#include <unistd.h>
#include <utility>

namespace zyv {

namespace {

using Tree = std::unique_ptr<sDETreeRep, decltype(&DEDestroyTreeRep)>;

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
    const Tree tree(DEParseTreeRepFromLocalFile(wide(file).c_str()), DEDestroyTreeRep);
    if (!tree) return {nullptr, ReadDocument::Damaged};
    if (tree->name != names::document) return {nullptr, ReadDocument::NoDocument};

    // With an id, the file would be read into whatever member of the application has the same.
    dropElements(*tree, names::id);
    int problems = 0;
    sDEObject* document = DEParseObjectChecked(tree.get(), application, nullptr, &problems);
    if (!document) return {nullptr, ReadDocument::Damaged};
    DEAssignIDToMembers(document);
    DEProcessMessage(document, names::queue_document_tasks, nullptr);
    DEProcessTasks(0);
    return {document, problems ? ReadDocument::Incomplete : ReadDocument::Whole};
}

void beginEditing(sDEObject* document)
{
    sDEObject* view = nullptr;
    DEProcessMessage(document, names::get_active_view, &view);
    DEProcessTasks(0);
    DEProcessMessage(document, names::mark_document_recovery_state, nullptr);
    int dirty = 0;
    DEProcessMessage(document, names::set_document_dirty, &dirty);
}

std::error_code writeDocument(sDEObject* document, const std::filesystem::path& file)
{
    const Tree tree(DESerializeObject(document), DEDestroyTreeRep);
    if (!tree) return make_error_code(std::errc::not_enough_memory);
    // The label is the path, and a file that is handed on should not tell its author's folders.
    dropElements(*tree, names::label);
    errno = 0;
    return DESerializeTreeRepToLocalFile(tree.get(), wide(file).c_str()) == 1 ? std::error_code() : lastError();
}

} // namespace zyv
