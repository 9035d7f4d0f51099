// The application's style with a small skin, each of whose pictures is one plain colour.

#include "ground/resources.h"
#include "look/style.h"

#include <gtest/gtest.h>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QSlider>
#include <QToolButton>

using namespace deqt;

namespace {

// Holds a running library and an application object for each test. The skin is left to the tests,
// as one of them needs the style without any pictures.
class Look : public testing::Test {
  protected:
    // The order matters: the class can only be registered once the library runs, and the resources
    // need the object made from that class.
    Look()
    {
        DEInitialize(L"", ZYV_LIBRARY_DIR);
        DELoadModule(L"base", nullptr, ZYV_LIBRARY_DIR);
        // The class answers one message itself and hands all others to the class it is based on.
        // The 1 is its consent to members, whatever they are; addPicture creates its bitmaps with
        // this object.
        DERegisterClass(names::application, names::object, 0, [](sDEObject* object, int message, void* data) {
            return message == names::query_accept_member ? 1
                                                         : DEGetClassMessageProc(names::object)(object, message, data);
        });
        application = DECreateObject(names::application, nullptr, nullptr);
        installAppResources(application);
    }
    // Takes things down in the reverse order. The style and the resources go while the application
    // object still exists, and the library ends last because destroying the object needs it.
    ~Look() override
    {
        uninstallAppStyle();
        removeAppResources(application);
        DEDestroyObject(application);
        DETerminate();
    }

    void addSkin()
    {
        // Five families of three pieces make 15 pictures. Both "slider" and "xslider" end in
        // "slider", so their pieces are 4 pixels high and the others 20.
        for (const QString family : {"toolbtn", "toolbtn_select", "pushbtn", "slider", "xslider"})
            for (const char* piece : {"_0", "_1", "_2"}) addPicture(family + piece, family.endsWith("slider") ? 4 : 20);
        for (const char* name : {"toolbtn_popup_arrow", "slider_cursor", "xslider_cursor", "checkbox", "checkbox_mark",
                                 "checkbox_mixed", "btn_on", "btn_popup_arrow"})
            addPicture(name, 12);
    }

    // The pictures that can be seen in the widget.
    QString picturesIn(QWidget& widget) const
    {
        // One size for all widgets, well above the 12 pixels of a picture's width, leaves room for
        // each piece of a family to show.
        widget.resize(120, 40);
        const QImage image = widget.grab().toImage();
        QStringList seen;
        // Only exact colours count. Text, blended edges and Qt's own drawing give colours that are
        // not in the table, and value() answers those with an empty name.
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (const QString name = colors.value(image.pixel(x, y)); !name.isEmpty() && !seen.contains(name))
                    seen << name;
        // Sorting makes the answer independent of where a picture lies, so the expected lists
        // below are in alphabetical order.
        seen.sort();
        return seen.join(' ');
    }

    sDEObject* application;
    // Leads from a colour back to its picture. The number of entries also gives the next colour.
    QHash<QRgb, QString> colors;

  private:
    void addPicture(const QString& name, int height)
    {
        QImage image(12, height, QImage::Format_ARGB32);
        // The count so far sets the green part: the first picture gets 0, the third 10, the last
        // of the 23 gets 110. Above 52 pictures the value would pass 255 and colours would repeat.
        const QRgb color = qRgb(250, 5 * colors.size(), 7);
        image.fill(color);
        colors[color] = name;
        sDEObject* bitmap = DECreateObject(names::bitmap, application, nullptr);
        setBitmap(bitmap, image);
        // The name is built as "skin_toolbtn_0_bitmap". Its beginning has to be the same as the
        // prefix the tests give to installAppStyle.
        DEAssignSpecificID(bitmap, getStringIndex("skin_" + name + "_bitmap", true));
    }
};

} // namespace

TEST_F(Look, EveryFamilyIsDrawnFromItsOwnPictures)
{
    addSkin();
    installAppStyle("skin_");
    QWidget palette;
    // The properties stand on the parent alone. The button and the slider made inside it must find
    // them there and change to the other family.
    palette.setProperty(replay_buttons_property, true);
    palette.setProperty(palette_sliders_property, true);
    QPushButton plain, flat, disabled, replay(&palette);
    flat.setFlat(true);
    disabled.setEnabled(false);
    QSlider slider(Qt::Horizontal), paletteSlider(Qt::Horizontal, &palette);
    // In the default range of 0 to 99 this puts the handle near the middle, where it leaves the
    // pieces on both sides in sight.
    for (QSlider* one : {&slider, &paletteSlider}) one->setValue(50);
    QCheckBox off, on, mixed;
    on.setChecked(true);
    mixed.setCheckState(Qt::PartiallyChecked);
    QComboBox combo;
    QToolButton pressed, group;
    for (QToolButton* one : {&pressed, &group}) {
        one->setCheckable(true);
        one->setChecked(true);
    }
    group.setProperty(tool_group_property, true);

    // A list names what stays visible, not all that was painted. The pictures are opaque, so a box
    // under its mark would not be seen.
    const std::pair<QWidget*, const char*> cases[] = {{&plain, "toolbtn_0 toolbtn_1 toolbtn_2"},
                                                      {&flat, ""},
                                                      {&disabled, ""}, // grey
                                                      {&replay, "pushbtn_0 pushbtn_1 pushbtn_2"},
                                                      {&slider, "slider_0 slider_1 slider_2 slider_cursor"},
                                                      {&paletteSlider, "xslider_0 xslider_1 xslider_2 xslider_cursor"},
                                                      {&off, "checkbox"},
                                                      {&on, "checkbox_mark"},
                                                      {&mixed, "checkbox_mixed"},
                                                      {&combo, "toolbtn_0 toolbtn_1 toolbtn_2 toolbtn_popup_arrow"},
                                                      {&pressed, "toolbtn_select_0 toolbtn_select_1 toolbtn_select_2"},
                                                      {&group, "btn_on"}};
    for (const auto& [widget, pictures] : cases) EXPECT_EQ(picturesIn(*widget).toStdString(), pictures);
}

TEST_F(Look, WithoutASkinControlsAreQtsOwn)
{
    const auto picture = [] {
        QPushButton button("OK");
        return button.grab().toImage();
    };
    // The style belongs to the whole application, so the picture to compare with has to be taken
    // while it is out.
    uninstallAppStyle();
    const QImage own = picture();
    installAppStyle("skin_");
    EXPECT_EQ(picture(), own);
}

TEST_F(Look, DisabledIconsAreGreyAndKeepTheirShape)
{
    installAppStyle("skin_");
    QImage image(2, 1, QImage::Format_ARGB32);
    // One opaque red pixel and one fully transparent: the first must lose its colour but keep its
    // alpha, the second must stay invisible.
    image.setPixel(0, 0, qRgb(255, 0, 0));
    image.setPixel(1, 0, 0);
    // The icon has no picture of its own for the disabled state, so Qt asks the application's
    // style to make one.
    const QImage grey = QIcon(QPixmap::fromImage(image)).pixmap(2, 1, QIcon::Disabled).toImage();
    EXPECT_EQ(grey.pixelColor(0, 0).saturation(), 0);
    EXPECT_EQ(grey.pixelColor(0, 0).alpha(), 255);
    EXPECT_EQ(grey.pixelColor(1, 0).alpha(), 0);
}
