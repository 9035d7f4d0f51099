/*
 * The panel puts the text view beside its scroll bar and a foldable row of options, and decides
 * when the text has to be drawn again. Every change of an option goes through change(), which
 * writes the values to the history, marks the document and calls refresh(). That function brings
 * the history up to date, compares all that the picture depends on with what was last shown, and
 * repaints only if something differs. Copying and printing start from the same HTML, not from the
 * drawn text.
 */
#include "history-panel.h"

#include "ground/form.h"
#include "ground/resources.h"
#include "markup/text-paragraphs.h"
#include "printing/printer-interface.h"
#include "windows/system-clipboard.h"
#include "windows/window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QClipboard>
#include <QMenu>
#include <QMouseEvent>
#include <QPrintDialog>
#include <QPrinter>
#include <QScrollBar>

using namespace names;

namespace deqt {

namespace {

// Shared by serialize() and parse(), which must use the same key to find the place again.
constexpr wchar_t settings_key[] = L"history_window";

QToolButton* makeButton(const QByteArray& name, const QByteArray& tipKey)
{
    auto* button = make<QToolButton>(name, {}, tipKey);
    button->setAutoRaise(true);
    // A click leaves the keyboard focus where it was, for instance in the drawing.
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}

} // namespace

// The arrow and the scroll bar have a column of their own, so that they cover no text and never change its lines.
DocumentHistory::DocumentHistory(QWidget* parent)
    : QWidget(parent),
      view_(new DocumentHistoryView),
      scrollBar_(new QScrollBar(Qt::Vertical)),
      toggleButton_(makeButton("history_config", "history_config_menu_string")),
      showHiddenBox_(make<QCheckBox>("history_show_hidden", "view_show_hidden_string")),
      syntheticBox_(make<QCheckBox>("history_synthetic", "history_synthetic_menu_string")),
      configPanel_(makeConfigPanel())
{
    setObjectName("history");
    setContextMenuPolicy(Qt::PreventContextMenu); // not that of the main window
    auto* content = new QVBoxLayout;
    content->addWidget(configPanel_);
    content->addWidget(view_, 1);
    auto* side = new QVBoxLayout;
    side->addWidget(toggleButton_);
    side->addWidget(scrollBar_, 1);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(content, 1);
    layout->addLayout(side);

    // As wide as the scroll bar below it, so that the column takes no more room than the bar
    // needs.
    toggleButton_->setFixedSize(scrollBar_->sizeHint().width(), 24);
    showConfigPanel(false);
    view_->installEventFilter(this);
    // isHidden() tells whether the options were folded away, even while the whole panel is not on
    // the screen; isVisible() would be false then in either case.
    connect(toggleButton_, &QToolButton::clicked, this, [this] { showConfigPanel(configPanel_->isHidden()); });
    // The scroll bar owns the position. When its range shrinks, Qt limits the value, and the
    // view's offset follows through this signal.
    connect(scrollBar_, &QScrollBar::valueChanged, view_, &DocumentHistoryView::setScrollOffset);
}

// Called from the constructor's list of initialisers, so both check boxes must be declared before
// configPanel_ in the class: they are put into the layout here.
QWidget* DocumentHistory::makeConfigPanel()
{
    auto* buttons = new QHBoxLayout;
    // From "print" come the object name "history_print" and the picture "print_bitmap".
    const auto add = [&](const QByteArray& name, const char* tipKey, auto slot) {
        QToolButton* button = makeButton("history_" + name, tipKey);
        button->setIcon(pictureNamed(name + "_bitmap"));
        button->setIconSize({20, 20});
        connect(button, &QToolButton::clicked, this, slot);
        buttons->addWidget(button);
    };
    add("print", "history_print_menu_string", &DocumentHistory::slotPrint);
    add("copy", "history_copy_menu_string", &DocumentHistory::slotCopy);
    add("font", "te_font_menu_string", &DocumentHistory::slotFont);
    buttons->addStretch();

    auto* panel = new QWidget;
    auto* layout = new QVBoxLayout(panel);
    layout->setContentsMargins(4, 0, 0, 4);
    layout->setSpacing(2);
    layout->addLayout(buttons);
    for (const auto& [box, option] : {std::pair{showHiddenBox_, &DEHistoryValues::hiddenFilter},
                                      std::pair{syntheticBox_, &DEHistoryValues::syntheticFilter}}) {
        box->setFocusPolicy(Qt::NoFocus);
        // Uses clicked and not toggled, because refresh() sets the boxes with setChecked(), which
        // must not change the options again.
        connect(box, &QCheckBox::clicked, this, [this, option = option] { toggle(option); });
        layout->addWidget(box);
    }
    return panel;
}

void DocumentHistory::showConfigPanel(bool shown)
{
    // Showing or hiding the options changes the height of the view, and its resize event then fits
    // the scroll bar.
    configPanel_->setVisible(shown);
    toggleButton_->setIcon(pictureNamed(shown ? "arrow_down_bitmap" : "arrow_left_bitmap"));
}

// ---------------------------------------------------------------------------------------------- the document

void DocumentHistory::setDocument(sDEObject* document)
{
    // Does not draw by itself. Text and scroll bar follow with the next refresh() that finds a
    // history.
    view_->setDocument(document);
}

int DocumentHistory::refresh()
{
    if (!isVisible() || !view_->history()) return 0;
    const DEHistoryValues values = view_->getHistoryValues();
    // The box says "show" where the value says "filter", hence the negation here and not for the
    // other box.
    showHiddenBox_->setChecked(!values.hiddenFilter);
    syntheticBox_->setChecked(values.syntheticFilter);
    // Has to come before the text is serialized below, or the comparison would use the old text.
    const bool isNew = DEProcessMessage(view_->history(), update_history_data, nullptr) == 1;

    // Painting would make the whole window put a second picture together for each frame of a drag.
    Shown now{{},
              convertDEFont(&values.font),
              de::documentSet(view_->document(), DEHighlightedSet),
              de::documentSet(view_->document(), DESelectionSet)};
    std::erase_if(now.highlighted, [](sDEObject* one) { return !DEGetID(one); }); // previews are new with every move
    TKTextSerialize(view_->text(), DEOutStreamToString(now.markup));
    // A change of only the font, the highlighting or the selection gets past this line and is
    // drawn, but the result is still 0, since the text itself is not new.
    if (now == shown_ && !isNew) return 0;
    shown_ = std::move(now);
    fitScrollBar();
    view_->updateContents();
    return isNew;
}

int DocumentHistory::serialize(sDEObject* settings) const
{
    // The parent is the dock whose place is saved. Without one nothing is written.
    if (parentWidget()) WindowSaveInfo(WindowGetInfo(parentWidget()), settings_key, settings);
    return parentWidget() != nullptr;
}

int DocumentHistory::parse(sDEObject* settings)
{
    DEWindowInfo info{};
    if (!parentWidget() || !WindowLoadInfo(info, settings_key, settings)) return 0;
    WindowSetInfo(parentWidget(), info, true);
    return 1;
}

// ---------------------------------------------------------------------------------------------- scrolling

void DocumentHistory::fitScrollBar()
{
    // A text 900 high in a view of 300 gives a range of 0 to 600. A text that fits gives 0, which
    // also disables the bar.
    const int overflow = std::max(view_->textSize(view_->width()).height() - view_->height(), 0);
    scrollBar_->setRange(0, overflow);
    // One twelfth of the panel, but at least 30: a height of 600 gives 50, one of 240 gives 30 and
    // not 20.
    scrollBar_->setSingleStep(std::max(height() / 12, 30));
    scrollBar_->setPageStep(view_->height());
    scrollBar_->setEnabled(overflow);
}

bool DocumentHistory::eventFilter(QObject*, QEvent* event)
{
    // The view has its new size by the time this event arrives. Returning false below lets the
    // view handle the event as well.
    if (event->type() == QEvent::Resize) fitScrollBar();
    return false;
}

// Not through the application, which would bring back here what the scroll bar has no use for.
void DocumentHistory::wheelEvent(QWheelEvent* event)
{
    static_cast<QObject*>(scrollBar_)->event(event);
    // Also at the end of the range, so that the wheel does not go on to scroll something around
    // the panel.
    event->accept();
}

// ---------------------------------------------------------------------------------------------- commands

void DocumentHistory::mouseReleaseEvent(QMouseEvent* event)
{
    // Releases over the view arrive here only if the view did not accept them, as with a secondary
    // click beside the names.
    if (!(getMouseModifierFlags(event->modifiers(), event->button()) & DE_MODIFIER_SECONDARY)) return;
    auto* menu = new QMenu(this);
    menu->setObjectName("doc_history_menu");
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(textNamed("te_font_menu_string"), this, &DocumentHistory::slotFont);
    menu->addSeparator();
    for (QCheckBox* box : {showHiddenBox_, syntheticBox_}) {
        // The entry clicks the box instead of changing the option, so menu and box take the same
        // way through toggle().
        QAction* entry = menu->addAction(box->text(), box, &QCheckBox::click);
        entry->setCheckable(true);
        entry->setChecked(box->isChecked());
    }
    menu->addSeparator();
    menu->addAction(textNamed("history_copy_menu_string"), this, &DocumentHistory::slotCopy);
    menu->addAction(textNamed("history_print_menu_string"), this, &DocumentHistory::slotPrint);
    menu->popup(event->globalPosition().toPoint());
}

void DocumentHistory::change(const DEHistoryValues& values)
{
    if (!view_->history()) return;
    view_->setHistoryValues(values);
    DEProcessMessage(view_->document(), mark_document_recovery_state, nullptr);
    refresh();
}

void DocumentHistory::toggle(Option option)
{
    DEHistoryValues values = view_->getHistoryValues();
    // Turns round the stored value, not the state of the box, which refresh() then sets from the
    // result.
    values.*option = !(values.*option);
    change(values);
}

void DocumentHistory::slotFont()
{
    DEHistoryValues values = view_->getHistoryValues();
    wchar_t family[1024];
    // The dialog writes into this array. The values point to it afterwards, so it must last until
    // change() has returned.
    DEFontDialogData font{family, values.font.pointSize, values.font.style, std::size(family)};
    setTo(family, font.capacity, toQString(values.font.family));
    const QPointer<QWidget> alive(this);
    // The dialog runs an event loop in which the panel can be destroyed; after that no member may
    // be touched.
    if (!FontDialog::getFont(&font, this) || !alive) return;
    values.font = {family, font.pointSize, font.style};
    change(values);
}

QString DocumentHistory::html() const
{
    QString markup;
    TKIGetHtmlString(view_->text(), DEOutStreamToQString(markup));
    return markup;
}

void DocumentHistory::slotCopy() const
{
    // The clipboard takes ownership of the data, hence release().
    QApplication::clipboard()->setMimeData(createTextMimeSource(html()).release());
}

void DocumentHistory::slotPrint()
{
    QPrinter printer(QPrinter::HighResolution);
    const QPointer dialog = new QPrintDialog(&printer, this);
    // If the panel is destroyed during exec(), its child the dialog goes too and the pointer is
    // null. That counts as not accepted, so print() is not called on a dead panel.
    const bool accepted = dialog->exec() == QDialog::Accepted && dialog;
    delete dialog;
    if (accepted) print(printer);
}

// Qt gives a text without a page size margins of 2 cm, and numbers its pages.
bool DocumentHistory::print(QPrinter& printer) const
{
    const DEHistoryValues values = view_->getHistoryValues();
    QTextDocument text;
    text.setDefaultFont(convertDEFont(&values.font));
    fillDocument(text, html());
    // The text brings margins of its own, so those of the printer are not to be added.
    printer.setFullPage(true);
    return printJob(printer, DEGetTopOwner(view_->document()), [&] {
        text.print(&printer);
        // A printer that ended in an error makes the job's result false.
        return printer.printerState() != QPrinter::Error;
    });
}

} // namespace deqt
