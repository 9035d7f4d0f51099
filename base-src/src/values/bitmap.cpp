// bitmap: a picture, which files hold as PNG in base64.

#include "values/picture.h"

#include "zyvde-class.h"

#include "zyvde-base.h"

#include <algorithm>
#include <new>

using namespace names;

namespace de {

namespace {

struct Bitmap : Picture {
    Bitmap() = default;
    Bitmap(const Bitmap&) = default;
    // A copy takes over the pixels, but is printed as large as before.
    Bitmap& operator=(const Bitmap& other)
    {
        width = other.width;
        height = other.height;
        pixels = other.pixels;
        return *this;
    }
};

// ---------------------------------------------------------------------------------------------- stored form

int writeData(const Bitmap& rep, std::wstring& text)
{
    constexpr size_t line = 57; // bytes, which make 76 characters
    Bytes file;
    if (!writePNG(rep, file)) return -1;
    text = L"\n";
    DEOutStreamToString out(text);
    for (size_t start = 0; start <= file.size(); start += line) {
        DEWriteBase64Data(static_cast<int>(std::min(line, file.size() - start)), file.data() + start, out);
        text += L'\n';
    }
    return 1;
}

bool readData(Bitmap& rep, const wchar_t* text)
{
    const int size = DECheckBase64Data(text);
    if (size <= 0) {
        Message(DEWarning) << L"Invalid Base64 data for bitmap";
        return false;
    }
    try {
        Bytes file(size);
        DEReadBase64Data(text, size, file.data(), nullptr);
        if (readPNG(file, rep)) return true;
    } catch (const std::bad_alloc&) {
    }
    Message(DEError) << L"Error while parsing bitmap file";
    return false;
}

// ---------------------------------------------------------------------------------------------- pixels

void getInfo(Bitmap& rep, DEBitmapInfo& info)
{
    info = {rep.width, rep.height, rep.horizontalResolution, rep.verticalResolution,
            rep.pixels.empty() ? nullptr : rep.pixels.data()};
}

int setInfo(sDEObject* object, Bitmap& rep, const DEBitmapInfo& info)
{
    // The given pixels may be the bitmap's own, which stay alive here until they are copied.
    Picture next;
    const bool sameSize = info.width == rep.width && info.height == rep.height;
    if (sameSize) std::swap<Picture>(next, rep);
    if (!next.resize(info.width, info.height)) return -1;
    if (info.pixels && info.pixels != next.pixels.data())
        std::copy_n(info.pixels, next.pixels.size(), next.pixels.begin());
    next.horizontalResolution = info.horizontalResolution;
    next.verticalResolution = info.verticalResolution;
    std::swap<Picture>(next, rep);
    setDefined(object, true);
    notifyValueChanged(object);
    return 1;
}

int save(sDEObject* object, const Bitmap& rep, const sDEByteStream& out)
{
    Bytes file;
    if (!isDefined(object)) return passOn;
    if (!writePNG(rep, file)) return -1;
    out.putBytes(out.context, file.data(), static_cast<int>(file.size()));
    return 1;
}

const Class<Bitmap> bitmap_class{
    .id = bitmap,
    .stored = {{png_data, writeData, readData, Value}},
    .messages = {{get_bitmap_info, getInfo}, {set_bitmap_info, setInfo}, {save_bitmap_to_file, save}},
};

} // namespace

DE_REGISTRATION(Bitmap, bitmap_class)

} // namespace de
