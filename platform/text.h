#pragma once
// Wide text: formatting, conversion to and from UTF-8, comparison and numbers.
//
// Formats follow one set of rules in the whole system: "%s" is wide text and "%S" or "%hs" narrow (UTF-8), "%ls" wide;
// "%I64d", "%I64u", "%I64X" and "%lld" have 64 bits, "%ld" and "%lu" 32; "%p" is sixteen upper-case digits without 0x;
// a null text prints "(null)". The C library's wide formatter does none of this and is never called.

#include "platform/types.h"

#include <cstdarg>
#include <string>
#include <string_view>

std::wstring FormatText(const wchar_t* format, ...);
std::wstring FormatTextV(const wchar_t* format, va_list arguments);

// Ill-formed input never fails: each bad piece becomes U+FFFD.
std::wstring WideFromUtf8(std::string_view text);
std::string Utf8FromWide(std::wstring_view text);
// The same for files that keep 16-bit characters.
std::u16string Utf16FromWide(std::wstring_view text);
std::wstring WideFromUtf16(std::u16string_view text);
// For what the machine hands over as bytes without an encoding: file names, arguments, variables. They are UTF-8 almost
// always; a byte that is not travels as a private character (U+EF00 + byte), also through a UTF-8 file, and comes back.
std::wstring WideFromBytes(std::string_view bytes);
std::string BytesFromWide(std::wstring_view text);
// The private character for a backslash in a file name, which separates nothing.
constexpr wchar_t PlainBackslash = 0xEF00 + L'\\';

// Case is folded by one fixed table, whatever locale the user has.
wchar_t LowerInvariant(wchar_t character);
wchar_t UpperInvariant(wchar_t character);
int CompareNoCase(std::wstring_view left, std::wstring_view right);
bool EqualNoCase(std::wstring_view left, std::wstring_view right);

struct LessNoCase {
    using is_transparent = void;
    bool operator()(std::wstring_view left, std::wstring_view right) const { return CompareNoCase(left, right) < 0; }
};

// A number at the start of a text, read as the C library's wcsto... functions read it (leading white space, sign, base
// 0 takes 0x and 0 prefixes), but with the width that the name says, on every machine and in every locale.
struct TextNumberEnd {
    size_t length = 0;     // characters consumed; 0 when there is no number
    bool overflow = false; // out of range: the value is the nearest limit
};
int32_t TextToInt32(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
uint32_t TextToUInt32(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr); // "-1" is 4294967295
int64_t TextToInt64(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
uint64_t TextToUInt64(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
double TextToDouble(std::wstring_view text, TextNumberEnd* end = nullptr); // the decimal separator is always '.'
