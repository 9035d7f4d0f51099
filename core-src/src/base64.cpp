// Bytes as text, in the standard alphabet of RFC 4648. Readers skip whatever is neither a symbol nor padding, so that a
// text may be broken into lines.
#include "text.h"

#include <algorithm>
#include <array>
#include <climits>

namespace {

constexpr wchar_t kAlphabet[] = L"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// The inverse of the alphabet, built at compile time: 'A' gives 0, '/' gives 63, and -1 marks
// everything else, '=' included.
constexpr auto kSymbols = [] {
    std::array<signed char, 128> values{};
    values.fill(-1);
    for (int i = 0; i < 64; ++i) values[kAlphabet[i]] = static_cast<signed char>(i);
    return values;
}();

int symbolValue(wchar_t c)
{
    // wchar_t may be signed, so both ends of the range are tested before it serves as an index.
    return c >= 0 && c < 128 ? kSymbols[c] : -1;
}

} // namespace

namespace de {

// Returns the number of bytes that the text encodes, or -1. For "TWE=" there are 3 symbols and 1
// padding sign, so 4 / 4 * 3 - 1 = 2 bytes. Text without any data also gives -1.
int checkBase64Data(const wchar_t* text)
{
    if (!text) return -1;
    long long symbols = 0;
    int padding = 0;
    for (; *text; ++text) {
        if (*text == L'=') {
            if (++padding > 2) return -1;
        } else if (symbolValue(*text) >= 0) {
            // Padding may only end the text, so a symbol behind it is an error.
            if (padding) return -1;
            ++symbols;
        }
    }
    const long long count = symbols + padding;
    const long long bytes = count / 4 * 3 - padding;
    return count % 4 == 0 && bytes > 0 && bytes <= INT_MAX ? static_cast<int>(bytes) : -1;
}

int readBase64Data(const wchar_t* text, int count, unsigned char* buffer, const wchar_t** end)
{
    if (!text || !buffer) return -1;
    int written = 0;
    unsigned group = 0;
    int symbols = 0;
    for (; written < count && *text; ++text) {
        // Padding counts as six zero bits and so completes the last group. `count` has to cut off
        // the bytes it stands for: "TWE=" with a count of 2 writes 77 and 97 and stops before the
        // zero.
        const int value = *text == L'=' ? 0 : symbolValue(*text);
        if (value < 0) continue;
        group = group << 6 | static_cast<unsigned>(value);
        // Bytes are written only for full groups of four, so an incomplete group at the end yields
        // nothing.
        if (++symbols % 4) continue;
        for (int shift = 16; shift >= 0 && written < count; shift -= 8)
            buffer[written++] = static_cast<unsigned char>(group >> shift);
    }
    // Points behind the last character consumed, where a caller can go on reading.
    if (end) *end = text;
    return written;
}

void writeBase64Data(int count, const unsigned char* bytes, sDEOutStream& stream)
{
    for (; count > 0; count -= 3, bytes += 3) {
        const int size = std::min(count, 3);
        // Missing bytes count as zero and are not read. A single byte 77 gives the symbols 19 and
        // 16, written as "TQ==".
        const unsigned group = bytes[0] << 16 | (size > 1 ? bytes[1] << 8 : 0) | (size > 2 ? bytes[2] : 0);
        const wchar_t symbols[4] = {kAlphabet[group >> 18], kAlphabet[group >> 12 & 63],
                                    size > 1 ? kAlphabet[group >> 6 & 63] : L'=',
                                    size > 2 ? kAlphabet[group & 63] : L'='};
        stream.putString(stream.context, symbols, 4);
    }
}

} // namespace de

int DECheckBase64Data(const wchar_t* text)
{
    return de::checkBase64Data(text);
}

int DEReadBase64Data(const wchar_t* text, int count, void* buffer, const wchar_t** end)
{
    return de::readBase64Data(text, count, static_cast<unsigned char*>(buffer), end);
}

void DEWriteBase64Data(int count, const void* bytes, sDEOutStream* stream)
{
    de::writeBase64Data(count, static_cast<const unsigned char*>(bytes), *stream);
}
