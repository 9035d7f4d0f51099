// The dialogs for files, messages and fonts, and the console.

#include "support/forms.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QFontDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTextBlock>
#include <QTextBrowser>

using namespace names;

namespace {

// Opens the host's dialogs for files, messages and fonts with scripted answers and compares what
// comes back with what was typed or clicked. typeName() and press() just queue an answer; it runs
// once askForFile() or showMessage() has opened the dialog, so they are called first and in the
// order in which the dialogs appear. What a dialog showed is kept in members of the fixture and
// checked after it has closed. The last test writes to the console window and reads its text.
class StandardDialogs : public FormsTest {
  protected:
    void typeName(const QString& name, int filter = 0)
    {
        // Name and filter are captured by copy, since the handler runs after this method has
        // returned.
        answerDialog([=, this](QWidget* dialog) {
            // The dialog must open in the folder of the proposed path. For a proposal in a
            // subfolder this check would fail, so such a test queues its own answer.
            EXPECT_EQ(static_cast<QFileDialog*>(dialog)->directory().path(), folder.path());
            if (filter) choose(child<QComboBox>(dialog, "fileTypeCombo"), filter);
            auto* field = child<QLineEdit>(dialog, "fileNameEdit");
            // Read before the new name replaces it.
            offered = field->text();
            field->setText(name);
            static_cast<QDialog*>(dialog)->accept();
        });
    }
    void press(QMessageBox::StandardButton button)
    {
        answerDialog([=, this](QWidget* box) {
            // The text is saved before the click, because the box may be gone afterwards.
            asked = static_cast<QMessageBox*>(box)->text();
            static_cast<QMessageBox*>(box)->button(button)->click();
        });
    }
    // Relative to the folder; empty when the dialog was cancelled.
    std::string askForFile(int mode, const QString& proposed = "figure.zyv")
    {
        // Kept in a variable because the request holds a pointer into it while the dialog runs.
        const std::wstring start = folder.filePath(proposed).toStdWString();
        std::wstring path;
        // The path starts empty with each call, but the filter is a member and lives on from one
        // call to the next.
        DEOutStreamToString name(path), chosenFilter(filter);
        DEFileDialogData request{mode, start.c_str(), name, chosenFilter, 1, 1};
        const int answer = host.runDialog(file_dialog, &request);
        // The answer has to be 1 when a path was written and 0 when none was.
        EXPECT_EQ(answer, !path.empty());
        // Cuts off the folder and the slash after it. An empty path stays empty.
        return deqt::toQString(path).mid(folder.path().size() + 1).toStdString();
    }
    void makeFile(const QString& name) { QFile(folder.filePath(name)).open(QIODevice::WriteOnly); }

    QTemporaryDir folder;
    QString offered, asked;
    std::wstring filter;
};

} // namespace

TEST_F(StandardDialogs, ANameGetsTheEndingOfItsFilter)
{
    // The .5 must not pass for an ending: the name still gets .zyv.
    typeName("cube 1.5");
    EXPECT_EQ(askForFile(DESaveFile), "cube 1.5.zyv");
    EXPECT_EQ(offered, "figure");
    // Removes what the call before has left there, so that the comparison below sees the filter of
    // this call alone.
    filter.clear();
    typeName("cube", 2);
    EXPECT_EQ(askForFile(DEExportFile), "cube.png");
    EXPECT_EQ(filter, host.text(L"file_dialog_png_high_filter_string"));

    // When opening, a name that exists as typed is taken as it is. One without an ending finds its
    // .zyv file, even with a point or a hyphen in it.
    makeFile("old.xml");
    typeName("old.xml");
    EXPECT_EQ(askForFile(DEOpenFile), "old.xml");
    for (const char* name : {"cone-section", "cube 1.5"}) {
        makeFile(QString(name) + ".zyv");
        typeName(name);
        EXPECT_EQ(askForFile(DEOpenFile), std::string(name) + ".zyv");
    }
    answerDialog([](QWidget* dialog) { dialog->close(); });
    EXPECT_EQ(askForFile(DEOpenFile), "");
}

