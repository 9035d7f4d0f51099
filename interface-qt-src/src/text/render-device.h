// What a text is measured for and drawn on: a painter of the caller's, or a bitmap whose pixels go to OpenGL.
#pragma once

#include "text-document.h"

#include <QImage>
#include <QPainter>

#include "zyvde-base.h"

struct sTKRenderDevice {
    deqt::TextFont font;
    QColor color = Qt::black;

    virtual ~sTKRenderDevice() = default;
    void setFont(const DEFontInfo* description, double zoom, const unsigned char* rgb);

    virtual bool isUsable() const = 0;
    virtual QPainter* painter() = 0; // null when there is nothing to draw on
    // Red, green, blue and alpha, from the bottom row upwards; valid until the next call.
    virtual int getBitmap(int& width, int& height, unsigned char*& pixels) = 0;

  private:
    virtual double pixelsPerPoint() const = 0;
};

namespace deqt {

// Transparent, unless the background has a fourth byte that is not 0.
sTKRenderDevice* TKICreateBitmapDevice(int width, int height, const unsigned char* background);

} // namespace deqt
