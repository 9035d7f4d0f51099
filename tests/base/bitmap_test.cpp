// Pictures: pixels in, PNG in base64 out, and back; also from files that other programs wrote or that are damaged.

#include "module_fixture.h"

#include <cstring>
#include <random>

using namespace names;

namespace {

class BitmapTest : public ModuleTest {
  protected:
    static DEBitmapInfo info(sDEObject* object)
    {
        DEBitmapInfo info{};
        EXPECT_EQ(DEProcessMessage(object, get_bitmap_info, &info), 1);
        return info;
    }
    static std::vector<int> pixels(sDEObject* object)
    {
        const DEBitmapInfo all = info(object);
        return {all.pixels, all.pixels + 4 * all.width * all.height};
    }
    sDEObject* noise(int width, int height)
    {
        std::mt19937 random(width);
        std::vector<unsigned char> pixels(4 * width * height);
        for (auto& part : pixels) part = static_cast<unsigned char>(random());
        DEBitmapInfo given{width, height, 2835, 2835, pixels.data()};
        sDEObject* object = create(bitmap);
        EXPECT_EQ(DEProcessMessage(object, set_bitmap_info, &given), 1);
        return object;
    }
    static std::wstring data(sDEObject* object)
    {
        const std::wstring all = xml(object);
        const size_t from = all.find(L"<png_data>"), to = all.find(L"</png_data>");
        return to == all.npos ? L"" : all.substr(from + 10, to - from - 10);
    }
};

TEST_F(BitmapTest, KeepTheirPixels)
{
    for (const auto& [width, height] : {std::pair(1, 1), {7, 3}, {64, 33}}) {
        sDEObject *object = noise(width, height), *read = create(bitmap), *copy = create(bitmap);
        const std::wstring text = data(object);
        // Lines of 76 characters between line feeds, the last one shorter.
        ASSERT_EQ(text.front(), L'\n');
        size_t start = 1, end;
        while ((end = text.find(L'\n', start)) != text.npos && end - start == 76) start = end + 1;
        EXPECT_EQ(end, text.size() - 1);

        EXPECT_EQ(parse(read, png_data, text.c_str()), 1);
        EXPECT_EQ(pixels(read), pixels(object));
        EXPECT_EQ(info(read).horizontalResolution, 2835);
        DEProcessMessage(copy, copy_value, object);
        EXPECT_EQ(pixels(copy), pixels(object));
        EXPECT_EQ(info(copy).horizontalResolution, 0);
    }

    // A bitmap accepts its own pixels, and no impossible size.
    sDEObject* object = noise(4, 4);
    const std::vector<int> before = pixels(object);
    DEBitmapInfo given = info(object);
    EXPECT_EQ(DEProcessMessage(object, set_bitmap_info, &given), 1);
    EXPECT_EQ(pixels(object), before);
    given.height = 2;
    EXPECT_EQ(DEProcessMessage(object, set_bitmap_info, &given), 1);
    EXPECT_EQ(pixels(object), std::vector<int>(before.begin(), before.begin() + 32));
    for (const auto& [width, height] : {std::pair(-1, 1), {65536, 65536}, {INT_MAX, INT_MAX}}) {
        given = {width, height, 0, 0, nullptr};
        EXPECT_EQ(DEProcessMessage(object, set_bitmap_info, &given), -1);
    }
    EXPECT_EQ(info(object).width, 4);
}

// Files of other kinds, as other programs write them. All come as 8 bits of red, green, blue and alpha.
TEST_F(BitmapTest, ReadEveryKindOfPNG)
{
    const struct {
        const char* kind;
        const wchar_t* data;
        std::vector<int> pixels;
    } cases[] = {
        {"grey of 1 bit",
         L"iVBORw0KGgoAAAANSUhEUgAAAAMAAAABAQAAAAAzmykZAAAACklEQVR42mNwAAAAQgBBhL+OYgAAAABJRU5ErkJggg==",
         {0, 0, 0, 255, 255, 255, 255, 255, 0, 0, 0, 255}},
        {"grey of 2 bits with a transparent shade",
         L"iVBORw0KGgoAAAANSUhEUgAAAAIAAAABAgAAAACb+Tj3AAAAAnRSTlMAAQGU/a4AAAAKSURBVHjaY0gAAABiAGEcEAN/"
         L"AAAAAElFTkSuQmCC",
         {85, 85, 85, 0, 170, 170, 170, 255}},
        {"palette with transparency",
         L"iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAMAAADD/"
         L"I+4AAAABlBMVEUBAgMEBQaVU29IAAAAAXRSTlMH3oJNxQAAAAtJREFUeNpjYGAEAAAEAAIs3kitAAAAAElFTkSuQmCC",
         {1, 2, 3, 7, 4, 5, 6, 255}},
        {"16 bits of red, green and blue",
         L"iVBORw0KGgoAAAANSUhEUgAAAAEAAAABEAIAAADA54+dAAAAD0lEQVR42mPgShZJljsBAASvAcvWglWPAAAAAElFTkSuQmCC",
         {10, 20, 30, 255}},
        {"grey with alpha",
         L"iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mPgEgEAACsAHwTI8MIAAAAASUVORK5CYII=",
         {10, 10, 10, 20}},
        {"interlaced",
         L"iVBORw0KGgoAAAANSUhEUgAAAAMAAAADCAAAAAEERNr1AAAAF0lEQVR42mNgZGBmYOdkYGLgYGBhZQMAASoALqaoRvwAAAAASUVORK5CYII"
         L"=",
         {1, 1,   1, 255, 2, 2,   2, 255, 3, 3,   3, 255, 4, 4,   4, 255, 5, 5,
          5, 255, 6, 6,   6, 255, 7, 7,   7, 255, 8, 8,   8, 255, 9, 9,   9, 255}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.kind);
        sDEObject* object = create(bitmap);
        EXPECT_EQ(parse(object, png_data, row.data), 1);
        EXPECT_EQ(pixels(object), row.pixels);
    }
}

TEST_F(BitmapTest, DamagedDataLeavesNoPicture)
{
    sDEObject* object = noise(20, 20);
    const std::wstring text = data(object);
    std::vector<unsigned char> file(DECheckBase64Data(text.c_str()));
    DEReadBase64Data(text.c_str(), static_cast<int>(file.size()), file.data(), nullptr);
    const auto read = [&](const std::vector<unsigned char>& bytes) {
        std::wstring encoded;
        DEWriteBase64Data(static_cast<int>(bytes.size()), bytes.data(), DEOutStreamToString(encoded));
        sDEObject* bitmapObject = create(bitmap);
        const int answer = parse(bitmapObject, png_data, encoded.c_str());
        EXPECT_EQ(answer, de::isDefined(bitmapObject));
        DEDestroyObject(bitmapObject);
        return answer;
    };
    ASSERT_EQ(read(file), 1);
    for (size_t length = 1; length < file.size() - 30; length += 7)
        EXPECT_EQ(read({file.begin(), file.begin() + length}), 0) << length;

    std::mt19937 random;
    for (int i = 0; i < 2000; ++i) {
        auto damaged = file;
        damaged[random() % file.size()] ^= 1 << random() % 8;
        read(damaged);
    }

    for (const wchar_t* wrong : {L"", L"###", L"AAA", L"AAAA"}) EXPECT_EQ(parse(object, png_data, wrong), 0);
    EXPECT_FALSE(de::isDefined(object));
    EXPECT_EQ(data(object), L"");

    // Headers that claim huge pictures, with next to nothing behind them.
    for (const wchar_t* bomb :
         {L"iVBORw0KGgoAAAANSUhEUgABAAAAAQAACAYAAABshDDjAAAADElEQVR42mNgoD0AAABkAAG4me+ZAAAAAElFTkSuQmCC",
          L"iVBORw0KGgoAAAANSUhEUgAATiAAAE4gCAYAAADjcEY5AAAADElEQVR42mNgoD0AAABkAAG4me+ZAAAAAElFTkSuQmCC",
          L"iVBORw0KGgoAAAANSUhEUgAPQkAAAAABCAYAAACS3ZdIAAAADElEQVR42mNgoD0AAABkAAG4me+ZAAAAAElFTkSuQmCC"})
        EXPECT_EQ(parse(object, png_data, bomb), 0);
}

TEST_F(BitmapTest, SaveTheirFile)
{
    std::string bytes;
    sDEByteStream out{[](void* context, const void* data, int count) {
                          static_cast<std::string*>(context)->append(static_cast<const char*>(data), count);
                      },
                      &bytes};
    EXPECT_EQ(DEProcessMessage(noise(3, 3), save_bitmap_to_file, &out), 1);
    EXPECT_TRUE(bytes.starts_with("\x89PNG"));
    DEBitmapInfo empty{};
    sDEObject* object = create(bitmap);
    EXPECT_EQ(DEProcessMessage(object, set_bitmap_info, &empty), 1);
    EXPECT_EQ(DEProcessMessage(object, save_bitmap_to_file, &out), -1);
}

} // namespace
