// The PNG library leaves its functions by a jump when something is wrong, past the destructors of whatever was made on
// the way. So everything that needs a destructor is made before the place to which it jumps back.

#include "values/picture.h"

#include <climits>
#include <csetjmp>
#include <cstring>
#include <new>
#include <png.h>

namespace de {

bool Picture::resize(int newWidth, int newHeight)
{
    if (newWidth < 0 || newHeight < 0 || (newWidth && newHeight > INT_MAX / 4 / newWidth)) return false;
    const size_t size = size_t(4) * newWidth * newHeight;
    if (size != pixels.size()) pixels = Bytes(size);
    width = newWidth;
    height = newHeight;
    return true;
}

namespace {

void fail(png_structp png, png_const_charp)
{
    png_longjmp(png, 1);
}

void ignore(png_structp, png_const_charp) {}

// ---------------------------------------------------------------------------------------------- writing

struct Writer {
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    Bytes file;

    Writer() = default;
    Writer(const Writer&) = delete;
    ~Writer() { png_destroy_write_struct(&png, &info); }

    static void take(png_structp png, png_bytep bytes, size_t count)
    {
        // An exception can't pass through the library.
        auto& file = static_cast<Writer*>(png_get_io_ptr(png))->file;
        bool taken = true;
        try {
            file.insert(file.end(), bytes, bytes + count);
        } catch (const std::bad_alloc&) {
            taken = false;
        }
        if (!taken) png_error(png, "no memory");
    }

    bool write(const Picture& picture)
    {
        if (!info || setjmp(png_jmpbuf(png))) return false;
        png_set_write_fn(png, this, take, nullptr);
        png_set_IHDR(png, info, picture.width, picture.height, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
                     PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        if (picture.horizontalResolution > 0 || picture.verticalResolution > 0)
            png_set_pHYs(png, info, picture.horizontalResolution, picture.verticalResolution, PNG_RESOLUTION_METER);
        png_write_info(png, info);
        for (int y = 0; y < picture.height; ++y) png_write_row(png, &picture.pixels[size_t(4) * picture.width * y]);
        png_write_end(png, nullptr);
        return true;
    }
};

// ---------------------------------------------------------------------------------------------- reading

struct Reader {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    const Bytes& file;
    size_t place = 0;

    explicit Reader(const Bytes& from) : file(from) {}
    Reader(const Reader&) = delete;
    ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }

    static void give(png_structp png, png_bytep bytes, size_t count)
    {
        auto& reader = *static_cast<Reader*>(png_get_io_ptr(png));
        if (count > reader.file.size() - reader.place) png_error(png, "end of file");
        std::memcpy(bytes, reader.file.data() + reader.place, count);
        reader.place += count;
    }

    // A damaged header may claim any size. Compression packs at most 1032 bytes into one, which still lets a small file
    // fill the memory.
    bool mayHold(size_t width, size_t height) const
    {
        constexpr size_t most_pixels = 40'000'000; // an A4 page at 600 dots per inch has 35 million
        return width <= most_pixels / height && png_get_rowbytes(png, info) <= file.size() * 1032 / height;
    }

    bool read(Picture& picture)
    {
        if (!info || setjmp(png_jmpbuf(png))) return false;
        png_set_read_fn(png, this, give);
        png_read_info(png, info);
        const png_uint_32 width = png_get_image_width(png, info), height = png_get_image_height(png, info);
        if (!mayHold(width, height) || !picture.resize(static_cast<int>(width), static_cast<int>(height))) return false;
        picture.horizontalResolution = static_cast<int>(png_get_x_pixels_per_meter(png, info));
        picture.verticalResolution = static_cast<int>(png_get_y_pixels_per_meter(png, info));

        // Whatever the file holds, the rows come as 8 bits of red, green, blue and alpha.
        png_set_expand(png);
        png_set_strip_16(png);
        png_set_gray_to_rgb(png);
        png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
        const int passes = png_set_interlace_handling(png);
        png_read_update_info(png, info);
        if (png_get_rowbytes(png, info) != size_t(4) * width) return false;
        for (int pass = 0; pass < passes; ++pass)
            for (png_uint_32 y = 0; y < height; ++y) png_read_row(png, &picture.pixels[size_t(4) * width * y], nullptr);
        return true;
    }
};

} // namespace

bool writePNG(const Picture& picture, Bytes& file)
{
    Writer writer;
    if (picture.pixels.empty() || !writer.write(picture)) return false;
    file = std::move(writer.file);
    return true;
}

bool readPNG(const Bytes& file, Picture& picture)
{
    Reader reader(file);
    Picture read;
    if (!reader.read(read)) return false;
    picture = std::move(read);
    return true;
}

} // namespace de