TEST_F(StandardDialogs, AWholePathIsTakenAsItIsTyped)
{
    QDir(folder.path()).mkdir("n");
    // The two names begin with the same letter, so a completion after that letter could pick the
    // wrong one. The third name, for saving, has no file yet.
    for (const char* name : {"n/cone.zyv", "n/cube.zyv"}) makeFile(name);
    for (const auto& [mode, name] :
         {std::pair(DEOpenFile, "n/cone.zyv"), {DEOpenFile, "n/cube.zyv"}, {DESaveFile, "n/new.zyv"}}) {
        answerDialog([&, name = name](QWidget* dialog) {
            auto* list = child<QAbstractItemView>(dialog, "listView");
            // The folder is read in the background. Typing starts when the list has entries, so
            // that the dialog has names to complete with.
            QTRY_VERIFY(list->model()->rowCount(list->rootIndex()) > 0);
            auto* field = child<QLineEdit>(dialog, "fileNameEdit");
            field->selectAll();
            // Letter by letter with a turn of the event loop after each, as a person types.
            // Setting the text at once would not let the dialog react in between.
            for (const QChar letter : folder.filePath(name)) {
                QTest::keyClicks(field, letter);
                QTest::qWait(1);
            }
            static_cast<QDialog*>(dialog)->accept();
            // If the name was not accepted, the dialog is closed, so the test fails on the empty
            // path and doesn't wait for ever.
            if (dialog->isVisible()) dialog->close();
        });
        EXPECT_EQ(askForFile(mode, "n/figure.zyv"), name);
    }
}

TEST_F(StandardDialogs, WhatStandsBetweenQuotationMarksIsNoNameOfItsOwn)
{
    // With this file there, the part between the marks would be a valid name if the dialog took it
    // by itself.
    makeFile("big.zyv");
    typeName("a \"big\" box");
    EXPECT_EQ(askForFile(DESaveFile), "a 'big' box.zyv");
    // A name from elsewhere is proposed in the same way, and a click opens its file.
    const QString foreign = "cone 3\".zyv";
    makeFile(foreign);
    answerDialog([](QWidget* dialog) { static_cast<QDialog*>(dialog)->accept(); });
    EXPECT_EQ(askForFile(DESaveFile, foreign), "cone 3'.zyv");
    answerDialog([&](QWidget* dialog) {
        auto* list = child<QAbstractItemView>(dialog, "listView");
        QModelIndexList found;
        // The search is repeated until the entry has turned up, because the list fills while
        // events are handled. The assignment inside the condition keeps the last result for use
        // below.
        QTRY_VERIFY(!(found = list->model()->match(list->model()->index(0, 0, list->rootIndex()), Qt::DisplayRole,
                                                   foreign, 1, Qt::MatchExactly))
                         .empty());
        list->setFocus();
        list->setCurrentIndex(found[0]);
        static_cast<QDialog*>(dialog)->accept();
        if (dialog->isVisible()) dialog->close();
    });
    // A file that exists keeps its quotation mark. It is replaced by an apostrophe in names for
    // saving only.
    EXPECT_EQ(askForFile(DEOpenFile), foreign.toStdString());
}

TEST_F(StandardDialogs, NoFileIsReplacedWithoutAYes)
{
    makeFile("taken.zyv");
    typeName("taken");
    // No leads back to the file dialog, which is why a second name is queued. Yes then ends both
    // dialogs.
    press(QMessageBox::No);
    typeName("taken.zyv");
    press(QMessageBox::Yes);
    EXPECT_EQ(askForFile(DESaveFile), "taken.zyv");
    // The second time the dialog offers the refused name, again without its ending.
    EXPECT_EQ(offered, "taken");
    EXPECT_TRUE(asked.contains("taken.zyv") && !asked.contains('/'));
}

TEST_F(StandardDialogs, AMessageBoxAnswersWithItsButton)
{
    press(QMessageBox::No);
    EXPECT_EQ(host.showMessage(DESaveChangesBox, L"<b>Cube"), DENoButton);
    // The name stands in the question letter for letter and is not read as markup.
    EXPECT_TRUE(asked.contains("<b>Cube"));
    press(QMessageBox::Ok);
    EXPECT_EQ(host.showMessage(DEQuestionBox, L"Go on?", DEOkButton | DECancelButton), DEOkButton);
    // Escape counts as Cancel in a box that asks about saving, so closing it by accident doesn't
    // give up the changes.
    answerDialog([](QWidget* box) { QTest::keyClick(box, Qt::Key_Escape); });
    EXPECT_EQ(host.showMessage(DESaveChangesBox, L"Cube"), DECancelButton);
    answerDialog([](QWidget* box) { child(box, "button2")->click(); });
    EXPECT_EQ(host.showMessage(DEHtmlBox, L"<i>Sure?</i>", DEYesButton | DENoButton), DEYesButton);

    // No answer is queued, so the box has to end by itself. It then reports Cancel, although just
    // Yes and No were offered.
    DEMessageBoxData passing{20, DEYesButton | DENoButton, DEWarningBox, 0, L"Nobody answers"};
    EXPECT_EQ(host.runDialog(message_box_dialog, &passing), 1);
    EXPECT_EQ(passing.answer, DECancelButton);
}

