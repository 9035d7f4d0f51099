// The documents in samples/, as a teacher meets them after the first start.

#include "lesson.h"

#include "host/document-file.h"

#include <QDir>
#include <QRegularExpression>

using namespace names;

namespace {

// The directory comes from the source tree through a compile-time string, so the working directory
// of the test run doesn't matter.
const QDir samples(ZYV_SOURCE_DIR "/samples");

QString wordsOf(sDEObject* text)
{
    QString words;
    TKGetLabelText(de::getTextHandle(text), deqt::DEOutStreamToQString(words));
    return words;
}

// A stored document, with its numbers apart: their last digit may change on the way through the kernel.
struct Stored {
    // Reads the whole file and splits it in two: "x=-1.5e2;" gives the number -150 and the rest
    // "x=#;". Digits within names are taken out the same way, so "point3" becomes "point#" and 3.
    explicit Stored(const QString& path)
    {
        static const QRegularExpression number(R"(-?\d+(\.\d+)?(e[-+]?\d+)?)");
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        QString text = file.readAll();
        for (const auto& found : number.globalMatch(text)) numbers.push_back(found.captured().toDouble());
        rest = text.replace(number, "#").toStdString();
    }
    std::vector<double> numbers;
    std::string rest;
};

// The paper, the ground and the words are grey, so this much belongs to the figure.
double colouredShare(const QImage& picture)
{
    // Every third pixel in both directions is sampled: a picture of 1200 by 800 gives 400 x 200 =
    // 80000 samples. An empty picture gives 0.0 / 0, which is NaN and fails the comparison in the
    // test.
    int coloured = 0, seen = 0;
    for (int y = picture.height() / 4; y < picture.height(); y += 3) // under the title
        for (int x = 0; x < picture.width(); x += 3, ++seen) coloured += picture.pixelColor(x, y).saturation() > 60;
    return double(coloured) / seen;
}

class Samples : public Lesson {
  protected:
    void open(const QString& file)
    {
        host.documents().close(document());
        const sDEObject* opened = host.documents().open(file.toStdString());
        // An ASSERT would only leave this helper; the exception ends the test itself.
        if (!opened) throw std::runtime_error("the sample doesn't open");
        EXPECT_FALSE(host.documents().find(opened)->isIncomplete);
        settle();
    }
    Stored saveAs(const QString& name)
    {
        EXPECT_TRUE(host.documents().saveTo(document(), folder.filePath(name).toStdString()));
        return Stored(folder.filePath(name));
    }
};

class Sample : public Samples, public testing::WithParamInterface<std::string> {};

TEST_P(Sample, OpensWholeToAPictureAndItsStory)
{
    open(samples.filePath(QString::fromStdString(GetParam() + ".zyv")));
    EXPECT_EQ(DEProcessMessage(document(), is_document_dirty, nullptr), 0);
    for (sDEObject* one : all(gobject)) EXPECT_TRUE(de::isDefined(one)) << DEGetString(DEGetClass(one));
    const de::Objects shown = de::elementsOf(zyv::firstPage(document()), views);
    EXPECT_EQ(shown.size(), 2u); // the words and the figure
    for (sDEObject* view : shown) EXPECT_TRUE(QRectF(area()->rect()).contains(boxOf(view)));
    EXPECT_GT(colouredShare(picture()), 0.005);

    // Traces of badly assembled sentences: a literal "(?)" or "${", an underscore inside a word,
    // double spaces, a space before a comma, a comma at the end, a repeated word as in "the the",
    // and pairs such as "of on".
    static const QRegularExpression flaw(R"(\(\?\)|\$\{|\w_\w|  | ,|, ?$|\b(\w+) \1\b|\b(of|by|the) (on|through)\b)");
    sDEObject* story = DEDereference(named(L"history_data"));
    DEProcessMessage(story, update_history_data, nullptr);
    const QStringList lines = wordsOf(story).split('\n', Qt::SkipEmptyParts);
    EXPECT_GT(lines.size(), 4);
    for (const QString& line : lines) EXPECT_FALSE(line.contains(flaw)) << line.toStdString();

    // The sample itself isn't compared, only two successive saves: what was written once must come
    // out the same after being read back.
    const Stored first = saveAs("first.zyv");
    open(folder.filePath("first.zyv"));
    const Stored second = saveAs("second.zyv");
    // This has to stop the test on a difference, because the loop below indexes the second list by
    // the length of the first.
    ASSERT_EQ(second.rest, first.rest);
    for (size_t i = 0; i < first.numbers.size(); ++i) EXPECT_NEAR(second.numbers[i], first.numbers[i], 1e-9);
    for (const auto& line : host.console().entries()) ADD_FAILURE() << QString::fromStdWString(line.text).toStdString();
}

// The line had vanished with the centre of the circle, which lies outside such a triangle.
TEST_F(Samples, TheEulerLineHoldsInAnObtuseTriangle)
{
    open(samples.filePath("euler-line.zyv"));
    std::vector<de::Vec> corners;
    for (sDEObject* point : all(point3))
        if (double place[4]{}; DEGetClass(DEGetControllingRelation(point)) == free_point_on_plane3) {
            DEProcessMessage(point, get_affine_double_coordinates, place);
            corners.push_back({place[0], place[1], place[2]});
        }
    ASSERT_EQ(corners.size(), 3u);
    const de::Vec middle = 0.5 * (corners[0] + corners[1]);
    // The corner moves along its median to a fifth of the length. In an equilateral triangle of
    // side 2 it ends 0.35 from the middle of the opposite side, with an angle of about 142
    // degrees.
    dragAt(corners[2], middle + 0.2 * (corners[2] - middle));
    for (sDEObject* one : all(gobject)) EXPECT_TRUE(de::isDefined(one)) << DEGetString(DEGetClass(one));
}

std::vector<std::string> allSamples()
{
    std::vector<std::string> found;
    for (const QFileInfo& file : samples.entryInfoList({"*.zyv"})) found.push_back(file.baseName().toStdString());
    return found;
}

INSTANTIATE_TEST_SUITE_P(All, Sample, testing::ValuesIn(allSamples()), [](const auto& info) {
    std::string name = info.param;
    // GoogleTest takes only letters, digits and underscores in such names, so "euler-line" becomes
    // "eulerline". Names that differ only in hyphens would collide.
    std::erase(name, '-');
    return name;
});

} // namespace
