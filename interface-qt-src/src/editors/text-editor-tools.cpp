// The rich editor's actions, its two tool bars and its menu.

#include "text-editor.h"

#include "ground/color-picker.h"
#include "ground/resources.h"
#include "text/text-handle.h"
#include "windows/system-clipboard.h"
#include "zyvde-commands.h"
#include "zyvde-tools.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QInputDialog>
#include <QMainWindow>
#include <QMenu>
#include <QToolBar>
#include <QToolButton>

using namespace names;

namespace deqt {

using namespace Qt::StringLiterals;

namespace {

// The names are keys at the same time: an action is kept under its name, and its picture and text
// are looked up with it. addActions, createPopupMenu and updateActionsState go through the whole
// table, whereas the style bar lists its two entries by hand.
constexpr std::pair<const char*, QTextCharFormat::VerticalAlignment> heights[] = {
    {"te_valign_normal", QTextCharFormat::AlignNormal},
    {"te_valign_subscript", QTextCharFormat::AlignSubScript},
    {"te_valign_superscript", QTextCharFormat::AlignSuperScript}};

// The second name is misspelt in every language file.
constexpr std::pair<const char*, Qt::AlignmentFlag> alignments[] = {{"te_align_left", Qt::AlignLeft},
                                                                    {"te_align_rigth", Qt::AlignRight},
                                                                    {"te_align_center", Qt::AlignHCenter},
                                                                    {"te_align_justify", Qt::AlignJustify}};

// "te_link" becomes "te_link_menu_string", which textNamed looks up. Such a text is meant for a
// menu, so tooltips and dialog titles pass it through cleanMenuString first.
QString menuText(const char* name)
{
    return textNamed(QLatin1StringView(name) + u"_menu_string"_s);
}

// The title set here also shows where the same menu hangs in the popup menu. A QToolButton doesn't
// own its menu, so the menu needs a parent elsewhere.
QToolButton* addMenuButton(QToolBar* bar, const char* name, QMenu* menu)
{
    auto* button = new QToolButton;
    menu->setTitle(menuText(name));
    button->setObjectName(name);
    button->setToolTip(cleanMenuString(menu->title()));
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
    bar->addWidget(button);
    return button;
}

QComboBox* addBox(QToolBar* bar, const char* name, const QStringList& items)
{
    auto* box = new QComboBox;
    box->setObjectName(name);
    box->setToolTip(cleanMenuString(menuText(name)));
    box->addItems(items);
    bar->addWidget(box);
    return box;
}

// Null when the markup has no marked fragment.
QString fragmentOf(const QString& markup)
{
    // From "a<!--StartFragment-->b<!--EndFragment-->c" this takes "b". An empty fragment looks the
    // same to paste() as a missing one, since it asks for isEmpty().
    constexpr QStringView start = u"<!--StartFragment-->";
    const qsizetype from = markup.indexOf(start);
    if (from < 0) return {};
    const QString rest = markup.sliced(from + start.size());
    // Without an end mark indexOf gives -1, and left(-1) returns the whole rest, so that the
    // fragment then runs to the end of the markup.
    return rest.left(rest.indexOf(u"<!--EndFragment-->"));
}

} // namespace

// ---------------------------------------------------------------------------------------------- building

void ZyvTextEdit::opened()
{
    // The actions come first, because both bars pick theirs out by name. Only when the bars are
    // filled can their children be given the event filter.
    addActions();
    // Pairs hold the addresses of the members, so that the loop can fill in both pointers.
    for (auto [bar, name] : {std::pair{&fontBar_, "edit1"}, {&styleBar_, "edit2"}}) {
        *bar = new QToolBar(this);
        (*bar)->setObjectName(name);
        (*bar)->setIconSize({18, 18});
    }
    addFontBar();
    addStyleBar();
    for (QToolBar* bar : {fontBar_, styleBar_}) {
        for (QWidget* child : bar->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
            // A click on a button or box leaves the keyboard focus, and so the typing, with the
            // editor.
            child->setFocusPolicy(Qt::NoFocus);
            // eventFilter notes a press on one of these in isUsingBars_, and updateLayout then
            // keeps the bars from moving away under the pointer.
            child->installEventFilter(this);
        }
        bar->show();
    }
    raise();
    // tkHasTextChanged compares the box with this width; a box that was merely made wider counts
    // as a change too.
    widthAtOpening_ = widthOfBox();
    // This places the bars at once. It also resets hasMoved_, so moved() has to come after it for
    // the caret to be scrolled into view at the next synchronization.
    synchronizeLayout();
    moved();
}

void ZyvTextEdit::addActions()
{
    const auto add = [&](const char* name, const std::function<void(bool)>& slot, QKeySequence shortcut = {}) {
        // "edit_cut" gives the picture "cut_bitmap", and "te_align_rigth" gives
        // "te_align_right_bitmap". The misspelling is mended for the picture alone; the action and
        // its text keep the name as it is.
        const QString picture = QString::fromLatin1(name).remove(u"edit_"_s).replace(u"rigth"_s, u"right"_s);
        auto* action = actions_[name] = new QAction(pictureNamed(picture + u"_bitmap"_s), menuText(name), this);
        action->setShortcut(shortcut);
        action->setShortcutContext(Qt::WidgetShortcut); // only to be shown: the keys come as events
        // For a checkable action, "on" is its state after the click. Actions belong to the editor
        // and may outlast its text, hence the test.
        connect(action, &QAction::triggered, this, [this, slot](bool on) {
            if (mText) slot(on);
        });
        return action;
    };
    const auto addSwitch = [&](const char* name, const std::function<void(QTextCharFormat&, bool)>& change,
                               QKeySequence shortcut = {}) {
        // The inner lambda may refer to locals, as restyle runs it before it returns; the slot
        // itself is kept, so it holds its own copy of the change.
        const auto slot = [this, change](bool on) { restyle([&](QTextCharFormat& format) { change(format, on); }); };
        add(name, slot, shortcut)->setCheckable(true);
    };

    const auto selectAll = [this](bool) {
        // caret() returns a reference to the document's own cursor, so this moves the real
        // selection. Nothing in the text changes, which is why it calls moved() and not edit().
        caret().select(QTextCursor::Document);
        moved();
    };
    const auto cut = [this](bool) {
        // Copying has to come first, since the removal leaves no selection to copy.
        copy();
        edit(&QTextCursor::removeSelectedText);
    };
    // commandFor returns some of these names for keys with Control, and takeKey triggers the
    // action found under them. Whoever renames one has to do it there too.
    add("select_all", selectAll, QKeySequence::SelectAll);
    add("edit_cut", cut, QKeySequence::Cut);
    add(
        "edit_copy", [this](bool) { copy(); }, QKeySequence::Copy);
    add(
        "edit_paste", [this](bool) { paste(); }, QKeySequence::Paste);
    add("te_link", [this](bool) { editLink(); });
    add("te_font_bigger", [this](bool) { edit([](QTextCursor& cursor) { scaleFont(cursor, 1); }); });
    add("te_font_smaller", [this](bool) { edit([](QTextCursor& cursor) { scaleFont(cursor, -1); }); });
    addSwitch(
        "te_font_bold",
        [](QTextCharFormat& format, bool on) { format.setFontWeight(on ? QFont::Bold : QFont::Normal); },
        QKeySequence::Bold);
    addSwitch("te_font_italic", &QTextCharFormat::setFontItalic, QKeySequence::Italic);
    for (const auto& [name, height] : heights)
        addSwitch(name, [height = height](QTextCharFormat& format, bool on) {
            // The three heights are values of one property, so switching one on replaces another
            // without an action group; updateActionsState then sets the marks anew.
            format.setVerticalAlignment(on ? height : QTextCharFormat::AlignNormal);
        });
    for (const auto& [name, alignment] : alignments) {
        // The state is ignored: a click on the alignment that is already marked aligns again, and
        // updateActionsState puts the mark back.
        const auto slot = [this, alignment = alignment](bool) {
            edit([&](QTextCursor& cursor) { align(cursor, alignment); });
        };
        add(name, slot)->setCheckable(true);
    }
}

void ZyvTextEdit::addFontBar()
{
    const QStringList common = FontDialog::getCommonFontFamilies();
    familyBox_ = addBox(fontBar_, "te_font_family", common + FontDialog::getFontFamilies());
    // With 5 common families the separator gets index 5 and the full list starts at 6. A family
    // that stands in both is found in the upper part by updateActionsState.
    familyBox_->insertSeparator(static_cast<int>(common.size()));
    // Otherwise the longest family name would decide the width of the box, and with it whether the
    // bars fit side by side.
    familyBox_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    familyBox_->setMinimumContentsLength(10);
    // textActivated comes from the user's choice alone. updateActionsState can therefore set the
    // current entry without restyling the text.
    connect(familyBox_, &QComboBox::textActivated, this, [this](const QString& family) {
        if (!family.isEmpty()) restyle([&](QTextCharFormat& format) { format.setFontFamilies({family}); });
    });
    sizeBox_ = addBox(fontBar_, "te_font_size", FontDialog::getFontSizes());
    connect(sizeBox_, &QComboBox::textActivated, this, [this](const QString& size) {
        restyle([&](QTextCharFormat& format) { setPointSize(format, FontDialog::getSizeFromString(size)); });
    });
    fontBar_->addActions({action("te_font_bigger"), action("te_font_smaller")});
}

void ZyvTextEdit::addStyleBar()
{
    auto* colors = new ColorPicker(memberNamed(engineDocument(), u"default_palette"_s), nullptr, this);
    connect(colors, &ColorPicker::colorPicked, this, [this](sDEObject* picked) {
        // A picked object that yields no valid colour leaves the text as it is.
        if (const QColor color = colorOf(picked); color.isValid())
            restyle([&](QTextCharFormat& format) { format.setForeground(color); });
    });
    // The picker is kept in colors_, because createPopupMenu offers the same one again.
    colorButton_ = addMenuButton(styleBar_, "te_font_color", colors_ = colors);
    for (const char* name :
         {"te_font_bold", "te_font_italic", "te_valign_subscript", "te_valign_superscript", "te_link"})
        styleBar_->addAction(action(name));
    if ((tools_ = createToolMenu()))
        addMenuButton(styleBar_, "te_add_tool", tools_)
            ->setIcon(pictureNamed(u"document_insert_current_tool_menu_bitmap"_s));
}

// The tool bar of the document's window, as a menu. Null without one.
QMenu* ZyvTextEdit::createToolMenu()
{
    QWidget* window = parentWidget();
    while (window && !qobject_cast<QMainWindow*>(window)) window = window->parentWidget();
    const QWidget* bar = window ? window->findChild<QWidget*>("document-toolbar") : nullptr;
    if (!bar) return nullptr;
    auto* menu = new QMenu(this);
    for (const QToolButton* button : bar->findChildren<QToolButton*>()) {
        const auto* list = button->findChild<QMenu*>();
        // Left out are buttons without a menu or with an empty one, and those named "qt_", a
        // prefix that Qt uses for its own inner widgets.
        if (!list || list->isEmpty() || button->objectName().startsWith(u"qt_")) continue;
        QMenu* group = menu->addMenu(button->icon(), textNamed(button->objectName() + u"_string"_s));
        for (const QAction* item : list->actions()) {
            // The name is kept rather than the tool, which is looked up in the document at the
            // click. The entries are new actions with the old icon and text, so they insert here
            // instead of triggering the tool bar's own.
            const auto insert = [this, name = item->objectName()] { insertTool(memberNamed(engineDocument(), name)); };
            item->isSeparator() ? group->addSeparator() : group->addAction(item->icon(), item->text(), this, insert);
        }
    }
    return menu;
}

QMenu* ZyvTextEdit::createPopupMenu()
{
    auto* menu = new QMenu(this);
    menu->setObjectName("text_edit_menu");
    // The menu shows the same actions as the bars, so their states have to be fresh before it
    // opens.
    updateActionsState();
    // Another program may be slow to tell what it offers, so it is asked only for the menu.
    action("edit_paste")->setEnabled(!QApplication::clipboard()->text().isEmpty());
    // A disabled action ignores trigger(), so Control+V would do nothing after the menu is gone.
    // With the action as context, the connection ends when the action is deleted first.
    connect(menu, &QObject::destroyed, action("edit_paste"),
            [paste = action("edit_paste")] { paste->setEnabled(true); });
    menu->addActions({action("edit_cut"), action("edit_copy"), action("edit_paste")});
    menu->addSeparator();
    menu->addAction(action("select_all"));
    menu->addSeparator();
    menu->addMenu(colors_);
    menu->addActions({action("te_font_bold"), action("te_font_italic")});
    menu->addSeparator();
    QMenu* group = menu->addMenu(menuText("te_valign"));
    for (const auto& height : heights) group->addAction(action(height.first));
    group = menu->addMenu(menuText("te_align"));
    for (const auto& alignment : alignments) group->addAction(action(alignment.first));
    menu->addSeparator();
    menu->addAction(action("te_link"));
    if (tools_) menu->addMenu(tools_);

    // The background belongs to the object being edited and not to the text, so it bypasses edit()
    // and has to report the change itself. Null clears the colour.
    const auto setBackground = [this](sDEObject* color) {
        de::setElement(mObject, background_color, color);
        DEProcessMessage(engineDocument(), mark_document_recovery_state, nullptr);
        moved();
    };
    // This picker goes away with the menu, its parent, while colors_ and tools_ belong to the
    // editor and are reused.
    auto* backgrounds = new ColorPicker(memberNamed(engineDocument(), u"default_palette"_s), nullptr, menu);
    backgrounds->setTitle(menuText("document_view_background_color"));
    connect(backgrounds, &ColorPicker::colorPicked, this, setBackground);
    menu->addMenu(backgrounds);
    menu->addAction(menuText("document_view_clear_background_color"), this, [=] { setBackground(nullptr); });
    return menu;
}

void ZyvTextEdit::updateActionsState()
{
    // moved() may come before opened() has built the bars, or without a text.
    if (!mText || !fontBar_) return;
    const QTextCursor& cursor = caret();
    const QTextCharFormat format = formatInForce(cursor);
    // What the format leaves open, such as the family, is taken from the document's default font.
    const QFont font = format.font().resolve(cursor.document()->defaultFont());
    for (const char* name : {"edit_cut", "edit_copy", "te_link"}) action(name)->setEnabled(cursor.hasSelection());
    action("te_font_bold")->setChecked(font.bold());
    action("te_font_italic")->setChecked(font.italic());
    for (const auto& [name, height] : heights) action(name)->setChecked(format.verticalAlignment() == height);
    // Qt reports AlignLeft for a paragraph without an alignment of its own, even if it runs from
    // right to left and so stands at the right. For such a paragraph the right mark is set instead
    // of the left one.
    const bool standsRight = !cursor.blockFormat().hasProperty(QTextFormat::BlockAlignment) &&
                             cursor.block().textDirection() == Qt::RightToLeft;
    for (const auto& [name, alignment] : alignments)
        action(name)->setChecked((standsRight ? Qt::AlignRight : cursor.blockFormat().alignment()) & alignment);
    colorButton_->setIcon(getColorPixmap(format.foreground().color(), 19, 15));
    // A family that the list lacks is appended, so that the box can show it. The comparison
    // ignores case.
    if (familyBox_->findText(font.family(), Qt::MatchFixedString) < 0) familyBox_->addItem(font.family());
    familyBox_->setCurrentIndex(familyBox_->findText(font.family(), Qt::MatchFixedString));
    // Size class 3 selects the third entry, index 2; class 0 would give -1, which leaves the box
    // blank.
    sizeBox_->setCurrentIndex(sizeClassOfPointSize(int(pointSizeOf(format))) - 1);
}

// ---------------------------------------------------------------------------------------------- commands

void ZyvTextEdit::editLink()
{
    const QString old = formatInForce(caret()).stringProperty(LinkTarget);
    // The dialog runs an event loop of its own, in which the editor may be deleted. No member may
    // be touched afterwards before this is checked.
    const QPointer<QWidget> alive(this);
    bool confirmed = false;
    const QString target = QInputDialog::getText(window(), cleanMenuString(menuText("te_link")), {}, QLineEdit::Normal,
                                                 old.isEmpty() ? u"http://www."_s : old, &confirmed);
    if (!confirmed || !alive) return;
    restyle([&](QTextCharFormat& format) {
        // Confirming an empty line removes the link. Cancelling yields an empty string too, so
        // only "confirmed" tells the two apart.
        target.isEmpty() ? format.clearProperty(LinkTarget) : format.setProperty(LinkTarget, target);
    });
}

// The text tool, which is the active one, binds the live item and hands it to tkInsertText.
void ZyvTextEdit::insertTool(sDEObject* tool)
{
    DETextToolInsertObject request{tool, L"<zvobject index=0></zvobject>"};
    if (tool) DEProcessMessage(de::askObject(engineDocument(), get_active_tool), text_tool_insert_object, &request);
}

void ZyvTextEdit::copy()
{
    const QByteArray markup = TKIGetCopyFromRender(mText, document().selectedText()).toUtf8();
    if (markup.isEmpty()) return;
    sDEObject* board = DEGetMemberByID(engineDocument(), clipboard);
    // The item merely points into markup, which therefore has to stay alive until the clipboard
    // has been given the data.
    DEClipboardItem item{DEClipboardText, markup.constData()};
    DEProcessMessage(board, clear_clipboard, nullptr);
    DEProcessMessage(board, set_clipboard_data, &item);
    // The whole list of the text's owner goes along, not just what is selected, and it has to be
    // in place before the flush.
    de::setElements(board, in_objects, de::elementsOf(mText->owner, in_objects));
    DEProcessMessage(board, flush_clipboard, nullptr);
}

void ZyvTextEdit::paste()
{
    const QMimeData* source = QApplication::clipboard()->mimeData();
    if (!source) return;
    // The editor's own format is tried before Qt's. One without a marked fragment is passed over,
    // and plain text is the last resort.
    for (const char* format : {ownTextFormat, qtTextFormat})
        if (const QString fragment = fragmentOf(RichTextDecode(source, format)); !fragment.isEmpty()) {
            TKIPasteText(mText, fragment);
            return moved();
        }
    // Plain text takes on the format in force at the caret, since type() inserts it like typed
    // letters.
    if (source->hasText()) type(withLineSeparators(source->text()));
}

} // namespace deqt
