// Printing into a PDF file, which is then read as a viewer reads it.

#include "dialogs/progress-dialog.h"
#include "history/history-panel.h"
#include "printing/print-preview.h"
#include "printing/printer-interface.h"
#include "support/forms.h"

#include <QDoubleSpinBox>
#include <QLabel>
#include <QMessageBox>
#include <QPrinter>
#include <QProcess>

#include <csignal>
#include <sys/resource.h>

using namespace deqt;

namespace {

// Prints the three pages of the test document, or one page or view, into a PDF in a temporary
// folder and compares the result with the expected text and places. The fixture points the printer
// at the document, its active page and the view. Outside programs turn the PDF into text or into a
// picture, where the yellow background tells where the view was drawn. Print jobs open modal
// windows, so answers and timers have to be set up before the job starts.
class Printing : public FormsTest {
  protected:
    Printing()
    {
        printer.setTarget({document(), de::askObject(document(), names::get_active_page), view()});
        printer.setCurrentSettings({.resolution = 60});
        printer.printer().setOutputFileName(file);
        printer.printer().setPageSize(QPageSize(QPageSize::A4));
    }

    // Runs a program to its end and returns what it wrote to standard output. One that can't be
    // started or takes too long fails the test here, and the caller goes on with what little was
    // read.
    static QByteArray outputOf(const QString& program, const QStringList& arguments)
    {
        QProcess process;
        process.start(program, arguments);
        EXPECT_TRUE(process.waitForFinished(patience)) << program.toStdString();
        return process.readAllStandardOutput();
    }
    // "|" ends each sheet.
    std::string printedText() const
    {
        // pdftotext ends each page with a form feed, which becomes the bar. Line breaks are
        // dropped, so the text doesn't depend on how the lines were laid out.
        return outputOf("pdftotext", {file, "-"}).replace('\f', '|').replace('\n', "").toStdString();
    }
    // A pixel for each millimetre.
    QImage firstSheet() const { return QImage::fromData(outputOf("pdftoppm", {"-r", "25.4", "-singlefile", file})); }

    // Where the yellow background of the view is.
    static QRect viewIn(const QImage& sheet)
    {
        // Starts null and grows by each pixel that matches. White has as much blue as green and is
        // left out, while 255 green with 230 blue is taken, since 230 is less than 245. Without a
        // match the result stays null.
        QRect found;
        for (int y = 0; y < sheet.height(); ++y)
            for (int x = 0; x < sheet.width(); ++x)
                if (const QRgb pixel = sheet.pixel(x, y); qGreen(pixel) > 240 && qBlue(pixel) < qGreen(pixel) - 10)
                    found |= QRect(x, y, 1, 1);
        return found;
    }
    static void expectNear(const QRect& found, const QRect& wanted)
    {
        // Adds up the errors of both corners. A view shifted by one pixel across and one down
        // gives 2 + 2 = 4 and still passes; a little more fails.
        EXPECT_LE((found.topLeft() - wanted.topLeft()).manhattanLength() +
                      (found.bottomRight() - wanted.bottomRight()).manhattanLength(),
                  4)
            << found.x() << ' ' << found.y() << ' ' << found.width() << ' ' << found.height();
    }

    // Stands before the file name, which is built from it. Being destroyed after the printer, the
    // folder is still there as long as the printer is.
    QTemporaryDir folder;
    const QString file = folder.filePath("sheets.pdf");
    PrinterInterface printer{app(), mainWindow()};
};

} // namespace

TEST_F(Printing, PagesComeInTheirOrderAndAtTheirSize)
{
    ASSERT_TRUE(printer.print());
    EXPECT_EQ(printedText(), "First sheet|Second sheet|Third sheet|");
    expectNear(viewIn(firstSheet()), {10, 10, 190, 135});
    // At 210 by 297 the preview also has one pixel to the millimetre, so the same rectangle
    // applies to it.
    expectNear(viewIn(printer.makePreviewImage(210, 297)), {10, 10, 190, 135});

    printer.printer().setFromTo(2, 3);
    ASSERT_TRUE(printer.print());
    EXPECT_EQ(printedText(), "Second sheet|Third sheet|");
    // Printing must leave no trace in the document, neither an undo step nor a dirty mark.
    EXPECT_EQ(undoSteps(), 0);
    EXPECT_EQ(tell(names::is_document_dirty), 0);
}

