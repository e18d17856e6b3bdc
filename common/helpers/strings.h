#pragma once
// Small operations on wide text that the standard library lacks. Formatting is FormatText (platform/text.h).

#include "platform/modules.h"

#include <string>
#include <string_view>
#include <vector>

enum TextEnds : unsigned { TextStart = 1, TextEnd = 2, BothTextEnds = TextStart | TextEnd };

constexpr std::wstring_view WhiteSpace = L" \r\n\t";

void TrimChar(std::wstring& text, wchar_t character, unsigned ends = BothTextEnds);
void TrimSpaces(std::wstring& text, unsigned ends = BothTextEnds); // spaces only
void TrimInPlace(std::wstring& text, std::wstring_view characters = WhiteSpace);
std::wstring Trim(std::wstring_view text, std::wstring_view characters = WhiteSpace);

enum SplitFlags : unsigned { SplitKeepEmpty = 0, SplitSkipEmpty = 1 };

// Cuts at every character of `delimiters`. With SplitKeepEmpty n delimiters always give n + 1 parts.
std::vector<std::wstring> SplitString(std::wstring_view text, std::wstring_view delimiters,
                                      unsigned flags = SplitKeepEmpty);

// Replaces from left to right without rescanning inserted text. Returns the number of replacements; 0 for an empty
// search text.
size_t ReplaceAll(std::wstring& text, std::wstring_view find, std::wstring_view replacement);

std::wstring StringLeft(std::wstring_view text, size_t count);
std::wstring StringRight(std::wstring_view text, size_t count); // throws E_INVALIDARG when the text is shorter

std::wstring to_lower_invariant(std::wstring_view text);

// Returns true and stores the value if the whole text is a signed 32-bit number: decimal, 0x... or octal with a leading
// 0.
bool TryParseLong(std::wstring_view text, LONG* value = nullptr);

// Returns a string from the module's string table (null: the program); empty if the id is missing.
std::wstring LoadStringResource(UINT id, HMODULE module = nullptr);
