/*
 * Draws Qt's controls from named pictures and hands to Fusion whatever has none. The overrides
 * first ask has() for a picture of the family, so sizes, hints and drawing switch over separately
 * for each kind of control. Fusion calls back through the proxy for the parts of a control, so a
 * part it draws may still come from the skin. The pictures come from picture(), which keeps a
 * plain and a greyed set that the const drawing methods share. A wide control is put together from
 * pieces named _0, _1 and _2: left end, stretched middle and right end.
 */
#include "look/style.h"

#include "ground/resources.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <qdrawutil.h>
#include <QMenu>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>
#include <QToolBar>
#include <QToolButton>

#include <span>

namespace deqt {

namespace {

constexpr char base_style[] = "Fusion";

// Pale grey, which on a dark desktop would outshine the enabled icons and is made as much darker.
QPixmap greyed(const QPixmap& pixmap)
{
    // Lightness runs from 0 to 255, so a window colour below the middle counts as a dark desktop.
    const int darkest = QApplication::palette().window().color().lightness() < 128 ? 65 : 140;
    // In this format a scan line is an array of QRgb, and the colours are not premultiplied, so
    // they can be changed without regard to alpha.
    QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), image.width())) {
            // The weights add up to 32, so dividing by 96 leaves a third of the brightness: white
            // gives 85 and black 0. With the offset, greys lie between 140 and 225, or between 65
            // and 150 on a dark desktop, and can't overflow a channel.
            const int grey = (5 * qRed(pixel) + 16 * qGreen(pixel) + 11 * qBlue(pixel)) / 96 + darkest;
            pixel = qRgba(grey, grey, grey, qAlpha(pixel));
        }
    return QPixmap::fromImage(image);
}

// A missing widget and a property that was never set both count as false.
bool hasProperty(const QWidget* widget, const char* name)
{
    return widget && widget->property(name).toBool();
}

bool parentHasProperty(const QWidget* widget, const char* name)
{
    return widget && hasProperty(widget->parentWidget(), name);
}

// The tool bar in which the widget stands, if that runs from top to bottom.
const QToolBar* uprightToolBar(const QWidget* widget)
{
    // The widget must not be null here. Both callers have checked the tool group property first,
    // which a null widget fails.
    const auto* bar = qobject_cast<const QToolBar*>(widget->parentWidget());
    return bar && bar->orientation() == Qt::Vertical ? bar : nullptr;
}

