// The documents that have a window: making, opening, saving, exporting and closing them, with the questions and
// messages that belong to it.
#pragma once

#include <zyvde.h>

#include <filesystem>
#include <optional>

namespace zyv {

class Application;

class Documents {
  public:
    struct Open {
        sDEObject* document;
        std::filesystem::path file; // empty until it is saved
        bool isIncomplete = false;  // some of the file was not understood, and saving over it would lose that
        std::optional<std::size_t> fingerprint = {}; // of the file as it was read or written here
    };

    explicit Documents(Application& application) : application_(application) {}

    const std::vector<Open>& all() const { return open_; }
    sDEObject* active() const { return active_; }
    const Open* find(const sDEObject* document) const;
    std::wstring nameOf(sDEObject* document) const;

    // Each answers null when the user has been told why not.
    sDEObject* create();
    sDEObject* createFrom(const std::filesystem::path& templateFile);
    sDEObject* open(const std::filesystem::path& file);
    void chooseAndOpen();
    void revert(sDEObject* document);
    bool hasNewerFile(const sDEObject* document) const; // than was read or written here

    // False when the user cancelled, or has been told why it failed.
    bool save(sDEObject* document);
    bool saveAs(sDEObject* document);
    bool saveTo(sDEObject* document, const std::filesystem::path& file);
    bool exportActivePage(sDEObject* document);
    bool exportFirstPage(const std::filesystem::path& file, const std::filesystem::path& picture);

    // Asks about unsaved changes. After true the document is no longer one of these, and the caller destroys it.
    bool release(sDEObject* document);
    bool close(sDEObject* document);
    bool mayCloseAll(); // asks for the changed ones
    bool closeAll(bool isAgreed = false);

    void activated(sDEObject* document); // null when all are minimized
    void forget(sDEObject* document);

  private:
    Open* entry(const sDEObject* document) { return const_cast<Open*>(find(document)); }
    bool wouldLose(const Open& open) const;
    const Open* holderOf(const std::filesystem::path& file) const;
    Open read(const std::filesystem::path& file);
    sDEObject* readAgain(sDEObject* document, const wchar_t* question); // answers the one that is open then
    sDEObject* show(const Open& open, const std::wstring& label);
    bool mayClose(sDEObject* document);
    std::filesystem::path proposalFor(sDEObject* document, const char* ending) const;
    bool exportPage(sDEObject* document, sDEObject* page, const std::filesystem::path& picture, bool isFine);
    void fail(const wchar_t* key, const std::filesystem::path& file, const std::string& reason = {});

    Application& application_;
    std::vector<Open> open_;
    sDEObject* active_ = nullptr;
    int untitledCount_ = 0;
};

} // namespace zyv
