#pragma once
// Wide text: formatting, conversion to and from UTF-8, comparison and numbers.
//
// Formats follow one set of rules in the whole system: "%s" is wide text and "%S" or "%hs" narrow (UTF-8), "%ls" wide;
// "%I64d", "%I64u", "%I64X" and "%lld" have 64 bits, "%ld" and "%lu" 32; "%p" is sixteen upper-case digits without 0x;
// a null text prints "(null)". There are no floating-point formats. The C library's wide formatter does none of this
// and is never called.

#include "platform/types.h"

#include <cstdarg>
#include <string>
#include <string_view>

std::wstring FormatText(const wchar_t* format, ...);
std::wstring FormatTextV(const wchar_t* format, va_list arguments);

// Never fails: each ill-formed sequence becomes U+FFFD.
std::wstring WideFromUtf8(std::string_view text);
std::string Utf8FromWide(std::wstring_view text);
// The same conversions for files in UTF-16.
std::u16string Utf16FromWide(std::wstring_view text);
std::wstring WideFromUtf16(std::u16string_view text);
// For byte strings without a known encoding: file names, arguments, environment variables. They are decoded as UTF-8.
// An invalid byte maps to a private-use character (U+EF00 + byte) and back, even after storage in a UTF-8 file.
std::wstring WideFromBytes(std::string_view bytes);
std::string BytesFromWide(std::wstring_view text);
// The private-use character for a backslash inside a file name, where it is not a separator.
constexpr wchar_t PlainBackslash = 0xEF00 + L'\\';

// Case mapping is independent of the user's locale.
wchar_t LowerInvariant(wchar_t character);
wchar_t UpperInvariant(wchar_t character);
int CompareNoCase(std::wstring_view left, std::wstring_view right);
bool EqualNoCase(std::wstring_view left, std::wstring_view right);

struct LessNoCase {
    using is_transparent = void;
    bool operator()(std::wstring_view left, std::wstring_view right) const { return CompareNoCase(left, right) < 0; }
};

// These parse a number at the start of a text like the C library's wcsto... functions (leading white space, sign, 0x
// and 0 prefixes with base 0), but with a fixed width and independently of the locale.
struct TextNumberEnd {
    size_t length = 0;     // characters consumed; 0 when there is no number
    bool overflow = false; // out of range: the value is the nearest limit
};
int32_t TextToInt32(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
uint32_t TextToUInt32(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr); // "-1" is 4294967295
int64_t TextToInt64(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
uint64_t TextToUInt64(std::wstring_view text, int base = 0, TextNumberEnd* end = nullptr);
double TextToDouble(std::wstring_view text, TextNumberEnd* end = nullptr); // the decimal separator is always '.'
