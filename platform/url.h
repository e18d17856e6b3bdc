#pragma once
// URL escaping.

#include <string>
#include <string_view>

// Keeps URL delimiters and existing escapes, encodes blanks, control characters and everything beyond ASCII (UTF-8).
std::wstring EscapeUrlText(std::wstring_view url);
std::wstring UnescapeUrlText(std::wstring_view url);
