#include "render-device.h"

#include "ground/conversions.h"
#include "text-kernel.h"

#include <QWidget>

#include <algorithm>
#include <cmath>

void sTKRenderDevice::setFont(const DEFontInfo* description, double zoom, const unsigned char* rgb)
{
    font = {};
    if (description && description->pointSize >= 1)
        font = {deqt::toQString(description->family), std::max(description->style, 0), double(description->pointSize)};
    font.pixelsPerPoint = std::clamp(std::isnan(zoom) ? 1 : zoom, 1e-3, 1e3) * pixelsPerPoint();
    color = rgb ? QColor(rgb[0], rgb[1], rgb[2]) : QColor(Qt::black);
}

namespace deqt {

namespace {

class PainterDevice : public sTKRenderDevice {
  public:
    explicit PainterDevice(QPainter* painter) : painter_(painter)
    {
        if (!isUsable()) return;
        const QFont& own = painter->font();
        font = {own.family(), fontStyleOf(own), own.pointSizeF() > 0 ? own.pointSizeF() : base_point_size,
                pixelsPerPoint()};
        color = painter->pen().color();
    }

    bool isUsable() const final { return painter_ && painter_->isActive(); }
    QPainter* painter() override { return painter_; }
    int getBitmap(int& width, int& height, unsigned char*& pixels) override
    {
        pixels = nullptr;
        return width = height = 0;
    }

  private:
    // On the screen a painter counts in pixels that may stand for several of the device's.
    double pixelsPerPoint() const final
    {
        if (!isUsable()) return 1;
        const QPaintDevice* device = painter_->device();
        if (device->devType() == QInternal::Printer) return device->logicalDpiY() / pointsPerInch;
        const QScreen* screen =
            device->devType() == QInternal::Widget ? static_cast<const QWidget*>(device)->screen() : nullptr;
        return deqt::pixelsPerPoint(screen) / device->devicePixelRatioF();
    }

    QPainter* const painter_;
};

// Most bitmaps are made only to measure a text, and never get pixels.
class BitmapDevice : public sTKRenderDevice {
  public:
    BitmapDevice(QSize size, QColor background) : size_(size), background_(background)
    {
        font.pixelsPerPoint = pixelsPerPoint();
    }

    bool isUsable() const override { return !size_.isEmpty(); }

    QPainter* painter() override
    {
        if (!painter_.isActive() && !image().isNull()) painter_.begin(&image_);
        return painter_.isActive() ? &painter_ : nullptr;
    }

    int getBitmap(int& width, int& height, unsigned char*& pixels) override
    {
        if (image().isNull()) return 0;
        width = size_.width();
        height = size_.height();
        pixels_ = image_.mirrored().convertToFormat(QImage::Format_RGBA8888);
        pixels = pixels_.bits();
        return 1;
    }

  private:
    double pixelsPerPoint() const final { return deqt::pixelsPerPoint(); }

    const QImage& image()
    {
        constexpr qint64 most_pixels = 1 << 28;
        if (image_.isNull() && isUsable() && qint64(size_.width()) * size_.height() <= most_pixels) {
            image_ = QImage(size_, QImage::Format_ARGB32_Premultiplied);
            image_.fill(background_);
        }
        return image_;
    }

    const QSize size_;
    const QColor background_;
    QImage image_;
    QPainter painter_;
    QImage pixels_; // as the caller wants them
};

} // namespace

sTKRenderDevice* TKICreateQtDevice(QPainter* painter)
{
    return new PainterDevice(painter);
}

sTKRenderDevice* TKICreateBitmapDevice(int width, int height, const unsigned char* background)
{
    const unsigned char* rgba = background;
    return new BitmapDevice({width, height}, rgba && rgba[3] ? QColor(rgba[0], rgba[1], rgba[2]) : Qt::transparent);
}

} // namespace deqt
