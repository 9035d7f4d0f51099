/*
 * Checks how the engine reads and writes small pieces of text: numbers, words, lists of names, ids
 * and base64. One helper runs a reader, checks its result and returns the text left over, so that
 * cases can state result, value and remainder side by side. A reader that succeeds stops at the
 * first character it can't use; one that fails leaves the whole text, leading spaces included. The
 * writers append to a string through a stream, and ids and bytes are read back from it.
 */
#include "engine_fixture.h"

#include <climits>
#include <clocale>
#include <cmath>

namespace {

struct TextTest : EngineTest {
    // What a reader left of the text.
    template <class Read> std::wstring rest(const wchar_t* text, int expected, Read read)
    {
        // The reader has to set end even when it fails, since a null pointer can't become a
        // string.
        const wchar_t* end = nullptr;
        EXPECT_EQ(read(text, &end), expected) << "reading " << std::string(text, text + std::wcslen(text));
        return end;
    }
};

TEST_F(TextTest, IntegersAreExactUpToTheLimitsAndStopThere)
{
    // Numbers beyond the range of int are held at its limits, with all their digits consumed.
    // Without their last digit, 2147483639 and 2147483640 are 214748363 and 214748364; the second
    // equals INT_MAX / 10, where a reader that goes digit by digit has to start looking for
    // overflow.
    const struct {
        const wchar_t* text;
        int result;
        int value;
        const wchar_t* rest;
    } cases[] = {
        {L"  -42abc", 1, -42, L"abc"},
        {L"+7", 1, 7, L""},
        {L"2147483639", 1, 2147483639, L""},
        {L"2147483640", 1, 2147483640, L""},
        {L"2147483646", 1, 2147483646, L""},
        {L"2147483648", 1, INT_MAX, L""},
        {L"99999999999999999999999 1", 1, INT_MAX, L" 1"},
        {L"-2147483647", 1, -2147483647, L""},
        {L"-2147483648", 1, INT_MIN, L""},
        {L"-99999999999999999999999", 1, INT_MIN, L""},
        {L"+ 5", 0, 0, L"+ 5"},
        {L" -", 0, 0, L" -"},
        {L"", 0, 0, L""},
    };
    for (const auto& c : cases) {
        // Starts at 1, so that a failed read, which has to store 0, differs from one that stores
        // nothing.
        int value = 1;
        EXPECT_EQ(rest(c.text, c.result, [&](auto text, auto end) { return DEParseInt(text, end, &value); }), c.rest);
        EXPECT_EQ(value, c.value);
    }
}

TEST_F(TextTest, RealsReadTheSameInEveryLocale)
{
    // 0.3 is expected as 3 * 0.1, which differs from the literal 0.3 in the last bit, and the
    // comparison is exact. A zero stays 0 with a huge exponent, and an exponent without digits
    // makes the whole number fail.
    const struct {
        const wchar_t* text;
        int result;
        double value;
        const wchar_t* rest;
    } cases[] = {
        {L".5", 1, 0.5, L""},           {L"5.", 1, 5, L""},
        {L" -1.25E+2;", 1, -125, L";"}, {L"0.3", 1, 3 * std::pow(10.0, -1), L""},
        {L"1,5", 1, 1, L",5"},          {L"1e", 0, 0, L"1e"},
        {L"1e+", 0, 0, L"1e+"},         {L".", 0, 0, L"."},
        {L"-e5", 0, 0, L"-e5"},         {L"0e99999999999", 1, 0, L""},
        {L"1e-99999999999", 1, 0, L""}, {L"1e99999999999", 1, HUGE_VAL, L""},
    };
    // In this locale, where it is installed, the decimal point is a comma. The setting belongs to
    // the whole process, so it is put back below.
    std::setlocale(LC_ALL, "de_DE.UTF-8");
    for (const auto& c : cases) {
        double value = 1;
        EXPECT_EQ(rest(c.text, c.result, [&](auto t, auto end) { return DEParseDouble(t, end, &value); }), c.rest);
        EXPECT_EQ(value, c.value);
    }
    std::setlocale(LC_ALL, "C");

    // More digits than a double can hold are no reason to lose the number.
    double value = 0;
    const std::wstring zeros(400, L'0');
    // 1 with 400 zeros is far beyond the range of double, but e-400 brings the number back to 1.
    DEParseDouble((L"1" + zeros + L"e-400").c_str(), nullptr, &value);
    EXPECT_NEAR(value, 1, 1e-12);
    DEParseDouble((L"2." + zeros).c_str(), nullptr, &value);
    EXPECT_NEAR(value, 2, 1e-12);
}

TEST_F(TextTest, WordsBooleansAndIdentifiers)
{
    const auto word = [](auto text, auto end) { return DEParseWord(text, end, L"true"); };
    EXPECT_EQ(rest(L" TRUEish", 1, word), L"ish");
    EXPECT_EQ(rest(L" tru", 0, word), L" tru");
    EXPECT_EQ(DEParseWord(L"a", nullptr, L""), 0);

    int value = 1;
    const auto boolean = [&](auto text, auto end) { return DEParseBool(text, end, &value); };
    EXPECT_EQ(rest(L"  False.", 1, boolean), L".");
    EXPECT_EQ(value, 0);
    EXPECT_EQ(rest(L"yes", 0, boolean), L"yes");

    EXPECT_EQ(rest(L"_a-1.b", 1, DEParseIdentifier), L".b");
    EXPECT_EQ(rest(L"1a", 0, DEParseIdentifier), L"1a");
    EXPECT_EQ(rest(L" a", 0, DEParseIdentifier), L" a");
    EXPECT_EQ(rest(L"médiane b", 1, DEParseIdentifier), L" b");
    EXPECT_EQ(rest(L" \t\n x", 1, DESkipSpaces), L"x");
    EXPECT_EQ(DEParseInt(nullptr, nullptr, &value), -1);
}

TEST_F(TextTest, BitsetsAreListsOfNames)
{
    // Bit i stands for names[i], and a null name leaves its bit without text. lock and LOCKED give
    // 8 + 1 = 9. Names match as whole words, so lockedx ends the list.
    const wchar_t* const names[] = {L"locked", nullptr, L"no-display", L"lock"};
    unsigned mask = 0;
    const auto read = [&](auto text, auto end) { return DEParseBitset(text, end, 4, names, &mask); };
    EXPECT_EQ(rest(L" lock  LOCKED ", 1, read), L"");
    EXPECT_EQ(mask, 9u);
    EXPECT_EQ(rest(L"no-display lockedx", 1, read), L"lockedx");
    EXPECT_EQ(mask, 4u);
    EXPECT_EQ(rest(L"", 0, read), L"");
    EXPECT_EQ(rest(L" other locked", 0, read), L" other locked");

    std::wstring text;
    DEOutStreamToString stream(text);
    EXPECT_EQ(DESerializeBitset(0b111, 4, names, stream), 1);
    EXPECT_EQ(text, L"locked no-display");
    EXPECT_EQ(DESerializeBitset(0, 4, names, stream), 1);
    EXPECT_EQ(text, L"locked no-display");
}

TEST_F(TextTest, IdsSurviveTheirTextForm)
{
    const int named = DEGetStringIndex(L"höhe_1", 1);
    // INT_MIN + 1 is the lowest number whose negation still fits an int.
    for (const int id : {0, -12, INT_MIN + 1, static_cast<int>(names::object), named}) {
        std::wstring text;
        DEOutStreamToString stream(text);
        EXPECT_EQ(DESerializeID(id, stream), 1);
        int read = 1;
        EXPECT_EQ(DEParseID(text.c_str(), &read), 1);
        EXPECT_EQ(read, id);
    }
    int id = 1;
    EXPECT_EQ(DEParseID(L"%0", &id), 0);
    EXPECT_EQ(DEParseID(L"%-3", &id), 0);
    EXPECT_EQ(id, 0);
    EXPECT_EQ(DEParseID(L"  ", &id), 0);
    EXPECT_EQ(DEParseID(L"never_seen", &id), 1);
    EXPECT_STREQ(DEGetString(id), L"never_seen");
}

TEST_F(TextTest, BytesSurviveBase64)
{
    std::string bytes;
    for (int size = 1; size < 300; ++size) {
        // 37 is odd, so the bytes take all 256 values before they repeat.
        bytes += static_cast<char>(size * 37);
        std::wstring text;
        DEOutStreamToString stream(text);
        DEWriteBase64Data(size, bytes.data(), stream);
        ASSERT_EQ(text.size(), (size + 2u) / 3 * 4);
        // Breaks go in at the front and after every 61 characters. That is no multiple of 4, so
        // they also split groups that belong together.
        for (size_t at = 0; at < text.size(); at += 61) text.insert(at, L"\n ");
        ASSERT_EQ(DECheckBase64Data(text.c_str()), size);
        std::string read(size, 0);
        ASSERT_EQ(DEReadBase64Data(text.c_str(), size, read.data(), nullptr), size);
        ASSERT_EQ(read, bytes);
    }
    for (const wchar_t* bad : {L"", L"abc", L"ab=c", L"a===", L"ab==cdef"}) EXPECT_EQ(DECheckBase64Data(bad), -1);

    // One byte and its padding: zeros for whoever asks for more than there is.
    unsigned char three[4] = {9, 9, 9, 9};
    EXPECT_EQ(DEReadBase64Data(L"/w==", 3, three, nullptr), 3);
    EXPECT_EQ(three[0] << 16 | three[1] << 8 | three[2], 0xFF0000);
    EXPECT_EQ(three[3], 9);
}

} // namespace
