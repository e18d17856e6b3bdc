#include "platform/text.h"

#include <cerrno>
#include <cstdlib>
#include <limits>
#include <locale.h>

namespace {

bool IsBlank(wchar_t character)
{
    return character == L' ' || (character >= L'\t' && character <= L'\r');
}

// Returns the value of a digit; for any other character, a number that is invalid in every base.
int DigitValue(wchar_t character)
{
    if (character >= L'0' && character <= L'9')
        return int(character - L'0');
    const wchar_t letter = LowerInvariant(character);
    return letter >= L'a' && letter <= L'z' ? int(letter - L'a') + 10 : 99;
}

struct Magnitude {
    uint64_t value = 0;
    bool negative = false;
    bool overflow = false; // beyond 64 bits
    size_t length = 0;
};

Magnitude ReadMagnitude(std::wstring_view text, int base)
{
    Magnitude number;
    size_t position = 0;
    const auto at = [text](size_t index) { return index < text.size() ? text[index] : L'\0'; };
    while (IsBlank(at(position)))
        ++position;
    if (at(position) == L'-' || at(position) == L'+')
        number.negative = at(position++) == L'-';
    const bool hexPrefix = at(position) == L'0' && (at(position + 1) == L'x' || at(position + 1) == L'X') &&
                           DigitValue(at(position + 2)) < 16;
    if ((base == 0 || base == 16) && hexPrefix) {
        base = 16;
        position += 2;
    } else if (base == 0) {
        base = at(position) == L'0' ? 8 : 10;
    }
    for (; DigitValue(at(position)) < base; ++position) {
        uint64_t next = 0;
        if (__builtin_mul_overflow(number.value, uint64_t(base), &next) ||
            __builtin_add_overflow(next, uint64_t(DigitValue(at(position))), &next))
            number.overflow = true;
        number.value = next;
        number.length = position + 1;
    }
    return number;
}

template <typename Integer>
Integer ReadInteger(std::wstring_view text, int base, TextNumberEnd* end)
{
    using Limits = std::numeric_limits<Integer>;
    const Magnitude number = ReadMagnitude(text, base);
    const bool below = Limits::is_signed && number.negative;
    const uint64_t largest = uint64_t(Limits::max()) + (below ? 1 : 0);
    const bool overflow = number.overflow || number.value > largest;
    if (end != nullptr)
        *end = {number.length, overflow};
    if (overflow)
        return below ? Limits::min() : Limits::max();
    return Integer(number.negative ? 0 - number.value : number.value);
}

} // namespace

int32_t TextToInt32(std::wstring_view text, int base, TextNumberEnd* end)
{
    return ReadInteger<int32_t>(text, base, end);
}

uint32_t TextToUInt32(std::wstring_view text, int base, TextNumberEnd* end)
{
    return ReadInteger<uint32_t>(text, base, end);
}

int64_t TextToInt64(std::wstring_view text, int base, TextNumberEnd* end)
{
    return ReadInteger<int64_t>(text, base, end);
}

uint64_t TextToUInt64(std::wstring_view text, int base, TextNumberEnd* end)
{
    return ReadInteger<uint64_t>(text, base, end);
}

double TextToDouble(std::wstring_view text, TextNumberEnd* end)
{
    size_t start = 0;
    while (start < text.size() && IsBlank(text[start]))
        ++start;
    // Collect the characters that can be part of a number, "inf" or "nan".
    std::string narrow;
    for (const wchar_t character : text.substr(start)) {
        if (DigitValue(character) == 99 && character != L'.' && character != L'+' && character != L'-')
            break;
        narrow += char(character);
    }
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    char* stop = nullptr;
    errno = 0;
    const double value = strtod_l(narrow.c_str(), &stop, plain);
    const size_t length = size_t(stop - narrow.c_str());
    if (end != nullptr)
        *end = {length == 0 ? 0 : start + length, errno == ERANGE};
    return value;
}