TEST_F(StandardDialogs, ALinkInTheAboutBoxShowsATextUntilTheNextClick)
{
    answerDialog([](QWidget* box) {
        auto* text = child<QTextBrowser>(box);
        // The point lies on the first words, which are the link. Its target names a text of the
        // program, which replaces the content; the next click at the same place brings the old one
        // back.
        QTest::mouseClick(text->viewport(), Qt::LeftButton, {}, {20, 12});
        EXPECT_EQ(text->toPlainText(), "Print Preview");
        QTest::mouseClick(text->viewport(), Qt::LeftButton, {}, {20, 12});
        EXPECT_EQ(text->toPlainText(), "Read more");
        box->close();
    });
    EXPECT_EQ(host.showMessage(DEAboutBox, L"<a href=\"print_preview_string\">Read more</a>"), DEOkButton);
}

TEST_F(StandardDialogs, AFontIsWrittenOnlyWhenItIsAccepted)
{
    // Room for four letters and the closing zero, so an accepted "DejaVu Serif" is cut to "Deja"
    // and doesn't run past the end.
    wchar_t family[5] = L"Any";
    DEFontDialogData font{family, 10, 8, std::size(family)};
    // Refused first, while the old values are still there to be compared. Both rounds choose the
    // same new font, and it must be written in the second alone.
    for (const int accept : {0, 1}) {
        answerDialog([=](QWidget* dialog) {
            static_cast<QFontDialog*>(dialog)->setCurrentFont(QFont("DejaVu Serif", 14, QFont::Bold));
            static_cast<QDialog*>(dialog)->done(accept);
        });
        EXPECT_EQ(host.runDialog(font_dialog, &font), accept);
        EXPECT_EQ(std::tuple(std::wstring(family), font.pointSize, font.style),
                  accept ? std::tuple(L"Deja", 14, 1) : std::tuple(L"Any", 10, 8));
    }
}

TEST_F(StandardDialogs, AFontThatIsAcceptedUntouchedKeepsItsStyle)
{
    // "Sans Serif" is a general name for which the system picks a real family. The dialog must
    // give back the name it was given and not the one found for it.
    for (const wchar_t* name : {L"DejaVu Sans", L"Sans Serif"})
        for (const int style : {0, 1, 2, 3}) {
            wchar_t family[64];
            std::wcscpy(family, name);
            DEFontDialogData font{family, 10, style, std::size(family)};
            answerDialog([](QWidget* dialog) { static_cast<QDialog*>(dialog)->accept(); });
            EXPECT_EQ(host.runDialog(font_dialog, &font), 1);
            EXPECT_EQ(std::pair(font.pointSize, font.style), std::pair(10, style)) << name;
            EXPECT_STREQ(family, name);
        }
}

TEST_F(StandardDialogs, TheConsoleShowsEachMessageAsAParagraph)
{
    de::OwnedObject console(DECreateObject(console_window, app(), nullptr));
    DEProcessMessage(console.get(), attach_console_window, nullptr);
    sDEConsole record;
    DEGetConsole(&record);
    record.sendCommand(record.context, DEWarning);
    // The 14 characters are passed without any sign that the message is over. The next message
    // must still begin a paragraph of its own.
    record.putString(record.context, L"<b>never ended", 14);
    // Both pieces belong to one temporary object, which lives to the end of the statement, so they
    // share a paragraph and one prefix.
    de::Message(DEError) << L"two " << L"pieces";
    de::Message(DEDebug) << L"plain";

    const auto* window = static_cast<QTextEdit*>(deqt::widgetOf(console.get()));
    EXPECT_EQ(window->toPlainText(), "WARNING: <b>never ended\nERROR: two pieces\nplain");
    // Blocks count from 0, so this is the second paragraph, the error, and its first piece of text
    // must be red.
    EXPECT_EQ(window->document()->findBlockByNumber(1).begin().fragment().charFormat().foreground().color(),
              QColor(250, 0, 0));
    console.reset();
    sDEConsole after;
    DEGetConsole(&after);
    // Once the window is gone, the program must no longer hand out its record, whose context
    // belonged to that window.
    EXPECT_NE(after.context, record.context);
}
