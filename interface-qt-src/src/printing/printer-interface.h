// The printer with the user's choices, for the messages of class `printer_interface` and for the print preview.
#pragma once

#include "ground/resources.h"
#include "windows/offscreen.h"

#include <QPointer>
#include <QWidget>

#include <functional>
#include <memory>
#include <optional>

class QPainter;
class QPrinter;

namespace deqt {

enum PrintWhat { PRINT_ALL_PAGES, PRINT_CURRENT_PAGE, PRINT_CURRENT_VIEW };

struct PrinterSettings {
    int printWhat = PRINT_ALL_PAGES;
    double scale = 1;
    int resolution = 150; // dots per inch of the pictures; texts have the printer's own
    // To the paper, which the printer's dialog may still change. Who hasn't chosen is asked if it matters.
    std::optional<bool> isFitted = std::nullopt;
};

// All that is printed goes this way: the user hears of a failure, and a file is replaced when all of it is there.
// `printSheets` paints as the printer is set up, and says whether it could.
DE_EXPORT bool printJob(QPrinter& printer, sDEObject* application, const std::function<bool()>& printSheets);

class DE_EXPORT PrinterInterface {
  public:
    // `object` finds the application's settings and menus; dialogs stand over `parent`.
    PrinterInterface(sDEObject* object, QWidget* parent);
    ~PrinterInterface();

    void setTarget(const DEPrintDialogData& target) { target_ = target; }
    QPrinter& printer();
    QWidget* parent() const { return parent_; }

    PrinterSettings getCurrentSettings() const { return mCurrentSettings; }
    void setCurrentSettings(const PrinterSettings& settings) { mCurrentSettings = settings; }
    void resetCurrentSettings();

    QString getQualitySettingString() const;
    int printingQualityStringToDPI(const QString& quality) const;
    QList<ChoiceItem> getPrintWhatItemList() const;
    QList<ChoiceItem> getQualityItemList() const;

    QSizeF getCurrentPaperSizeInInch();
    double getMaxPrintingScale();
    void fitToPaper();                              // sets the scale, in whole percents
    QImage makePreviewImage(int width, int height); // the whole sheet; null when it can't be drawn

    // Both run a dialog, and answer false when the user cancels it or printing fails.
    bool pageSetup();
    bool printDocument();
    // Prints as the printer is set up, without asking.
    bool print();

  private:
    bool printsView() const;
    double getFittedScale();
    bool chooseSize(); // false when the user cancels
    QRectF printedArea();
    DEDocumentWorkspaceLayout sheetLayout(sDEObject* page, double dotsPerInch);
    QImage drawPicture(sDEObject* page, double dotsPerInch, unsigned renderFlags, const Progress& progress);
    de::Objects pagesToPrint();
    bool printSheet(sDEObject* page, const QImage& picture, QPainter& painter);
    bool printPageText(sDEObject* page, QPainter& painter);

    sDEObject* object_;
    QPointer<QWidget> parent_;
    PrinterSettings mCurrentSettings;
    DEPrintDialogData target_{};
    std::unique_ptr<QPrinter> printer_;
};

} // namespace deqt
