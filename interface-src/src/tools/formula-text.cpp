#include "formula-text.h"

#include <algorithm>
#include <cwchar>
#include <cwctype>

namespace de {

namespace {

bool isLetter(wchar_t c)
{
    return std::iswalpha(c);
}
bool isDigit(wchar_t c)
{
    return c >= L'0' && c <= L'9';
}
bool isLetterOrDigit(wchar_t c)
{
    return isLetter(c) || isDigit(c);
}

bool endsOperand(wchar_t c)
{
    return c && !std::wcschr(L"+-*/^(\u221a", c);
}

// 0 outside the text, also for the place before it.
wchar_t at(std::wstring_view text, size_t place)
{
    return place < text.size() ? text[place] : 0;
}

// The text with every "$k" of an input replaced by `write(text, k, hasField)`, which also stands for a field's point.
template <class Write> std::wstring replaceReferences(std::wstring_view kernel, int inputs, Write write)
{
    std::wstring text;
    for (size_t i = 0; i < kernel.size();) {
        size_t end = i + 1;
        int number = 0;
        if (kernel[i] == L'$')
            for (; isDigit(at(kernel, end)); ++end) number = std::min(10 * number + (kernel[end] - L'0'), inputs);
        if (end == i + 1 || number == inputs) {
            text += kernel[i++];
            continue;
        }
        const bool hasField = at(kernel, end) == L'.';
        write(text, number, hasField);
        i = end + hasField;
    }
    return text;
}

} // namespace

std::wstring kernelText(std::wstring_view user, std::wstring_view letters)
{
    std::wstring text;
    for (size_t i = 0; i < user.size(); ++i) {
        const wchar_t c = user[i], before = at(user, i - 1), after = at(user, i + 1);
        const bool isExponent = c == L'e' && isDigit(before);
        if (letters.find(c) == letters.npos || isLetter(before) || isLetterOrDigit(after) || isExponent) {
            text += c;
            continue;
        }
        text += L'$' + std::to_wstring(input_letters.find(c));
        if (after == L'_' && isLetter(at(user, i + 2))) {
            i += 2;
            text += {L'.', user[i]};
        }
    }
    return text;
}

std::wstring userText(std::wstring_view kernel)
{
    return replaceReferences(kernel, most_formula_inputs, [](std::wstring& text, int input, bool hasField) {
        // Behind a digit an e would be read as an exponent.
        if (input_letters[input] == L'e' && isDigit(at(text, text.size() - 1))) text += L'*';
        text += input_letters[input];
        if (hasField) text += L'_';
    });
}

std::vector<int> compactInputs(std::wstring& kernel, int inputs)
{
    std::set<int> used;
    replaceReferences(kernel, inputs, [&](std::wstring&, int input, bool) { used.insert(input); });
    std::vector<int> numbers(inputs);
    for (int next = 0; const int input : used) numbers[input] = next++;
    kernel = renumberInputs(kernel, numbers);
    return {used.begin(), used.end()};
}

std::wstring renumberInputs(std::wstring_view kernel, std::span<const int> numbers)
{
    const auto write = [&](std::wstring& text, int input, bool hasField) {
        text += L'$' + std::to_wstring(numbers[input]) + (hasField ? L"." : L"");
    };
    return replaceReferences(kernel, static_cast<int>(numbers.size()), write);
}

int insertInput(std::wstring& user, int cursor, int input, std::wstring_view field)
{
    const size_t place = std::min(static_cast<size_t>(cursor), user.size());
    const size_t before = place ? user.find_last_not_of(L' ', place - 1) : user.npos;
    const size_t after = user.find_first_not_of(L' ', place);
    std::wstring piece = endsOperand(at(user, before)) ? L"*" : L"";
    piece += input_letters[input];
    if (!field.empty()) (piece += L'_') += field;
    const size_t behind = place + piece.size();
    if (isLetterOrDigit(at(user, after)) || at(user, after) == L'(') piece += L'*';
    user.insert(place, piece);
    return static_cast<int>(behind);
}

} // namespace de
