#include "platform/text.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>

namespace {

// The C library's Unicode tables, whatever the user's locale is. Falls back to ASCII where they are not installed.
locale_t UnicodeLocale()
{
    static const locale_t locale = [] {
        const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return unicode ? unicode : newlocale(LC_CTYPE_MASK, "C", nullptr);
    }();
    return locale;
}

using CaseMapping = wint_t (*)(wint_t, locale_t);

// Maps only letters that map back, so that folding to either case gives the same notion of "equal".
wchar_t MapCase(wchar_t character, CaseMapping there, CaseMapping back)
{
    const wint_t mapped = there(character, UnicodeLocale());
    return back(mapped, UnicodeLocale()) == wint_t(character) ? wchar_t(mapped) : character;
}

} // namespace

wchar_t LowerInvariant(wchar_t character)
{
    if (character < 0x80)
        return character >= L'A' && character <= L'Z' ? character + 32 : character;
    return MapCase(character, towlower_l, towupper_l);
}

wchar_t UpperInvariant(wchar_t character)
{
    if (character < 0x80)
        return character >= L'a' && character <= L'z' ? character - 32 : character;
    return MapCase(character, towupper_l, towlower_l);
}

int CompareNoCase(std::wstring_view left, std::wstring_view right)
{
    const size_t common = std::min(left.size(), right.size());
    for (size_t i = 0; i < common; ++i) {
        if (left[i] == right[i])
            continue;
        const wchar_t first = LowerInvariant(left[i]);
        const wchar_t second = LowerInvariant(right[i]);
        if (first != second)
            return first < second ? -1 : 1;
    }
    return left.size() == right.size() ? 0 : left.size() < right.size() ? -1 : 1;
}

bool EqualNoCase(std::wstring_view left, std::wstring_view right)
{
    return left.size() == right.size() && CompareNoCase(left, right) == 0;
}
