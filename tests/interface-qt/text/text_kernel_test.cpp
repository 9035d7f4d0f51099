/*
 * Runs the text kernel on a fresh bench for each test and judges it by the strings it returns, the
 * sizes it measures and the pixels it paints. To find a word in a picture, a test gives it a font
 * colour of its own and looks for that ink, so that places can be compared without knowing the
 * font's metrics. Tolerances are in pixels of the zoomed picture, which is why fine differences
 * are tested at a high zoom. The tables of the bench have to be filled before the text is laid
 * out, because values are kept until the text is invalidated.
 */
#include "text-bench.h"

#include <gtest/gtest.h>
#include <QTemporaryDir>

#include <random>

using namespace deqt;

namespace {

const QString item0 = "<zvobject index=0></zvobject>";
const QString sentence = "The three medians of a triangle meet in one point, which divides each of them as two to one.";

struct TextKernel : testing::Test, TextBench {};

// ---------------------------------------------------------------------------------------------- strings

TEST_F(TextKernel, KeepsItsMarkupAndSaysWhenItIsStale)
{
    EXPECT_EQ(TKTextParse(text, L"a\U0001D70B <odd"), 1);
    // Parsing answers 1 as long as the layout is stale, so the same markup gives 1 again here.
    // Once measure() has laid the text out, it gives 0.
    EXPECT_EQ(TKTextParse(text, L"a\U0001D70B <odd"), 1);
    const QSize before = measure();
    EXPECT_EQ(TKTextParse(text, L"a\U0001D70B <odd"), 0);
    // The insertion is joined to the raw markup at its end: the open "odd" tag gets its closing
    // bracket from the inserted piece, and the text is kept letter for letter.
    EXPECT_EQ(TKInsertText(text, L">more"), 1);
    EXPECT_EQ(written(TKTextSerialize).toStdWString(), L"a\U0001D70B <odd>more");
    EXPECT_GT(measure().width(), before.width());
    // A null string empties the text, while a null handle is refused with -1.
    EXPECT_EQ(TKTextParse(text, nullptr), 1);
    EXPECT_EQ(written(TKTextSerialize), "");
    EXPECT_EQ(TKTextParse(nullptr, L""), -1);
}

TEST_F(TextKernel, ALabelIsTypedAsPlainText)
{
    const QString number = "<zvobject index=0 facet=x></zvobject>",
                  place = "<zvobject index=0 facet=coords></zvobject>",
                  equation = "<zvobject index=0 facet=eqn></zvobject>";
    // Left is what is typed, right is what is stored. Digits after a lone letter become an index,
    // but not after an item or inside a word. Before a number, a formula such as r*PA gets an
    // equals sign and plain words such as "short side" get a wide space. If the typed text already
    // ends in a blank or in an operator such as the star of "2*", nothing is added, and after a
    // typed equals sign just a space. An equation gets a colon instead, and coordinates get
    // nothing.
    const std::pair<QString, QString> cases[] = {{"a<b & c", "a&lt;b &amp; c"},
                                                 {"3A1 + y22", "3A<zvsind>1</zvsind> + y<zvsind>22</zvsind>"},
                                                 {"\u03b11", "\u03b1<zvsind>1</zvsind>"},
                                                 {"b\u20d72", "b\u20d7<zvsind>2</zvsind>"},
                                                 {"Point ", "Point "},
                                                 {"a  b   c", "a \u00a0b \u00a0 c"},
                                                 {"P1 " + item0 + "x1", "P<zvsind>1</zvsind> " + item0 + "x1"},
                                                 {"r1" + item0, "r<zvsind>1</zvsind>" + item0},
                                                 {"r = -" + item0, "r = -\u2003" + item0},
                                                 {"r1" + number, "r<zvsind>1</zvsind>\u2004=\u2004" + number},
                                                 {"b\u20d7" + number, "b\u20d7\u2004=\u2004" + number},
                                                 {"a\u2032" + number, "a\u2032\u2004=\u2004" + number},
                                                 {"r " + number, "r " + number},
                                                 {"short side" + number, "short side\u2003" + number},
                                                 {"r =" + number, "r =\u2004" + number},
                                                 {"r*PA" + number, "r*PA\u2004=\u2004" + number},
                                                 {"(a+c)/2" + number, "(a+c)/2\u2004=\u2004" + number},
                                                 {"d(A,g)" + number, "d(A,g)\u2004=\u2004" + number},
                                                 {"2*" + number, "2*" + number},
                                                 {"1/2" + number, "1/2\u2003" + number},
                                                 {"width:" + number, "width:\u2003" + number},
                                                 {"in m\u00b2" + number, "in m\u00b2\u2003" + number},
                                                 {"a + c" + number, "a + c\u2004=\u2004" + number},
                                                 {"SP : ST" + number, "SP : ST\u2004=\u2004" + number},
                                                 {"a + " + number, "a + " + number},
                                                 {"way A1" + number, "way A<zvsind>1</zvsind>\u2003" + number},
                                                 {"A" + place, "A" + place},
                                                 {"E1" + equation, "E<zvsind>1</zvsind>:\u2005" + equation},
                                                 {"E:" + equation, "E:\u2004" + equation},
                                                 {"E: " + equation, "E: " + equation},
                                                 {"plane E" + equation, "plane E\u2003" + equation}};
    for (const auto& [typed, markup] : cases) {
        TKSetLabelText(text, typed.toStdWString().c_str());
        EXPECT_EQ(written(TKTextSerialize).toStdString(), markup.toStdString());
        // The label must read back exactly as typed, without the signs and spaces that were added;
        // otherwise they would pile up whenever it is edited again.
        EXPECT_EQ(written(TKGetLabelText).toStdString(), typed.toStdString());
    }
}

TEST_F(TextKernel, ChangesAttributesOfLiveItems)
{
    // The joined string "52" further down is the precision of x, now 5, followed by that of y,
    // still 2.
    const auto precision = [&](int item, const wchar_t* facet) {
        return written(
            [&](sTKHandle*, sDEOutStream* out) { TKGetFacetAttribute(text, item, facet, L"precision", out); });
    };
    set("<zvobject index=2 facet=x precision=1></zvobject><zvobject index=2 facet=y precision=2></zvobject>" + item0);
    // Without a facet, the last item with this index answers: 2, not the 1 of the first.
    EXPECT_EQ(precision(2, nullptr), "2");
    EXPECT_EQ(TKSetFacetAttribute(text, 2, L"x", L"precision", L"5"), 1);
    EXPECT_EQ(precision(2, L"x") + precision(2, L"y"), "52");
    EXPECT_EQ(TKSetFacetAttribute(text, 0, nullptr, L"precision", L"5"), 0) << "none is ever added";
    // An empty facet is a name that no item has; it does not stand for all facets as null does.
    EXPECT_EQ(TKSetFacetAttribute(text, 2, L"", L"precision", L"5"), 0);

    const QString broken = "<zvobject index=2 precision=1></zvobject><zvobject index=3>";
    set(broken);
    // The second item is never closed, so the whole change is refused and even the sound first
    // item keeps its precision.
    EXPECT_EQ(TKSetFacetAttribute(text, 2, nullptr, L"precision", L"5"), -1);
    EXPECT_EQ(written(TKTextSerialize), broken);
}

TEST_F(TextKernel, ATipHoldsTheValuesOfItsMoment)
{
    // Value 1 shows itself twice. Followed without a limit it would double at each level and never
    // end.
    values = {{0, L"<zvsex>x^2</zvsex>"}, {1, L"a<zvobject index=1></zvobject><zvobject index=1></zvobject>"}};
    TKSetToolTipText(text, L"<zvobject index=0></zvobject> <zvobject index=7>old</zvobject>");
    // A tip holds plain words in place of its items, so it no longer follows the objects. Item 7
    // has no value and leaves its own word "old".
    EXPECT_EQ(written(TKTextSerialize).toStdString(), "<zvsvar>x</zvsvar><zvsexp>2</zvsexp> old");
    EXPECT_EQ(askedPrecision, 2) << "a number is no whole number because its item says nothing of decimals";
    TKSetToolTipText(text, L"<zvobject index=1></zvobject>");
    EXPECT_TRUE(written(TKTextSerialize).startsWith("aaa")) << "a value that shows itself comes to an end";
}

// ---------------------------------------------------------------------------------------------- lines

TEST_F(TextKernel, BreaksItsLinesAlikeAtEveryZoom)
{
    set(sentence + " <a href=x>end</a>");
    // The link is the last word and the only blue one. Its centre, divided by the zoom, lands
    // elsewhere as soon as an earlier line breaks at another word.
    const auto endOf = [&](int width) {
        return QRectF(inkOf(picture(qRound(width * zoom)), Qt::blue)).center() / zoom;
    };
    for (const int width : {120, 172, 240, 300}) { // not within a pixel of the end of a word
        zoom = 1;
        const QPointF usual = endOf(width);
        for (const double other : {0.75, 1.25, 2., 3.}) {
            zoom = other;
            EXPECT_LT((endOf(width) - usual).manhattanLength(), 4) << width << " at " << zoom;
        }
    }
}

TEST_F(TextKernel, FitsTheWidthThatItWasMeasuredWith)
{
    for (const QString& markup : QStringList{sentence, "<p align=center>a<br>b c</p>", "name ", "<ul><li>one two</ul>"})
        for (zoom = 0.3; zoom < 4; zoom *= 1.13) {
            set(markup);
            // The natural size is rounded to whole pixels. At none of the 22 zooms from 0.3 to
            // about 3.9 may this make it too narrow for its own last word, and the blank that ends
            // "name " has to count alike both times.
            const QSize natural = measure();
            EXPECT_EQ(measure(natural.width()), natural) << markup.toStdString() << zoom;
        }
}

TEST_F(TextKernel, OnlyTheMarkupDecidesWhetherLinesAreKept)
{
    set("a");
    const int line = measure().height();
    set("o<zvsl/>ne two t<zvsl/>hree four f<zvsl/>ive");
    // A zvsl stands behind the first letter of its line, so these are the three lines "one two",
    // "three four" and "five". They are neither broken at 20 pixels nor joined at 1000.
    for (const int width : {20, 1000}) EXPECT_NEAR(measure(width).height(), 3 * line, 3);
    EXPECT_GT(measure(20).width(), 60);
    set(sentence);
    EXPECT_GT(measure(200).height(), 3 * line);
    EXPECT_LE(measure(200).width(), 200);
    set("<nobr>" + sentence + "</nobr> b");
    // The sentence stays on one line although it is far wider than 200, and the word after it
    // moves to the second.
    EXPECT_NEAR(measure(200).height(), 2 * line, 2);
}

TEST_F(TextKernel, NoLineBeginsWithTheCommaAfterAValue)
{
    values = {{0, L"12345"}};
    set("<zvobject index=0></zvobject>");
    const int value = measure().width();
    set("of <zvobject index=0></zvobject><font color=red>,</font> and more");
    // The comma has a format of its own, so a break between it and the value would be possible. It
    // would then stand at the left edge; kept with the value, it is at least half the value's
    // width away.
    for (int width = value + 10; width < 4 * value; width += 2)
        EXPECT_GT(inkOf(picture(width), Qt::red).left(), value / 2) << width;
}

TEST_F(TextKernel, AlignsFreeAndStoredLines)
{
    // The first text breaks by width, because its long word does not fit beside the others; the
    // second has its lines stored. Both must align alike.
    for (const QString& words : {QString("<font color=red>one two</font> threeeeeeeeeeeeeeee"),
                                 QString("<font color=red>o<zvsl/>ne two</font> t<zvsl/>hree")}) {
        const auto firstLine = [&](const char* alignment) {
            set(QString("<p align=%1>").arg(alignment) + words);
            return inkOf(picture(200), Qt::red);
        };
        EXPECT_NEAR(firstLine("right").right(), 197, 3);
        EXPECT_NEAR(firstLine("center").center().x(), 100, 3);
        // A justified line fills the 200 pixels except for about 3 on each side, so the blank
        // between its two words has to grow.
        EXPECT_NEAR(firstLine("justify").width(), 194, 4);
    }
    set("<font color=red>שלום</font>");
    // Right-to-left text goes to the right without being told to.
    EXPECT_NEAR(inkOf(picture(200), Qt::red).right(), 197, 3);
}

TEST_F(TextKernel, LinesRunUnderAndThroughTheirOwnWords)
{
    zoom = 2;
    const auto marked = [&](const QString& tags) {
        set("plain words " + tags + "<font color=red>n&nbsp;&nbsp;&nbsp;n");
        const QImage shown = picture();
        const QRect word = inkOf(shown, Qt::red);
        return std::pair{word, inkOf(shown.copy(word.center().x(), 0, 1, shown.height()), Qt::red)};
    };
    // The unmarked word gives the height to compare with, since the ink of an underlined one
    // includes its line.
    const QRect word = marked("").first;
    for (const char* tags : {"<u>", "<s>"}) EXPECT_NEAR(marked(tags).first.left(), word.left(), 3) << tags;
    // The letter n has no part below the baseline, so the underline is clear of the word, while
    // the other line runs through its middle.
    EXPECT_GT(marked("<u>").second.top(), word.bottom());
    EXPECT_NEAR(marked("<s>").second.top(), word.center().y(), 3);
}

// Between two words that are read one after the other, others may stand that are read before or after them.
TEST_F(TextKernel, MarksStandAtTheirOwnWordsInEveryDirection)
{
    zoom = 2;
    highlights[5] = 2;
    const QStringList words{"abc", "שלום", "12", "עולם", "de"};
    for (const char* direction : {"ltr", "rtl"})
        for (const QString& marked : words) {
            const auto shown = [&](const QString& word) {
                // None of the words occurs in the opening tag, so the replacement hits just the
                // word that is meant.
                QString markup = QString("<p dir=%1>").arg(direction) + words.join(' ') + "</p>";
                set(markup.replace(marked, word));
                return picture(300);
            };
            const QRect word = inkOf(shown("<font color=red>" + marked + "</font>"), Qt::red);
            // The highlight paints a light grey ground behind element 5. Its edges have to agree
            // with the red letters of the same word, on their own and not stretched over
            // neighbours.
            const QRect mark = inkOf(shown("<zvso id=5>" + marked + "</zvso>"), Qt::lightGray);
            EXPECT_NEAR(mark.left(), word.left(), 3) << direction << marked.toStdString();
            EXPECT_NEAR(mark.right(), word.right(), 3) << direction << marked.toStdString();
        }
}

TEST_F(TextKernel, AChangedListLooksLikeANewOne)
{
    const auto list = [](const QString& letters) {
        QString markup;
        for (const QChar letter : letters)
            markup += "<zvsli>● " + QString(letter.unicode() % 5 * 9, letter) + "</zvsli>";
        return markup;
    };
    // From one list to the next, items are put in, put before, taken away and repeated, until the
    // list is empty and begins again.
    for (const char* letters : {"abcd", "abxcd", "xabxcd", "xabx", "aaaa", "aaa", "", "b"}) {
        set(list(letters));
        const QImage changed = picture(150);
        // The new handle has no earlier layout to reuse. The old one is released at the end of the
        // round, and the next change starts from the new one.
        const OwnedText before(std::exchange(text, TKCreateText(owner)));
        set(list(letters));
        EXPECT_EQ(picture(150), changed) << letters;
    }
}

// ---------------------------------------------------------------------------------------------- values, picking

TEST_F(TextKernel, AValueSitsOnTheBaselineAndFollowsItsObject)
{
    zoom = 2;
    values[0] = L"H";
    set("H<font color=red>" + item0 + "</font><font size=7 color=blue>H</font>");
    const QImage shown = picture();
    // The black H is the measure for the red value beside it. The large blue one makes the line
    // higher, which must not lift the value off the baseline.
    EXPECT_EQ(inkOf(shown, Qt::red).bottom(), inkOf(shown).bottom());
    EXPECT_EQ(inkOf(shown, Qt::red).top(), inkOf(shown).top());

    values[0] = L"HHHH";
    questions = 0;
    // The table has changed, but the kept value is painted again and the owner is not asked.
    EXPECT_EQ(picture(), shown);
    EXPECT_EQ(questions, 0);
    // This is what makes the kernel ask again. The value grows from one H to four and pushes the
    // blue letter to the right.
    TKInvalidateText(text);
    EXPECT_GT(inkOf(picture(), Qt::blue).left(), inkOf(shown, Qt::blue).left() + 50);
}

TEST_F(TextKernel, AValueIsSetInTheFontOfItsText)
{
    zoom = 4;
    values[0] = L"<zvsex>25 cm</zvsex>";
    // The same words are measured once as text and once as a value. At zoom 4 another font or size
    // would differ by more than the 2 pixels allowed.
    for (const QString& markup : {QString("%1"), QString("<font face=Courier>%1</font>")}) {
        set(markup.arg("25 cm"));
        const int width = measure().width();
        set(markup.arg(item0));
        EXPECT_NEAR(measure().width(), width, 2) << markup.toStdString();
    }
}

TEST_F(TextKernel, IndicesAreLoweredAndExponentsRaised)
{
    zoom = 3;
    values[0] = L"<zvsex><font color=red>1</font><font color=blue>^1</font></zvsex>";
    set("H<zvsind><font color=green>1</font></zvsind>" + item0);
    const QImage shown = picture();
    const QRect letter = inkOf(shown), index = inkOf(shown, "green"), exponent = inkOf(shown, Qt::blue);
    // The index reaches below the letter and the exponent ends well above its foot. Neither may
    // touch the edge of the picture, which would mean that it is cut off.
    EXPECT_GT(index.bottom(), letter.bottom() + 3);
    EXPECT_LT(index.bottom(), shown.height() - 1);
    EXPECT_LT(index.height(), letter.height() * 0.8);
    EXPECT_LT(exponent.bottom(), letter.bottom() - 10);
    EXPECT_GT(exponent.top(), 0);
}

TEST_F(TextKernel, ArrowsAndBarsStandRightAboveTheirLetters)
{
    zoom = 6;
    // Two fonts, ten letters and three marks, each as text and as a value, make 120 pictures.
    // Tall, narrow and wide letters are mixed because a mark set at a fixed height or offset would
    // fit just some of them.
    for (const QString& words : {QString("%1"), QString("<font face='DejaVu Sans'>%1</font>")})
        for (const QChar letter : QString("aceubdfxAE"))
            for (const QChar mark : {u'\u20d7', u'\u0305', u'\u0302'})
                for (const bool isValue : {false, true}) {
                    SCOPED_TRACE(words.arg(QString(letter) + mark).toStdString());
                    set(words.arg(letter));
                    const QImage plain = picture();
                    const QString marked = QString(letter) + mark;
                    values[0] = marked.toStdWString();
                    set(words.arg(isValue ? item0 : marked));
                    const QImage shown = picture();
                    // A mark may make the line higher. The letter without it is moved down by the
                    // difference, to where it should stand in the marked picture.
                    const QRect own = inkOf(plain).translated(0, shown.height() - plain.height());
                    const QRect above = inkOf(shown.copy(0, 0, shown.width(), own.top() - 1));
                    EXPECT_NEAR(inkOf(shown).bottom(), own.bottom(), 1);
                    EXPECT_GT(above.top(), 0);
                    // The gap between letter and mark may be 2 to 14 pixels, which at zoom 6 is
                    // little more than two pixels at normal size.
                    EXPECT_NEAR(own.top() - above.bottom(), 8, 6);
                    EXPECT_NEAR(above.center().x(), own.center().x(), 6);
                }
}

TEST_F(TextKernel, AWholeTextHasTheWordsOfItsValuesInTheirItems)
{
    values[0] = L"<zvsex>25 cm</zvsex>";
    set("It is <zvobject facet=x index=0>9 m</zvobject>, not <zvobject facet=x index=7>3 m</zvobject>.");
    // The first item gets the current value without the formula's tags in place of the outdated
    // words. The second has no value and keeps its own.
    EXPECT_EQ(written([](sTKHandle* handle, sDEOutStream* out) { TKGetTextElement(handle, TKTextWithValues, 0, out); }),
              "It is <zvobject facet=x index=0>25 cm</zvobject>, not <zvobject facet=x index=7>3 m</zvobject>.");
}

TEST_F(TextKernel, PicksItemsPartsLinksAndMentions)
{
    // The anchors divide this value into two parts, while the brackets and the semicolon belong to
    // neither of them.
    values[3] = L"<font color=olive>(</font><zvanchor index=0 facet=x><font color=red>11</font></zvanchor>; "
                L"<zvanchor index=0 facet=y><font color=lime>22</font></zvanchor><font color=purple>)</font>";
    values[4] = L"<font color=teal>of</font> <zvanchor index=9 facet=parent>it</zvanchor>";
    set("<p>plain " + item0 +
        "<zvobject index=3 facet=value></zvobject><zvobject index=4 facet=value></zvobject></p><p><zvso id=-400><font "
        "color=cyan>name</font>"
        "</zvso></p><p>ab <a href='http://a.b'>W</a></p>");
    zoom = 2;
    const QImage shown = picture();
    // Each part is picked at the centre of its ink. Qt::green is the colour that markup calls
    // lime.
    const auto at = [&](QColor ink) { return pick(inkOf(shown, ink).center().x(), inkOf(shown, ink).center().y()); };
    const auto element = [&](int id, const wchar_t* facet) {
        return written(
            [&](sTKHandle*, sDEOutStream* out) { TKGetTextElement(text, id, DEGetStringIndex(facet, 0), out); });
    };
    // The last number counts the items in the order of the text, from 1: index 3 is the second
    // item.
    EXPECT_EQ(at(Qt::red), (Pick{3, L"x", 2}));
    EXPECT_EQ(at(Qt::green), (Pick{3, L"y", 2}));
    // A bracket picks the part that it stands next to.
    EXPECT_EQ(at("olive"), (Pick{3, L"x", 2}));
    EXPECT_EQ(at("purple"), (Pick{3, L"y", 2}));
    // Words outside the anchor of this value pick the item as a whole, with its own facet.
    EXPECT_EQ(at("teal"), (Pick{4, L"value", 3}));
    EXPECT_EQ(element(2, L"x"), "<zvobject facet=value index=3></zvobject>");
    EXPECT_EQ(at(Qt::cyan), (Pick{-400, L"", -400}));
    EXPECT_EQ(at(Qt::blue), (Pick{0, L"link", 0x10020003}));
    EXPECT_EQ(element(0x10020003, L"link"), "http://a.b");
    // Plain words are element 0, so they can be told from a point beside the text, which gives
    // TKNoWords.
    EXPECT_EQ(pick(10, 10), (Pick{-1, L"", 0})) << "words";
    for (const QPoint beside : {QPoint(-5, 10), {5000, 10}, {10, 5000}})
        EXPECT_EQ(pick(beside.x(), beside.y()), (Pick{-1, L"", TKNoWords}));
}

// ---------------------------------------------------------------------------------------------- devices

TEST_F(TextKernel, TheDeviceColoursTheTextAndTheOwnerMarksIt)
{
    const unsigned char red[] = {255, 0, 0};
    zoom = 2;
    set("<font color=blue>a</font><zvso id=5>b</zvso>");
    EXPECT_FALSE(inkOf(picture(), Qt::blue).isNull());
    color = red;
    EXPECT_TRUE(inkOf(picture(), Qt::blue).isNull());
    // The device colour has replaced the blue, yet the mention is still black, so the black ink is
    // its place alone.
    const QRect mention = inkOf(picture());
    highlights[5] = 2;
    EXPECT_TRUE(inkOf(picture(), Qt::lightGray).contains(mention));
    // The highlight also changes the colour of the letters, so no black is left.
    EXPECT_TRUE(inkOf(picture()).isNull());
}

TEST_F(TextKernel, BitmapsHaveTheirBackgroundOrNone)
{
    for (const unsigned char alpha : {0, 1, 255}) {
        const unsigned char background[] = {255, 0, 9, alpha};
        const OwnedDevice device(TKCreateBitmapDevice(2, 3, background));
        int width = 0, height = 0;
        unsigned char* pixels = nullptr;
        ASSERT_EQ(TKGetBitmap(device.get(), &width, &height, &pixels), 1);
        EXPECT_EQ(QSize(width, height), QSize(2, 3));
        // Bytes 20 to 23 are the last of the 2 by 3 pixels, four bytes each. Alpha 0 leaves them
        // all zero, and any other alpha, even 1, makes the background opaque.
        EXPECT_EQ(std::vector<int>(pixels + 20, pixels + 24),
                  (alpha ? std::vector{255, 0, 9, 255} : std::vector<int>(4)));
    }
    // An empty, a negative and a far too large bitmap must all end in a refusal to paint, not in a
    // crash.
    for (const int side : {0, -3, 1 << 30})
        EXPECT_EQ(TKRenderText(text, OwnedDevice(TKCreateBitmapDevice(side, side, nullptr)).get(), 0, 0, 0, 0, 9, 9, 0),
                  -1);
}

// ---------------------------------------------------------------------------------------------- hostile markup

TEST_F(TextKernel, SurvivesHostileMarkup)
{
    // The first value contains itself and closes tags that it never opened, the second breaks off
    // inside a tag, and the third is empty.
    values = {{0, L"<zvobject index=0></zvobject></zvsex></zvanchor><zvanchor edit=1>"}, {1, L"<button"}, {2, L""}};
    // Takes the markup through layout, painting, picking and the written forms. Beyond a valid
    // size nothing is expected of them except that they return.
    const auto use = [&](const QString& markup) {
        set(markup);
        ASSERT_TRUE(measure().isValid()) << markup.left(200).toStdString();
        picture(100);
        for (int x = 0; x < 100; x += 7) pick(x, 8);
        written(TKIGetHtmlString);
        written(TKGetLabelText);
        for (const int whole : {TKTextForCopying, TKTextWithValues})
            written([=](sTKHandle* handle, sDEOutStream* out) { TKGetTextElement(handle, whole, 0, out); });
    };
    // Repeating an unclosed piece 3000 times nests it as deeply, which a recursion without a limit
    // or a cost that grows with the square of the depth would not stand.
    for (const char* piece : {"<b>", "<ul><li>a", "<blockquote>a", "<zvobject index=0>", "</p>", "<", "&", "<a b=\"",
                              "<!--", "<big>W", "<zvsex>", "a<zvsl/>", "<zvobject index=0></zvobject>"})
        use(QString(piece).repeated(3000));
    // These do not fit an int, are no number, or lie at its limit. Each goes into all the sizes,
    // margins and indices at once.
    for (const char* size : {"1e30", "-1e30", "nan", "0", "2147483647"})
        use(QString("<ol><li value=%1 style='font-size:%1pt;margin-left:%1;margin-top:%1;text-indent:%1'><font size=%1>"
                    "<zvso id=%1>a<zvanchor index=%1>b<zvobject index=%1 precision=%1></zvobject>")
                .arg(size));

    // The pieces are cut at the bar, so none of them can contain one. They mix blocks, lists, both
    // directions, control characters and items whose values are broken themselves.
    const QStringList pieces =
        QString("<p>|</p>|<li>|<ol type=a>|</ol>|<br>|<zvsl/>|<nobr>|</nobr>|<pre>|\t|\n| |a|fi|אב|"
                "😀|\u0301|\ufffc|<img>|<zvsli>|<sub>|<p align=justify>|<p dir=rtl>|&#0;|<hr>|"
                "<zvobject index=0></zvobject>|<zvobject index=1/>|<zvobject index=2>|</zvobject>")
            .split('|');
    // The seed is fixed, so that a round which fails can be run again.
    std::mt19937 random(2);
    for (int round = 0; round < 400; ++round) {
        QString markup;
        for (int count = 0; count < 25; ++count) markup += pieces[random() % pieces.size()];
        use(markup);
    }
}

TEST_F(TextKernel, MarkupLeadsToNoFile)
{
    const QTemporaryDir folder;
    QImage red(40, 40, QImage::Format_RGB32);
    red.fill(Qt::red);
    const QString path = folder.filePath("red.png");
    // Without the file the test would pass for the wrong reason.
    ASSERT_TRUE(red.save(path));
    values[0] = ("<button src=" + path + ">").toStdWString();
    set("a<img src=" + path + "><img src='file://" + path + "'>" + item0);
    EXPECT_TRUE(inkOf(picture(), Qt::red).isNull());
}

} // namespace
