// The text form of a list of numbers.

#include "zyvde-vectors.h"

#include "zyvde-kernel.h"

namespace de {

std::wstring vectorText(std::span<const double> numbers)
{
    std::wstring text;
    const Real real;
    for (double number : numbers) {
        mk().MKSetRealDoubleValue(number, real);
        text += (text.empty() ? L"(" : L",") + real.text();
    }
    return text + L')';
}

bool readVector(const wchar_t* text, std::span<double> numbers)
{
    if (!text) return false;
    std::vector<double> found(numbers.size());
    const Real real;
    for (size_t i = 0; i < found.size(); i++) {
        if (*text != (i ? L',' : L'(') || mk().MKParseReal(real, text + 1, &text) < 0) return false;
        mk().MKGetRealDoubleValue(real, &found[i]);
    }
    if (*text != L')') return false;
    std::ranges::copy(found, numbers.begin());
    return true;
}

} // namespace de
