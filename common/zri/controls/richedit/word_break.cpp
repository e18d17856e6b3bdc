#include "common/zri/controls/richedit/word_break.h"

#include "platform/controls.h"

#include <algorithm>
#include <string_view>

namespace ZRILibrary {

namespace {

enum CharacterClass { Word, Delimiter, Blank, Tab, LineEnd };

constexpr unsigned no_break_space = 0xA0;

// ASCII punctuation without the double quote and the underscore; the places of quotation marks, dashes and the like in
// the code page 1252; the multiplication and division signs.
constexpr std::wstring_view delimiters = L"!#$%&'()*+,./:;<=>?@[\\]^`{|}~"
                                         L"\x82\x84\x85\x86\x87\x89\x8B\x91\x92\x93\x94\x95\x96\x97\x9B"
                                         L"\xD7\xF7";

bool is_latin1_sign(unsigned character)
{
    return character > no_break_space && character <= 0xBF;
}

int class_at(std::wstring_view text, int index)
{
    return size_t(index) < text.size() ? get_word_break_char_class(unsigned(text[index])) : Word;
}

int scan_right(std::wstring_view text, int index)
{
    const int count = int(text.size());
    const int run = class_at(text, index);
    while (index < count && class_at(text, index) == run)
        ++index;
    while (index < count && (class_at(text, index) & WBF_ISWHITE))
        ++index;
    return index;
}

int scan_left(std::wstring_view text, int index)
{
    index = std::min(index, int(text.size())) - 1;
    while (index > 0 && (class_at(text, index) & WBF_ISWHITE))
        --index;
    const int run = class_at(text, index);
    for (--index; index > 0; --index) {
        if (text.substr(index - 1, 2) == L":\t")
            index -= 2; // the last character of the label is passed over too, whatever its class
        else if (class_at(text, index) != run)
            return index;
    }
    return 0;
}

} // namespace

int get_word_break_char_class(unsigned character)
{
    switch (character) {
    case L'\t':
        return Tab | WBF_ISWHITE;
    case L'\n':
    case L'\v':
    case L'\f':
    case L'\r':
        return LineEnd | WBF_ISWHITE;
    case L' ':
        return Blank | WBF_ISWHITE | WBF_BREAKLINE;
    case no_break_space:
        return Blank | WBF_ISWHITE;
    case L'-':
        return Delimiter | WBF_BREAKAFTER;
    default:
        return is_latin1_sign(character) || delimiters.find(wchar_t(character)) != delimiters.npos ? Delimiter : Word;
    }
}

int word_break_proc(const wchar_t* text, int index, int count, int action)
{
    const std::wstring_view all(text, size_t(count));
    switch (action) {
    case WB_LEFT:
    case WB_MOVEWORDLEFT:
    case WB_LEFTBREAK:
        return scan_left(all, index);
    case WB_RIGHT:
    case WB_MOVEWORDRIGHT:
    case WB_RIGHTBREAK:
        return scan_right(all, index);
    case WB_ISDELIMITER:
        return (class_at(all, index) & WBF_CLASS) == Delimiter;
    case WB_CLASSIFY:
        return class_at(all, index);
    default:
        return 0;
    }
}

} // namespace ZRILibrary