class SkinStyle : public QProxyStyle {
  public:
    explicit SkinStyle(const QString& prefix) : QProxyStyle(base_style), prefix_(prefix) {}

    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const override
    {
        // Only disabled icons get the greys of the skin; the other modes stay with Fusion.
        if (mode != QIcon::Disabled) return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
        return greyed(pixmap);
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override
    {
        if (hint == SH_DialogButtonLayout) return QDialogButtonBox::GnomeLayout; // Cancel before OK, as in our own
        if (hint == SH_DialogButtonBox_ButtonsHaveIcons) return false;
        if (hint == SH_MenuBar_AltKeyNavigation) return false; // Alt belongs to the tools: the next key types a name
        // The combo box is then drawn as a bevel with a field and an arrow, so its list opens as a
        // drop-down.
        if (hint == SH_ComboBox_Popup && has("toolbtn_0")) return false;
        // Whoever scrolls past a list must not choose from it.
        if (hint == SH_ComboBox_AllowWheelScrolling) return widget && widget->hasFocus();
        // Scrolling menus go with the arrow pictures that drawControl puts at their ends. Without
        // these, Fusion decides.
        if (hint == SH_Menu_Scrollable && has("popscroll_up")) return true;
        // In milliseconds. The widget is recognised by its object name, so renaming it brings back
        // the usual delay.
        if (hint == SH_ToolTip_WakeUpDelay && widget && widget->objectName() == "drawingArea") return 300;
        return QProxyStyle::styleHint(hint, option, widget, more);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        // Stays empty for metrics without a picture, which then get Fusion's value.
        QSize size(0, 0);
        switch (metric) {
        case PM_SliderThickness:
        case PM_SliderControlThickness:
        case PM_SliderLength:
            // The handle's picture sets the measures: one of 12 by 20 pixels makes the handle 12
            // long and the slider 20 thick. The metrics must agree with drawSlider, which paints
            // that picture unscaled at the handle's place.
            if (has("slider_0")) size = picture(sliderFamily(widget) + "_cursor").size();
            break;
        case PM_IndicatorWidth:
        // No has() is needed, since a null picture has an empty size and falls through to Fusion.
        case PM_IndicatorHeight: size = picture("checkbox").size(); break;
        case PM_MenuScrollerHeight: size = picture("popscroll_up").size(); break;
        default: break;
        }
        if (size.isEmpty()) return QProxyStyle::pixelMetric(metric, option, widget);
        return metric == PM_SliderLength || metric == PM_IndicatorWidth ? size.width() : size.height();
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override
    {
        const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        // Decided before the general rule below, so that tool groups don't take on the least size
        // of ordinary tool buttons. In an upright bar the button is widened to make room for the
        // mark of drawToolGroup: contents of 48 by 48 become 78 by 53.
        if (type == CT_ToolButton && hasProperty(widget, tool_group_property))
            return has("btn_popup_arrow") && uprightToolBar(widget) ? contents + QSize(30, 5) : size;
        if ((type != CT_PushButton && type != CT_ToolButton && type != CT_ComboBox) || !has("toolbtn_0")) return size;
        const QString family = type == CT_PushButton && isReplayButton(widget) ? "pushbtn" : "toolbtn";
        const QPixmap left = picture(family + "_0"), right = picture(family + "_2");
        // Both ends must fit side by side, or drawPieces would let them stick out. With ends of 8
        // by 24 pixels, a button that asks for 10 by 16 gets 16 by 24.
        return size.expandedTo({left.width() + right.width(), left.height()});
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        const State state = option->state;
        const bool isToolGroup = element == PE_PanelButtonTool && hasProperty(widget, tool_group_property);
        // Text buttons and tool groups share the frame pictures. PE_TextButton is a value of our
        // own that Fusion doesn't know, so without pictures it has to be turned into an ordinary
        // button panel below.
        if ((element == PE_TextButton || isToolGroup) && has("btn_on"))
            drawFrame(painter, *option);
        else if (element == PE_TextButton)
            QProxyStyle::drawPrimitive(PE_PanelButtonCommand, option, painter, widget);
        else if (element == PE_PanelButtonTool && !isToolGroup && has("toolbtn_0")) {
            // Auto-raising buttons, as in tool bars, keep the plain bevel under the mouse. A
            // button that is switched on shows "_select" in either case.
            const bool lit = state & (State_MouseOver | State_Sunken) && !(state & State_AutoRaise);
            drawBevel(painter, *option, "toolbtn", state & State_On ? "_select" : lit ? "_hover" : "");
        } else if (element == PE_IndicatorArrowDown && qobject_cast<const QToolButton*>(widget) && has("toolbtn_0"))
            drawItemPixmap(painter, option->rect, Qt::AlignCenter, picture("toolbtn_popup_arrow", state));
        else if (element == PE_IndicatorCheckBox && has("checkbox")) {
            // The box and its mark are separate pictures, laid over each other and stretched to
            // the same rectangle. For the mark, State_On goes before State_NoChange.
            const bool lit = state & State_Enabled && state & (State_MouseOver | State_Sunken);
            painter->drawPixmap(option->rect, picture(lit ? "checkbox_hover" : "checkbox", state));
            if (state & (State_On | State_NoChange))
                painter->drawPixmap(option->rect, picture(state & State_On ? "checkbox_mark" : "checkbox_mixed"));
        } else
            QProxyStyle::drawPrimitive(element, option, painter, widget);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        // The cast gives null for an option of another type, so the button is tested before it is
        // used.
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        if (element == CE_PushButtonBevel && button && has("toolbtn_0"))
            drawPushButton(painter, *button, isReplayButton(widget));
        else if (element == CE_MenuScroller && has("popscroll_up")) {
            // The arrow is centred at its own size and may not cover the scroller, so the
            // background is painted first.
            painter->fillRect(option->rect, option->palette.button());
            drawItemPixmap(painter, option->rect, Qt::AlignCenter,
                           picture(option->state & State_DownArrow ? "popscroll_down" : "popscroll_up"));
        } else
            QProxyStyle::drawControl(element, option, painter, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override
    {
        // Only horizontal sliders are drawn from pictures; upright ones go to Fusion.
        const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
        if (control == CC_Slider && slider && slider->orientation == Qt::Horizontal && has("slider_0"))
            drawSlider(painter, *slider, widget);
        else if (control == CC_ComboBox && has("toolbtn_0"))
            drawComboBox(painter, *option, widget);
        else if (control == CC_ToolButton && button && hasProperty(widget, tool_group_property) &&
                 has("btn_popup_arrow"))
            drawToolGroup(painter, *button, widget);
        else
            QProxyStyle::drawComplexControl(control, option, painter, widget);
    }

  private:
    // Each is looked up once, and greyed once.
    QPixmap picture(const QString& name, State state = State_Enabled) const
    {
        // Picks the cache: index 1 holds the pictures as they are, index 0 the greyed ones. Other
        // state flags make no difference.
        const bool enabled = state & State_Enabled;
        auto& known = pictures_[enabled];
        if (const auto found = known.constFind(name); found != known.cend()) return *found;
        // The greyed picture is made from the plain one, which the inner call puts into the other
        // cache, so the reference to this one stays valid. Null pictures are kept as well, which
        // makes repeated has() calls cheap.
        const QPixmap made = enabled ? pictureNamed(prefix_ + name + "_bitmap") : greyed(picture(name));
        return *known.insert(name, made);
    }
    bool has(const QString& name) const { return !picture(name).isNull(); }

    // Replay buttons are known by a property of their parent, and count as such only if the skin
    // has pictures for them. Otherwise they look like other push buttons.
    bool isReplayButton(const QWidget* widget) const
    {
        return parentHasProperty(widget, replay_buttons_property) && has("pushbtn_0");
    }
    QString sliderFamily(const QWidget* widget) const
    {
        return parentHasProperty(widget, palette_sliders_property) && has("xslider_0") ? "xslider" : "slider";
    }

    // Two ends with a middle that is stretched between them.
    void drawPieces(QPainter* painter, const QRect& rect, const QString& name, State state) const
    {
        const QPixmap left = picture(name + "_0", state), right = picture(name + "_2", state);
        // With a width of 100 and ends of 10 and 12 pixels, the middle takes 78 and the right end
        // starts at 88. The ends keep their width and are stretched in height only.
        const int middle = std::max(0, rect.width() - left.width() - right.width());
        painter->drawPixmap(rect.x(), rect.y(), left.width(), rect.height(), left);
        if (middle)
            painter->drawPixmap(rect.x() + left.width(), rect.y(), middle, rect.height(), picture(name + "_1", state));
        painter->drawPixmap(rect.x() + left.width() + middle, rect.y(), right.width(), rect.height(), right);
    }

    void drawBevel(QPainter* painter, const QStyleOption& option, const QString& family, const char* look) const
    {
        // A disabled control shows the greyed plain picture, whatever look was asked for.
        drawPieces(painter, option.rect, option.state & State_Enabled ? family + look : family, option.state);
    }

    // One picture whose corners keep their size.
    void drawFrame(QPainter* painter, const QStyleOption& option) const
    {
        constexpr int corner = 5;
        const bool inactive = option.palette.currentColorGroup() == QPalette::Inactive && has("btn_on_inactive");
        // The first state that fits wins: a button that is on keeps its picture under the mouse.
        // With none of these states nothing is drawn.
        const char* name = option.state & State_On                           ? inactive ? "btn_on_inactive" : "btn_on"
                           : option.state & (State_Sunken | State_MouseOver) ? "btn_hover"
                           : option.state & State_Raised                     ? "btn_off"
                                                                             : nullptr;
        if (!name) return;
        // At 10 pixels or less the corners would leave no middle to stretch, so the whole picture
        // is scaled instead.
        if (std::min(option.rect.width(), option.rect.height()) <= 2 * corner)
            painter->drawPixmap(option.rect, picture(name));
        else
            qDrawBorderPixmap(painter, option.rect, {corner, corner, corner, corner}, picture(name));
    }

    void drawPushButton(QPainter* painter, const QStyleOptionButton& option, bool isReplay) const
    {
        const bool enabled = option.state & State_Enabled, flat = option.features & QStyleOptionButton::Flat;
        const bool lit = enabled && option.state & State_MouseOver;
        // Replay buttons have no pressed look.
        const bool down = enabled && option.state & State_Sunken && !isReplay;
        // A flat button at rest shows only its label.
        if (flat && !lit && !down) return;
        if (!isReplay) return drawBevel(painter, option, "toolbtn", down ? "_select" : lit && !flat ? "_hover" : "");
        // A flat button gets this far only when lit, so its one picture is the hover picture.
        const QString name = flat ? "flatbtn_hover" : lit ? "pushbtn_hover" : "pushbtn";
        // Where the two ends would fill the width, the single picture "_3" is used if there is
        // one. With ends of 12 pixels each that is up to a width of 24.
        if (option.rect.width() <= picture(name + "_0").width() + picture(name + "_2").width() && has(name + "_3"))
            painter->drawPixmap(option.rect, picture(name + "_3", option.state));
        else
            drawPieces(painter, option.rect, name, option.state);
    }

    // Takes a copy of the option, since it changes the features before Fusion sees them.
    void drawToolGroup(QPainter* painter, QStyleOptionToolButton option, const QWidget* widget) const
    {
        constexpr int full_icon_size = 48;
        // Keeps Fusion from drawing its own menu arrow beside the mark.
        option.features.setFlag(QStyleOptionToolButton::HasMenu, false);
        QProxyStyle::drawComplexControl(CC_ToolButton, &option, painter, widget);
        const auto* button = qobject_cast<const QToolButton*>(widget);
        // A group of one tool has nothing to choose from and gets no mark.
        if (!button || !button->menu() || button->menu()->actions().size() < 2) return;

        // The mark stands on the side to which the list of tools opens.
        const bool lit = option.state & (State_MouseOver | State_Sunken);
        // State_None asks for the greyed picture, so the mark gains its colours only under the
        // mouse or when pressed.
        const QPixmap mark = picture("btn_popup_arrow", lit ? State_Enabled : State_None);
        const QToolBar* bar = uprightToolBar(widget);
        // An upright bar in the right half of its parent counts as opening to the left. A
        // horizontal bar gives null here and has its mark on the right.
        const bool opensLeft = bar && bar->parentWidget() && bar->x() >= bar->parentWidget()->width() / 2;
        // The mark is meant for icons of 48 pixels and shrinks with them: with icons of 32, one of
        // 12 pixels becomes 8.
        painter->drawPixmap(alignedRect(Qt::LeftToRight, Qt::AlignBottom | (opensLeft ? Qt::AlignLeft : Qt::AlignRight),
                                        mark.size() * option.iconSize.width() / full_icon_size, option.rect),
                            mark);
    }

    void drawComboBox(QPainter* painter, const QStyleOptionComplex& option, const QWidget* widget) const
    {
        const bool enabled = option.state & State_Enabled, lit = enabled && option.state & State_MouseOver;
        const bool inToolBar = widget && qobject_cast<const QToolBar*>(widget->parentWidget());
        // In a tool bar the bevel appears only under the mouse, and then in its plain form.
        // Elsewhere it is there at rest and changes to the hover picture.
        if (lit || !inToolBar) drawBevel(painter, option, "toolbtn", lit && !inToolBar ? "_hover" : "");
        // The places of field and arrow are Fusion's, so the drawing matches the areas that react
        // to the mouse.
        const QRect field = subControlRect(CC_ComboBox, &option, SC_ComboBoxEditField, widget);
        qDrawPlainRect(painter, field, enabled ? Qt::gray : Qt::lightGray, 1, &option.palette.base());
        drawItemPixmap(painter, subControlRect(CC_ComboBox, &option, SC_ComboBoxArrow, widget), Qt::AlignCenter,
                       picture("toolbtn_popup_arrow", option.state));
    }

    void drawSlider(QPainter* painter, const QStyleOptionSlider& option, const QWidget* widget) const
    {
        const QString family = sliderFamily(widget);
        const QRect handle = subControlRect(CC_Slider, &option, SC_SliderHandle, widget);
        const QPixmap end = picture(family + "_0");
        // The groove keeps the height of its end piece and starts level with the top of the
        // handle.
        if (option.subControls & SC_SliderGroove)
            drawPieces(painter, {option.rect.x(), handle.y(), option.rect.width(), end.height()}, family, option.state);
        // An interval of 0 is taken as 1, without which the loop would not advance.
        if (option.subControls & SC_SliderTickmarks)
            for (int value = option.minimum; value <= option.maximum; value += std::max(option.tickInterval, 1)) {
                // The handle's left edge travels over the width less the handle, and half a handle
                // is added to mark its centre. With a width of 110 and a handle of 10, the value 5
                // of 0 to 10 gives 50, so its tick is drawn at 55.
                const int x = sliderPositionFromValue(option.minimum, option.maximum, value,
                                                      option.rect.width() - handle.width(), option.upsideDown);
                painter->drawPixmap(option.rect.x() + handle.width() / 2 + x, handle.y(),
                                    picture(family + "_tick", option.state));
            }
        // The handle lights up only when the mouse is on the handle itself. It is painted last,
        // over groove and ticks.
        const bool lit = option.state & State_Enabled && option.activeSubControls & SC_SliderHandle;
        if (option.subControls & SC_SliderHandle)
            painter->drawPixmap(handle.topLeft(), picture(family + (lit ? "_cursor_hover" : "_cursor"), option.state));
    }

    QString prefix_;
    mutable QHash<QString, QPixmap> pictures_[2]; // greyed, and as they are
};

} // namespace

// The application takes ownership of the style and deletes the one it had before.
void installAppStyle(const QString& prefix)
{
    QApplication::setStyle(new SkinStyle(prefix));
}

// Replaces the skin by a plain Fusion style, which also deletes the SkinStyle together with its
// pictures.
void uninstallAppStyle()
{
    QApplication::setStyle(base_style);
}

} // namespace deqt
