#pragma once
// Reads the number that a control is given as a text.

#include <cstdint>
#include <cwchar>
#include <optional>
#include <string>

namespace ZRILibrary {

// The whole text must be a decimal number; white space and a sign may precede it. An empty text is 0, and a number
// beyond 64 bits is the nearest limit. Returns nothing when any character is left over.
inline std::optional<int64_t> parse_decimal(const std::wstring& text)
{
    constexpr int base = 10;
    wchar_t* end = nullptr;
    const int64_t number = std::wcstoll(text.c_str(), &end, base);
    return end == text.c_str() + text.size() ? std::optional(number) : std::nullopt;
}

} // namespace ZRILibrary