TEST_F(Printing, AViewAloneIsFittedInsideTheMargins)
{
    printer.printer().setPageOrientation(QPageLayout::Landscape);
    printer.printer().setPageMargins({20, 30, 20, 45}, QPageLayout::Millimeter);
    printer.setCurrentSettings({PRINT_CURRENT_VIEW, 1, 60});
    // The sheet is 297 by 210. The margins leave 297 - 40 = 257 by 210 - 75 = 135, and the view of
    // 190 by 135 just fits in height, which makes the largest scale 1.
    EXPECT_NEAR(printer.getMaxPrintingScale(), 1, 0.01);
    printer.setCurrentSettings({PRINT_CURRENT_VIEW, 0.6, 60});
    ASSERT_TRUE(printer.print());
    // One sheet without a word: the titles belong to the pages and are not printed with a view
    // alone.
    EXPECT_EQ(printedText(), "|");
    // 0.6 times 190 by 135 is 114 by 81, placed at the left and upper margins.
    expectNear(viewIn(firstSheet()), {20, 30, 114, 81});
    expectNear(viewIn(printer.makePreviewImage(297, 210)), {20, 30, 114, 81});
}

TEST_F(Printing, FittedToThePaperEveryPageIsWhole)
{
    sDEObject* wide = de::membersOf(document(), names::page).back();
    DEPageInfo size = de::pageInfoOf(wide);
    size.width *= 2;
    DEProcessMessage(wide, names::set_page_info, &size);
    printer.fitToPaper();
    // The widest page decides: it is now twice as wide as the paper, so the others shrink with it.
    // For the current page alone, which was not widened, the scale is 1.
    EXPECT_EQ(printer.getCurrentSettings().scale, 0.5);
    printer.setCurrentSettings({PRINT_CURRENT_PAGE, 1, 60});
    printer.fitToPaper();
    EXPECT_EQ(printer.getCurrentSettings().scale, 1);

    // Pages and paper are chosen last.
    printer.setCurrentSettings({PRINT_ALL_PAGES, 1, 60, true});
    // Range and paper are changed after accept(), as the last thing before the dialog returns. The
    // scale therefore has to be worked out after the dialog and not before it.
    answerDialog([this](QWidget* dialog) {
        static_cast<QDialog*>(dialog)->accept();
        printer.printer().setFromTo(1, 2);
        printer.printer().setPageSize(QPageSize(QPageSize::A5));
    });
    EXPECT_TRUE(printer.printDocument());
    EXPECT_EQ(printedText(), "First sheet|Second sheet|");
    // A5 is 148 wide, and 148 / 210 is 0.70 in whole percents. The widened third page is outside
    // the range and doesn't count.
    EXPECT_EQ(printer.getCurrentSettings().scale, 0.7);
    printer.fitToPaper();
    // With the third page back, 148 / 420 gives 0.35.
    EXPECT_EQ(printer.getCurrentSettings().scale, 0.35) << "the next job has all pages again";
}

TEST_F(Printing, WhatIsLargerThanThePaperIsAskedAboutBeforeItIsCutOff)
{
    const auto accept = [](QWidget* dialog) { static_cast<QDialog*>(dialog)->accept(); };
    // A single answer is queued, so no question may follow the print dialog in this case.
    answerDialog(accept);
    EXPECT_TRUE(printer.printDocument()) << "all pages are as large as the paper";
    printer.printer().setPageOrientation(QPageLayout::Landscape);
    // On a landscape sheet the page of 297 is higher than the paper of 210. Cancel prints nothing,
    // No keeps the view at 190 with the rest cut off, and Yes fits it: 190 * 210 / 297 is about
    // 134.
    for (const auto& [button, width] :
         {std::pair{QMessageBox::Cancel, 190}, {QMessageBox::No, 190}, {QMessageBox::Yes, 134}}) {
        // Each round starts without a file and at scale 1. Otherwise the file of one round would
        // answer for the next, and a fitted scale would leave nothing to ask.
        QFile::remove(file);
        printer.setCurrentSettings({PRINT_CURRENT_PAGE, 1, 60});
        answerDialog([&, button = button](QWidget* dialog) {
            // Queued from inside the first answer, before the print dialog is accepted, because
            // the question comes up as soon as that dialog is gone.
            answerDialog(
                [button](QWidget* question) { qobject_cast<QMessageBox*>(question)->button(button)->click(); });
            accept(dialog);
        });
        EXPECT_EQ(printer.printDocument(), button != QMessageBox::Cancel);
        EXPECT_EQ(QFile::exists(file), button != QMessageBox::Cancel);
        if (button != QMessageBox::Cancel) {
            EXPECT_NEAR(viewIn(firstSheet()).width(), width, 2);
        }
    }
}

