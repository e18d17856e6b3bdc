#pragma once
// Names that come from the network become names of files. A plain one cannot leave the folder it is joined to.

#include <string_view>

inline bool IsPlainFileName(std::wstring_view name)
{
    constexpr std::wstring_view Forbidden = L"\\/:*?\"<>|";
    if (name.empty() || name == L"." || name == L"..")
        return false;
    for (const wchar_t character : name)
        if (character < L' ' || character == 0x7F || Forbidden.find(character) != Forbidden.npos)
            return false;
    return true;
}
