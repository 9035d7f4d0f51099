// application: owns the documents, and holds the settings that all of them share.
//
// document: as long as no module brings one with pages and views, a plain holder of objects.
#include "application.h"

#include <zyvde-base.h>
#include <zyvde-class.h>

using namespace names;

namespace {

const de::Class<> application_class{.id = application, .parent = settings, .messages = {{query_accept_member, 1}}};

// Reading a document only creates its objects. They are to be linked and computed.
int bringUpToDate(sDEObject* object)
{
    std::vector<sDEObject*> members;
    DEGetMembersMatchingClass(object, 0, DEObjectStreamToVector(members));
    for (sDEObject* member : members)
        if (!DEGetObjectStateBits(member, DEInactivable)) DEUpdatePrimitiveActivity(member);
    for (sDEObject* member : members) DEScheduleUpdateLinks(member);
    for (sDEObject* member : members) DEScheduleOperate(member);
    return 0;
}

const de::Class<> document_class{
    .id = document,
    .stored = {{tavroml_version, [](std::wstring& text) { text = DEFileVersion; }, [](const wchar_t*) {}}},
    .messages = {{query_accept_member, 1}, {queue_document_tasks, bringUpToDate}}};

} // namespace

bool registerApplicationClasses()
{
    DESetStringIndex(L"application", application);
    DESetStringIndex(L"document", document);
    DESetStringIndex(L"queue_document_tasks", queue_document_tasks);
    return de::registerClass(application_class) &&
           (DEGetClassMessageProc(document) || de::registerClass(document_class));
}