TEST_F(Printing, AJobThatIsPausedAndCancelledPrintsNothing)
{
    // print() doesn't return before the job has ended, so the clicks come from timers that run in
    // its event loop. Cancel is pressed while the job is still paused.
    QTimer::singleShot(0, [] {
        const QWidget* dialog = QApplication::activeModalWidget();
        child(dialog, "buttonSuspend")->click();
        QTimer::singleShot(20, [dialog] { child(dialog, "buttonCancel")->click(); });
    });
    EXPECT_FALSE(printer.print());
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(Printing, APausedJobWaitsAndGoesOn)
{
    PrintProgressDialog dialog(mainWindow());
    dialog.show();
    child(&dialog, "buttonSuspend")->click();
    bool resumed = false;
    QTimer::singleShot(30, [&] {
        resumed = child(&dialog, "buttonResume")->isEnabled();
        child(&dialog, "buttonResume")->click();
    });
    // On its own this call would return long before the 30 milliseconds are over. That resumed is
    // true afterwards shows that the pause held it until Resume was clicked.
    QApplication::processEvents();
    EXPECT_TRUE(resumed && dialog.isVisible());
}

TEST_F(Printing, AFailureIsReported)
{
    DocumentHistory words;
    words.setDocument(document());
    // Two kinds of print job share one printer object and must fail in the same manner.
    const std::function<bool()> ways[] = {[this] { return printer.print(); },
                                          [&] { return words.print(printer.printer()); }};
    QTimer closer;
    int reports = 0;
    // Closes whatever message box is open and counts it, since close() yields true, which adds 1.
    // As a timer it also runs while a box blocks the job.
    QObject::connect(&closer, &QTimer::timeout, [&] {
        if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) reports += box->close();
    });
    closer.start(10);
    for (const auto& print : ways) {
        printer.printer().setOutputFileName(folder.filePath("missing/sheets.pdf"));
        reports = 0;
        EXPECT_FALSE(print());
        EXPECT_EQ(reports, 1);

        // On a full disk the older file stays, and nothing else does.
        printer.printer().setOutputFileName(file);
        ASSERT_TRUE(print());
        const std::string before = printedText();
        printer.printer().setFromTo(1, 1);
        rlimit limit{};
        // The old limit is kept to be put back. Just the soft limit is lowered: a process may
        // raise that again up to the hard one, but not a lowered hard limit.
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit small{2000, limit.rlim_max};
        // Writing past the limit sends SIGXFSZ, which would end the test program. When it is
        // ignored, the write fails with an error instead, as on a full disk.
        const auto handler = signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        const bool printed = print();
        // Put back before anything else is done, as the programs started by printedText() would
        // inherit the small limit.
        setrlimit(RLIMIT_FSIZE, &limit);
        signal(SIGXFSZ, handler);
        EXPECT_FALSE(printed);
        // One report for the missing folder and one for the full disk; the successful job between
        // them must add none.
        EXPECT_EQ(reports, 2);
        EXPECT_EQ(printedText(), before);
        // Hidden files are listed too, so a half-written temporary file would be noticed.
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList{"sheets.pdf"});
        EXPECT_EQ(printer.printer().outputFileName(), file);
    }
}

TEST_F(Printing, ThePreviewPrintsWhatItShows)
{
    answerDialog([this](QWidget* dialog) {
        auto* scale = child<QDoubleSpinBox>(dialog);
        // The page is as large as the paper, so fitting gives 100 percent. The second click
        // switches fitting off again, to leave the scale to what is typed.
        child(dialog, "AdjustToPaperCheckBox")->click();
        EXPECT_EQ(scale->value(), 100);
        child(dialog, "AdjustToPaperCheckBox")->click();
        // Point and comma both work, and a percent sign may follow. 5 is raised to the minimum of
        // 10 and 12000 lowered to 1000. In the fifth case the comma and the x are ignored, which
        // leaves 50.
        for (const auto& [typed, percents] : {std::pair{"87.5", 87.5},
                                              {"87,5 %", 87.5},
                                              {"5", 10.0},
                                              {"12000", 1000.0},
                                              {",5x0", 50.0},
                                              {"50", 50.0}}) {
            scale->selectAll();
            // The return key finishes the entry. It must not press a button of the dialog, which
            // is why the dialog has to be visible after the loop.
            QTest::keyClicks(scale, typed + QString('\r'));
            EXPECT_EQ(printer.getCurrentSettings().scale, percents / 100) << typed;
        }
        EXPECT_TRUE(dialog->isVisible());
        expectNear(viewIn(child<QLabel>(dialog, "PreviewArea")->pixmap().toImage()), {10, 10, 96, 68});
        choose(child<QComboBox>(dialog, "comboPrintQuality"), 0);
        EXPECT_EQ(printer.getCurrentSettings().resolution, 150);
        // Queued before the click, which opens the print dialog and waits for it.
        answerDialog([](QWidget* printDialog) { static_cast<QDialog*>(printDialog)->accept(); });
        child(dialog, "pushButtonPrint")->click();
    });
    runPrintPreview(printer, mainWindow());
    EXPECT_EQ(printedText(), "First sheet|");
    // The last scale typed was 50 percent, so the place and size of the full sheet, 10, 10, 190
    // and 135, are halved.
    expectNear(viewIn(firstSheet()), {5, 5, 95, 67});
}
