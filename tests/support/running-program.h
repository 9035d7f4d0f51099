// The real program inside a test: its main window on the test's own screen, with the real resources and settings file.
#pragma once

#include "host/application.h"
#include "host/resources.h"
#include "windows/window.h"
#include "zyvde-commands.h"
#include "zyvde-vectors.h"

#include <QApplication>
#include <QTest>

class RunningProgram {
  public:
    // Starts with a new document, or with none.
    explicit RunningProgram(bool withDocument = true) { appear(withDocument); }
    // The program ends and starts again, with what it has stored. Pointers to its objects are void afterwards.
    void restart()
    {
        std::destroy_at(&host);
        std::construct_at(&host, folders());
        appear(true);
    }

    static constexpr int patience = 60'000; // milliseconds, for a busy machine

    sDEObject* app() const { return host.object(); }
    sDEObject* document() { return host.documents().active(); }
    QWidget* mainWindow() const { return deqt::widgetOf(host.mainWindow()); }
    // The drawing area of the active document.
    QWidget* area()
    {
        DEWindowCreationData asked{};
        DEProcessMessage(document(), names::get_screen_window, &asked);
        return asked.parent;
    }
    sDEObject* named(const std::wstring& name)
    {
        sDEObject* found = de::memberNamed(document() ? document() : app(), name);
        if (!found) throw std::runtime_error("nothing is called " + QString::fromStdWString(name).toStdString());
        return found;
    }

    // Shortcuts need it after a dialog, as the test's screen has no window manager.
    void comeToFront()
    {
        mainWindow()->activateWindow();
        if (!QTest::qWaitForWindowActive(mainWindow(), patience)) throw std::runtime_error("the window isn't active");
        settle();
    }
    // Lets the program do all that is pending.
    void settle()
    {
        for (int round = 0; round < 3; ++round) {
            DEProcessTasks(0);
            host.pump();
            QApplication::processEvents();
            QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    // As if the entry had been chosen from a menu.
    int command(const std::wstring& entry)
    {
        DEMenuActivated chosen{named(entry), nullptr};
        const int answer = DEProcessMessage(app(), names::notify_menu_activated, &chosen);
        settle();
        return answer;
    }
    unsigned stateOf(const std::wstring& entry)
    {
        DEMenuValue asked{named(entry), nullptr, 0};
        DEProcessMessage(app(), names::get_menu_value, &asked);
        return asked.state;
    }
    int undoSteps()
    {
        DEDocumentStackInfo stack{DEUndoStack};
        DEProcessMessage(document(), names::get_document_stack_size, &stack);
        return stack.count;
    }

    // The function gets the next modal dialog that has no answer yet, and must close it.
    void answerDialog(std::function<void(QWidget*)> answer)
    {
        answers_.push_back(std::move(answer));
        if (watch_.isActive()) return;
        watch_.disconnect();
        QObject::connect(&watch_, &QTimer::timeout, [this] {
            QWidget* dialog = QApplication::activeModalWidget();
            if (!dialog || !dialog->isVisible() || answers_.empty()) return;
            const auto next = std::move(answers_.front());
            answers_.pop_front();
            if (answers_.empty()) watch_.stop();
            QTimer::singleShot(0, dialog, [=] { next(dialog); }); // it may open the next dialog
        });
        watch_.start(10);
    }
    bool awaitsDialog() const { return !answers_.empty(); }

    zyv::Application host{folders()};

  private:
    static zyv::Application::Folders folders() { return {ZYV_LIBRARY_DIR, ZYV_RESOURCE_DIR}; }
    void appear(bool withDocument)
    {
        host.showMainWindow();
        if (withDocument) host.documents().create();
        if (!QTest::qWaitForWindowExposed(mainWindow(), patience)) throw std::runtime_error("no window appears");
        comeToFront();
    }

    std::deque<std::function<void(QWidget*)>> answers_;
    QTimer watch_;
};
