#pragma once
// Checks a file name that comes from the network. A plain name cannot lead out of the folder that it is appended to,
// nor name one of the hidden files that configure programs, such as ".bashrc".

#include <string_view>

inline bool IsPlainFileName(std::wstring_view name)
{
    constexpr std::wstring_view Forbidden = L"\\/:*?\"<>|";
    if (name.empty() || name.front() == L'.')
        return false;
    for (const wchar_t character : name)
        if (character < L' ' || character == 0x7F || Forbidden.find(character) != Forbidden.npos)
            return false;
    return true;
}
