#include "common/helpers/strings.h"

#include "common/errorhandling/results.h"
#include "platform/text.h"

#include <algorithm>

namespace {

std::wstring_view TrimmedView(std::wstring_view text, std::wstring_view characters, unsigned ends)
{
    if (ends & TextStart)
        text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
    if (ends & TextEnd)
        text = text.substr(0, text.find_last_not_of(characters) + 1);
    return text;
}

void TrimEnds(std::wstring& text, std::wstring_view characters, unsigned ends)
{
    const std::wstring_view trimmed = TrimmedView(text, characters, ends);
    if (trimmed.size() != text.size())
        text = std::wstring(trimmed);
}

} // namespace

void TrimChar(std::wstring& text, wchar_t character, unsigned ends)
{
    TrimEnds(text, std::wstring_view(&character, 1), ends);
}

void TrimSpaces(std::wstring& text, unsigned ends)
{
    TrimChar(text, L' ', ends);
}

void TrimInPlace(std::wstring& text, std::wstring_view characters)
{
    TrimEnds(text, characters, BothTextEnds);
}

std::wstring Trim(std::wstring_view text, std::wstring_view characters)
{
    return std::wstring(TrimmedView(text, characters, BothTextEnds));
}

std::vector<std::wstring> SplitString(std::wstring_view text, std::wstring_view delimiters, unsigned flags)
{
    std::vector<std::wstring> pieces;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(delimiters, start), text.size());
        if (end != start || !(flags & SplitSkipEmpty))
            pieces.emplace_back(text.substr(start, end - start));
        start = end + 1;
    }
    return pieces;
}

size_t ReplaceAll(std::wstring& text, std::wstring_view find, std::wstring_view replacement)
{
    if (find.empty())
        return 0;
    size_t count = 0;
    std::wstring result;
    size_t start = 0;
    for (size_t found; (found = text.find(find, start)) != text.npos; start = found + find.size(), ++count)
        result.append(text, start, found - start).append(replacement);
    if (count != 0)
        text = result.append(text, start);
    return count;
}

std::wstring StringLeft(std::wstring_view text, size_t count)
{
    return std::wstring(text.substr(0, count));
}

std::wstring StringRight(std::wstring_view text, size_t count)
{
    if (count > text.size())
        ThrowHR(E_INVALIDARG);
    return std::wstring(text.substr(text.size() - count));
}

std::wstring to_lower_invariant(std::wstring_view text)
{
    std::wstring lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), LowerInvariant);
    return lower;
}

bool TryParseLong(std::wstring_view text, LONG* value)
{
    TextNumberEnd end;
    const LONG number = TextToInt32(text, 0, &end);
    if (end.length == 0 || end.length != text.size() || end.overflow)
        return false;
    if (value)
        *value = number;
    return true;
}

std::wstring LoadStringResource(UINT id, HMODULE module)
{
    return LoadStringW(module, id);
}
