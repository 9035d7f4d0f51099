// The text kernel without a document: a text whose owner answers from a table, and pictures of it.
#pragma once

#include "ground/conversions.h"
#include "text/text-kernel.h"
#include "zyvde-objects.h"

#include <map>

// The kernel asks the owner of a text for values and highlights by messages. The procedure that
// answers them is static and reaches the tables through one static pointer, so one bench may live
// at a time. A test fills the tables, sets markup, and then measures, paints or picks.
class TextBench {
  public:
    struct Pick {
        int item = -1;
        std::wstring facet;
        int element = -1;
        bool operator==(const Pick&) const = default;
    };

    // The order matters: the engine and its modules come first, then the class, the owner made
    // from it, and the text that belongs to the owner.
    TextBench()
    {
        current = this;
        DEInitialize(L"", ZYV_LIBRARY_DIR);
        for (const wchar_t* module : {L"base", L"geometry3", L"interface", L"interface-qt"})
            if (DELoadModule(module, nullptr, ZYV_LIBRARY_DIR) != 1) throw std::runtime_error("a module is missing");
        const int ownerClass = DEGetStringIndex(L"table_of_values", 1);
        DERegisterClass(ownerClass, names::object, 0, answer);
        owner = DECreateObject(ownerClass, nullptr, nullptr);
        text = TKCreateText(owner);
    }
    // Taken down in reverse, so that the text never outlives the owner it asks.
    ~TextBench()
    {
        TKDestroyText(text);
        DEDestroyObject(owner);
        DETerminate();
    }
    TextBench(const TextBench&) = delete;

    void set(const QString& markup) const { TKTextParse(text, markup.toStdWString().c_str()); }
    // Collects what a kernel function writes to a stream. Functions that take just a handle and a
    // stream are passed by name, others are wrapped in a lambda.
    template <class Function> QString written(Function function) const
    {
        QString result;
        function(text, deqt::DEOutStreamToQString(result));
        return result;
    }

    // Width 0 asks for the natural size, another width is the one to break lines at. Nothing is
    // painted, so a device of one pixel is enough to carry font and zoom. A failure gives an
    // invalid size.
    QSize measure(int width = 0) const
    {
        const deqt::OwnedDevice device = deviceOf({1, 1});
        QSize size(width, 0);
        return TKGetTextBoundingRect(text, device.get(), &size.rwidth(), &size.rheight()) == 1 ? size : QSize();
    }
    // On a transparent ground, and at most 2,000 pixels of each side.
    QImage picture(int width = 0) const
    {
        QSize size = measure(width).boundedTo({2000, 2000});
        // The picture gets the full width asked for even if the text is narrower; otherwise
        // alignment could not be seen.
        if (width) size.setWidth(width);
        const deqt::OwnedDevice device = deviceOf(size);
        TKRenderText(text, device.get(), 0, 0, 0, 0, size.width(), size.height(), false);
        unsigned char* pixels = nullptr;
        if (TKGetBitmap(device.get(), &size.rwidth(), &size.rheight(), &pixels) != 1) return {};
        // The image is copied out before the device goes at the end of this function, and mirrored
        // because the rows run from the bottom up.
        return QImage(pixels, size.width(), size.height(), QImage::Format_RGBA8888).copy().mirrored();
    }
    Pick pick(int x, int y) const
    {
        Pick found;
        int facet = 0;
        TKPickTextElement(text, x, y, &found.item, &facet, &found.element);
        if (facet) found.facet = DEGetString(facet);
        return found;
    }

    // Around the pixels that are mostly covered with this colour.
    static QRect inkOf(const QImage& image, QColor color = Qt::black)
    {
        QRect box;
        // The colour must match exactly apart from its opacity, so blended edges do not count.
        // With no such pixel the box stays null.
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (const QRgb pixel = image.pixel(x, y); qAlpha(pixel) > 128 && (pixel | 0xff000000) == color.rgb())
                    box |= QRect(x, y, 1, 1);
        return box;
    }

    sDEObject* owner;
    sTKHandle* text;
    std::map<int, std::wstring> values; // by the index of a live item
    std::map<int, int> highlights;      // by element
    int questions = 0;                  // for values
    int askedPrecision = -1;            // for the last of them
    double zoom = 1;
    // Three bytes that must outlive the pictures; with null the markup's own colours are used.
    const unsigned char* color = nullptr;

  private:
    deqt::OwnedDevice deviceOf(QSize size) const
    {
        wchar_t family[] = L"Arial";
        const DEFontInfo font{family, 12, 0};
        deqt::OwnedDevice device(TKCreateBitmapDevice(size.width(), size.height(), nullptr));
        TKSetFont(device.get(), &font, zoom, color);
        return device;
    }

    static int answer(sDEObject* object, int message, void* data)
    {
        if (message == names::get_text_facet) {
            auto& request = *static_cast<DETextFacetRequest*>(data);
            ++current->questions;
            current->askedPrecision = request.precision;
            const auto found = current->values.find(request.item);
            // An item missing from the table is answered with 0, and the kernel then keeps the
            // words that its markup holds.
            if (found != current->values.end()) de::put(request.out, found->second);
            return found != current->values.end();
        }
        if (message == names::get_facet_highlight) {
            auto& request = *static_cast<DEFacetHighlightRequest*>(data);
            // An element that was never entered gets 0 here, which means no highlight.
            request.flags = current->highlights[request.elementId];
            return 1;
        }
        return DEGetClassMessageProc(names::object)(object, message, data);
    }

    static inline TextBench* current = nullptr;
};
