// Documents on disk. No Qt is needed here.
#pragma once

#include <zyvde-objects.h>

#include <filesystem>
#include <optional>
#include <span>

namespace zyv {

struct ReadDocument {
    enum Outcome { Whole, Incomplete, Unreadable, Damaged, NoDocument };
    sDEObject* document = nullptr; // for Whole and Incomplete
    Outcome outcome = Whole;
    std::error_code reason = {}; // for Unreadable
};

// Makes the document a new member of the application, with its figure linked and computed. It has no window yet.
ReadDocument readDocument(sDEObject* application, const std::filesystem::path& file);

// Chooses page, view and tool, and takes the document as it is now for the state that undo ends at and that is saved.
void beginEditing(sDEObject* document);
void markSaved(sDEObject* document);

sDEObject* firstPage(sDEObject* document); // null without pages

// The old file stays as it is when these fail.
std::error_code writeDocument(sDEObject* document, const std::filesystem::path& file);
std::error_code writeBytes(std::span<const char> bytes, const std::filesystem::path& file);

// Tells whether a file still holds what it held. None when there is no such file.
std::optional<std::size_t> fingerprintOf(const std::filesystem::path& file);

} // namespace zyv
