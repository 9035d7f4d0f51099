// Run by the build: pack-pictures FOLDER SIZE FILE draws every NAME.svg under the folder, and writes all of them into
// one resource file, as bitmaps called NAME_bitmap. Those under tools/ get the size; the others keep their own.
//
// The pictures hold no text, so that they come out the same whatever fonts a machine has, and without a display.

#include <QBuffer>
#include <QDirIterator>
#include <QImage>
#include <QPainter>
#include <QSaveFile>
#include <QSvgRenderer>

#include <iostream>

namespace {

constexpr int dots_per_meter = 3780; // 96 to the inch

// Empty when the file is no picture.
QByteArray drawAsPng(const QString& file, const QSize& wanted)
{
    QSvgRenderer renderer(file);
    if (!renderer.isValid()) return {};
    QImage image(wanted.isValid() ? wanted : renderer.defaultSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
    painter.end();
    image.setDotsPerMeterX(dots_per_meter);
    image.setDotsPerMeterY(dots_per_meter);
    QBuffer png;
    return image.save(&png, "PNG") ? png.data() : QByteArray();
}

int fail(const QString& file, const QString& reason)
{
    std::cerr << qPrintable(file) << ": " << qPrintable(reason) << '\n';
    return 1;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 4) return fail("usage", "pack-pictures FOLDER SIZE FILE");
    const QDir folder(QFile::decodeName(argv[1]));
    const QSize toolSize(std::atoi(argv[2]), std::atoi(argv[2]));

    QMap<QString, QString> files; // by name, so that the same pictures give the same file
    for (QDirIterator found(folder.path(), {"*.svg"}, QDir::Files, QDirIterator::Subdirectories); found.hasNext();) {
        const QFileInfo file = found.nextFileInfo();
        if (files.contains(file.baseName())) return fail(file.filePath(), "another picture has this name");
        files[file.baseName()] = file.filePath();
    }

    QByteArray text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<application>\n";
    for (const auto& [name, file] : files.asKeyValueRange()) {
        const QByteArray png = drawAsPng(file, folder.relativeFilePath(file).startsWith("tools/") ? toolSize : QSize());
        if (png.isEmpty()) return fail(file, "can't be drawn");
        text += "<bitmap><id>" + name.toUtf8() + "_bitmap</id><png_data>" + png.toBase64() + "</png_data></bitmap>\n";
    }
    text += "</application>\n";

    QSaveFile pack(QFile::decodeName(argv[3]));
    QDir().mkpath(QFileInfo(pack.fileName()).path());
    const bool isWritten = pack.open(QIODevice::WriteOnly) && pack.write(text) >= 0 && pack.commit();
    return isWritten ? 0 : fail(pack.fileName(), pack.errorString());
}
