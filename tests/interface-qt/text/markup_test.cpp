/*
 * Checks the string side of text markup: building and reading a tag, splitting a formula into
 * classes, mapping caret positions, and bringing free markup into the one form that is stored. The
 * stored form must survive another reading and writing unchanged. The last test adds a text
 * document that is typed into, and compares it with a second one that is filled from its markup.
 */
#include "markup/text-paragraphs.h"
#include "text/text-document.h"

#include <gtest/gtest.h>

#include <random>

using namespace deqt;

namespace {

const std::string head = R"(<head><meta name="qrichtext" content="1" /></head><body style="font-size:12pt">)";

std::string rewritten(const std::string& markup)
{
    return write(read(QString::fromStdString(markup))).toStdString();
}

TEST(Markup, AnElementIsBuiltAndReadAgain)
{
    // Attributes come out in the order of their names, an empty one is dropped, and a value is
    // quoted if it holds a blank.
    const QString tag = buildTag("zvobject", {{"index", "3"}, {"facet", "x"}, {"edit", ""}, {"link", "a b"}}, "1.5");
    EXPECT_EQ(tag.toStdString(), R"(<zvobject facet=x index=3 link="a b">1.5</zvobject>)");
    const std::optional<Element> element = resolveTag("> " + tag + tag, 2);
    ASSERT_TRUE(element);
    EXPECT_EQ(element->attributes, Attributes({{"index", "3"}, {"facet", "x"}, {"link", "a b"}}));
    EXPECT_EQ(element->content, "1.5");
    // The end is the index of the last character, not the one behind it: the tag begins at 2, so
    // it ends at size + 1, and the second copy is left alone.
    EXPECT_EQ(element->end, tag.size() + 1);
    // Blanks around the equals sign are allowed, and the later of two equal names wins.
    EXPECT_EQ(resolveTag("<a index = 3 index=4></a>", 0)->attributes, Attributes({{"index", "4"}}));
    // Nothing is resolved without a closing tag in the same case, with an attribute that lacks a
    // name or a value, with an open or empty quote, or for a tag that closes itself.
    for (const char* broken : {"", "a></a>", "<a", "<a>", "<a></A>", "<a b></a>", "<a b=></a>", "<a =1></a>",
                               "<a b=\"1></a>", "<a b=\"\"></a>", "<zvsl/>"})
        EXPECT_FALSE(resolveTag(broken, 0)) << broken;
}

TEST(Markup, FormulasAreSplitIntoClasses)
{
    // A sign belongs to the number after it, and a degree sign to the number before it. Whole
    // exponents are raised and lose their caret, but 2.5 and letters are not, and of 2^3^4 only
    // the last one is. A class ends before a tag in the formula and opens again inside it, so the
    // nesting stays valid.
    const std::pair<const char*, const char*> cases[] = {
        {"2*x^2+3", "<zvsnum>2</zvsnum><zvsnor>·</zvsnor><zvsvar>x</zvsvar><zvsexp>2</zvsexp><zvsnum>+3</zvsnum>"},
        {"x^-12", "<zvsvar>x</zvsvar><zvsexp>-12</zvsexp>"},
        {"2^3^4", "<zvsnum>2</zvsnum><zvsnor>^</zvsnor><zvsnum>3</zvsnum><zvsexp>4</zvsexp>"},
        {"a^b", "<zvsnor>a^b</zvsnor>"},
        {"a^-b", "<zvsnor>a^</zvsnor><zvsnum>-</zvsnum><zvsnor>b</zvsnor>"},
        {"a^2.5", "<zvsnor>a^</zvsnor><zvsnum>2.5</zvsnum>"},
        {"3,5°X", "<zvsnum>3,5°</zvsnum><zvsnor>X</zvsnor>"},
        {"1<b>&lt;</b>", "<zvsnum>1</zvsnum><b><zvsnor>&lt;</zvsnor></b>"}};
    for (const auto& [formula, markup] : cases) EXPECT_EQ(beautifyExpression(formula).toStdString(), markup);
}

TEST(Markup, PositionsInATypedFormulaSkipTheUnderscore)
{
    EXPECT_EQ(typedFormulaMarkup("a_bc d<").toStdString(), "a<zvsind>bc</zvsind>&nbsp;d&lt;");
    // The 9 is tried as 10, the end of the text. Positions beside an underscore are left out
    // because they cannot be told apart afterwards: typed 1 and 2 are both shown as 1.
    for (const int typed : {0, 3, 4, 6, 9})
        EXPECT_EQ(typedPosition("a_bc d+e_f", shownPosition("a_bc d+e_f", typed + (typed == 9))), typed + (typed == 9));
    EXPECT_EQ(shownPosition("a_bc d", 6), 5);
}

TEST(Markup, IsWrittenInOneForm)
{
    // Each pair holds free markup and the body it is stored as. Unclosed tags are closed, old font
    // sizes become points, and neighbouring lists are joined with their numbering restarted. The
    // words inside a live item are dropped, since its value comes from the object. Left alignment
    // is kept just for right-to-left text, where it is not the default.
    const std::pair<const char*, const char*> cases[] = {
        {"ab", "\n<p>ab</p>"},
        {"  a \n b", "\n<p>a b</p>"},
        {"1 &lt; 2 &amp; \"3\" 'x' &euro;&#x1F600; &copy=", "\n<p>1 &lt; 2 &amp; &quot;3&quot; 'x' €😀 &amp;copy=</p>"},
        {"a<br>b", "\n<p>a<br/>b</p>"},
        {"<b>a<i>b</i></b>", "\n<p><span style=\"font-weight:600\">a</span>"
                             "<span style=\"font-style:italic;font-weight:600\">b</span></p>"},
        {"<font face=Courier size=6 color=#FF0000><u><s><sup>a",
         "\n<p><span style=\"font-family:Courier;font-size:24pt;text-decoration:underline line-through;"
         "vertical-align:super;color:#ff0000\">a</span></p>"},
        {"<a href='http://a.b/?c=\"1\"&copy=2'><b>a</b></a>",
         "\n<p><a href=\"http://a.b/?c=&quot;1&quot;&amp;copy=2\"><span style=\"font-weight:600\">a</span></a></p>"},
        {"<p align=center dir=rtl style='margin-left:30px'>a<p align=justify>b",
         "\n<p align=\"center\" style=\"margin-left:30px\" dir=\"rtl\">a</p>\n<p align=\"justify\">b</p>"},
        {"<ol><li value=3>a<ul><li>b</ul></ol>c",
         "\n<ol><li listvalue=\"3\">a</li>\n<ul type=\"disc\"><li>b</li></ul></ol>\n<p>c</p>"},
        {"<ul><li>a</ul><ol><li>b<li>c</ol><ol><li>d</ol>",
         "\n<ul type=\"disc\"><li>a</li>\n<li type=\"1\" listvalue=\"1\">b</li>\n<li type=\"1\">c</li>\n"
         "<li type=\"1\" listvalue=\"1\">d</li></ul>"},
        {"<a href=u><font color=black>a</font></a> <a href=u>b</a>",
         "\n<p><a href=\"u\"><span style=\"color:#000000\">a</span></a> <a href=\"u\">b</a></p>"},
        {"<p align=left>a<p align=left>שלום<p>שלום", "\n<p>a</p>\n<p align=\"left\">שלום</p>\n<p>שלום</p>"},
        {"a<zvsl/>b <zvobject precision=2 index=0 facet=x>1.5</zvobject><zvsl/>",
         "\n<p>a<zvsl/>b <zvobject facet=x index=0 precision=2></zvobject><zvsl/></p>"},
        {"<img width=32 src=cube_tool_bitmap>a<zvobject link='a b' edit='' index=3>",
         "\n<p><img src=\"cube_tool_bitmap\">a<zvobject index=3 link=\"a b\"></zvobject></p>"},
        {"a<zvobject index=0 facet=x approx='1></zvobject><b>c</b>",
         "\n<p>a<zvobject facet=x index=0></zvobject></p>"}};
    for (const auto& [markup, body] : cases) {
        const std::string stored = head + body + "</body>";
        EXPECT_EQ(rewritten(markup), stored);
        // If the stored form changed when read again, a text would alter with each saving.
        EXPECT_EQ(rewritten(stored), stored);
    }
    // A text without visible content is stored as nothing at all, not as a head with an empty
    // body.
    for (const char* empty : {"", "  ", "<p> </p>", "<b></b>"}) EXPECT_EQ(rewritten(empty), "");
}

TEST(Markup, WhatWasTypedReadsBackWithItsLines)
{
    // These are pieces that writing or line breaking can easily spoil: runs of blanks, text that
    // looks like an entity, a line separator, a ligature, a surrogate pair.
    const QStringList pieces{"a", "word", " ", "  ", "<", "&amp;", "\u2028", "fi", "😀", "é", "\u00a0", "-"};
    // A fixed seed makes a failing round come back.
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        TextDocument edited(nullptr), stored(nullptr);
        edited.setWidth(40 + round);
        edited.beginEditing();
        edited.cursor.insertText("x");
        for (int count = 0; count < 30; ++count) {
            QTextCharFormat format;
            format.setFontItalic(random() % 3 == 0);
            edited.cursor.insertText(pieces[random() % pieces.size()], format);
        }
        const QString markup = edited.text();
        SCOPED_TRACE(markup.toStdString());
        stored.setText(markup);
        // The edited text was broken at 40 to 239 pixels. At 1000 the stored one can have the same
        // lines only if the breaks are in its markup.
        stored.setWidth(1000);
        ASSERT_EQ(stored.arranged().toPlainText().toStdString(), edited.arranged().toPlainText().toStdString());
        ASSERT_EQ(stored.size().height(), edited.size().height());
        ASSERT_EQ(stored.text().toStdString(), markup.toStdString());
    }
}

} // namespace
