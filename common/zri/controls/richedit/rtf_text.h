#pragma once
// Text routines of the rich edit: they put plain text into an RTF template and correct RTF for the screen's scale.

#include <optional>
#include <string>
#include <string_view>

namespace ZRILibrary {

// True when the text begins with "{\rtf" or "{\urtf", in this letter case.
bool is_rtf(std::wstring_view text);

// Escapes the backslash, the braces and the minus sign.
void rtf_escape(std::wstring& text);

// Turns CR, LF and CR LF into paragraph marks. The first LF after a CR counts as its second half, whatever lies
// between.
std::wstring text_to_rtf_lines(std::wstring_view text);

// Escapes the plain text and puts it in place of the template's "%s"; "%%" stands for a percent sign. Returns nothing
// unless the template has exactly one "%s" and no other conversion.
std::optional<std::wstring> fill_rtf_template(std::wstring_view rtfTemplate, std::wstring text);

// Returns size * 100 / percent. A percent below 1 counts as 100.
int64_t unscale_size(int32_t size, int percent);

// Applies unscale_size to font sizes, line and paragraph spacing, and indents.
std::wstring scale_rtf_sizes(int percent, std::wstring_view rtf);

} // namespace ZRILibrary
