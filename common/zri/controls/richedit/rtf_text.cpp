#include "common/zri/controls/richedit/rtf_text.h"

#include "common/helpers/strings.h"

#include <algorithm>
#include <utility>

namespace ZRILibrary {

namespace {

constexpr std::wstring_view size_words[] = {L"fs", L"sl", L"sa", L"fi", L"li"};

// Removes the leading characters that belong to the set from the text, and returns them.
std::wstring_view take_run(std::wstring_view& text, std::wstring_view characters)
{
    const std::wstring_view run = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(run.size());
    return run;
}

int32_t parse_size_number(std::wstring_view number)
{
    return int32_t(std::clamp<int64_t>(std::wcstoll(std::wstring(number).c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

// Moves what follows a backslash from `rest` to `scaled`.
void scale_control_word(int percent, std::wstring_view& rest, std::wstring& scaled)
{
    if (rest.starts_with(L'\\')) { // an escaped backslash: the letters after it are plain text
        scaled += L'\\';
        rest.remove_prefix(1);
        return;
    }
    const std::wstring_view word = take_run(rest, L"abcdefghijklmnopqrstuvwxyz");
    const std::wstring_view number = take_run(rest, L"+-0123456789");
    scaled += word;
    if (!number.empty() && std::ranges::count(size_words, word) != 0)
        scaled += std::to_wstring(unscale_size(parse_size_number(number), percent));
    else
        scaled += number;
}

} // namespace

bool is_rtf(std::wstring_view text)
{
    return text.starts_with(L"{\\rtf") || text.starts_with(L"{\\urtf");
}

void rtf_escape(std::wstring& text)
{
    ReplaceAll(text, L"\\", L"\\\\");
    ReplaceAll(text, L"{", L"\\{");
    ReplaceAll(text, L"}", L"\\}");
    ReplaceAll(text, L"-", L"\\'2d");
}

std::wstring text_to_rtf_lines(std::wstring_view text)
{
    std::wstring rtf;
    bool skipNextLineFeed = false;
    for (const wchar_t character : text) {
        if (character == L'\r') {
            rtf += L"\\par ";
            skipNextLineFeed = true;
        } else if (character != L'\n') {
            rtf += character;
        } else if (!std::exchange(skipNextLineFeed, false)) {
            rtf += L"\\par ";
        }
    }
    return rtf;
}

// The template comes from a layout, so it is never handed to a formatter.
std::optional<std::wstring> fill_rtf_template(std::wstring_view rtfTemplate, std::wstring text)
{
    rtf_escape(text);
    std::wstring rtf;
    bool filled = false;
    for (size_t percent = 0; (percent = rtfTemplate.find(L'%')) != std::wstring_view::npos;) {
        rtf += rtfTemplate.substr(0, percent);
        const std::wstring_view conversion = rtfTemplate.substr(percent, 2);
        if (conversion == L"%%")
            rtf += L'%';
        else if (conversion == L"%s" && !std::exchange(filled, true))
            rtf += text_to_rtf_lines(text);
        else
            return std::nullopt;
        rtfTemplate.remove_prefix(percent + conversion.size());
    }
    rtf += rtfTemplate;
    return filled ? std::optional(std::move(rtf)) : std::nullopt;
}

int64_t unscale_size(int32_t size, int percent)
{
    return percent > 0 ? int64_t(size) * 100 / percent : size;
}

std::wstring scale_rtf_sizes(int percent, std::wstring_view rtf)
{
    std::wstring scaled;
    while (!rtf.empty()) {
        scaled += rtf.front();
        rtf.remove_prefix(1);
        if (scaled.back() == L'\\')
            scale_control_word(percent, rtf, scaled);
    }
    return scaled;
}

} // namespace ZRILibrary
