#include "platform/text.h"

namespace {

constexpr wchar_t replacement = 0xFFFD;

constexpr bool IsSurrogate(uint32_t character)
{
    return character >= 0xD800 && character <= 0xDFFF;
}

// Returns the character if it is a valid code point, otherwise the replacement character.
constexpr uint32_t ValidCodePoint(wchar_t character)
{
    const uint32_t code = uint32_t(character);
    return code > 0x10FFFF || IsSurrogate(code) ? uint32_t(replacement) : code;
}

// Reads one character that is not ASCII. An ill-formed sequence is consumed up to the byte that breaks it.
wchar_t DecodeSequence(const char*& position, const char* end)
{
    const uint8_t lead = uint8_t(*position++);
    int following = 0;
    uint8_t lowest = 0x80; // bounds of the second byte; they exclude overlong forms, surrogates and values too large
    uint8_t highest = 0xBF;
    if (lead >= 0xC2 && lead <= 0xDF) {
        following = 1;
    } else if (lead >= 0xE0 && lead <= 0xEF) {
        following = 2;
        lowest = lead == 0xE0 ? 0xA0 : 0x80;
        highest = lead == 0xED ? 0x9F : 0xBF;
    } else if (lead >= 0xF0 && lead <= 0xF4) {
        following = 3;
        lowest = lead == 0xF0 ? 0x90 : 0x80;
        highest = lead == 0xF4 ? 0x8F : 0xBF;
    } else {
        return replacement;
    }
    uint32_t character = lead & (0x3F >> following);
    for (; following > 0; --following) {
        if (position == end || uint8_t(*position) < lowest || uint8_t(*position) > highest)
            return replacement;
        character = character << 6 | (uint8_t(*position++) & 0x3F);
        lowest = 0x80;
        highest = 0xBF;
    }
    return wchar_t(character);
}

constexpr wchar_t privateBytes = PlainBackslash - L'\\';

constexpr bool IsPrivateByte(wchar_t character)
{
    return character == PlainBackslash || (character >= privateBytes + 0x80 && character <= privateBytes + 0xFF);
}

} // namespace

std::wstring WideFromUtf8(std::string_view text)
{
    std::wstring result(text.size(), L'\0'); // a byte yields at most one character
    wchar_t* out = result.data();
    const char* position = text.data();
    const char* const end = position + text.size();
    while (position != end) {
        // Almost all text is ASCII: eight characters at a time.
        uint64_t eight = 0;
        while (end - position >= 8) {
            std::memcpy(&eight, position, 8);
            if ((eight & 0x8080808080808080) != 0)
                break;
            for (int i = 0; i < 8; ++i)
                out[i] = wchar_t(position[i]);
            position += 8;
            out += 8;
        }
        for (; position != end && uint8_t(*position) < 0x80; ++position)
            *out++ = wchar_t(*position);
        for (; position != end && uint8_t(*position) >= 0x80;)
            *out++ = DecodeSequence(position, end);
    }
    result.resize(size_t(out - result.data()));
    return result;
}

std::string Utf8FromWide(std::wstring_view text)
{
    size_t size = 0;
    for (const wchar_t character : text) {
        const uint32_t code = uint32_t(character);
        size += 1 + (code > 0x7F) + (code > 0x7FF) + (code > 0xFFFF);
    }
    std::string result(size, '\0');
    char* out = result.data();
    for (const wchar_t character : text) {
        const uint32_t code = ValidCodePoint(character);
        if (code < 0x80) {
            *out++ = char(code);
        } else if (code < 0x800) {
            *out++ = char(0xC0 | code >> 6);
            *out++ = char(0x80 | (code & 0x3F));
        } else {
            if (code < 0x10000) {
                *out++ = char(0xE0 | code >> 12);
            } else {
                *out++ = char(0xF0 | code >> 18);
                *out++ = char(0x80 | (code >> 12 & 0x3F));
            }
            *out++ = char(0x80 | (code >> 6 & 0x3F));
            *out++ = char(0x80 | (code & 0x3F));
        }
    }
    result.resize(size_t(out - result.data()));
    return result;
}

std::u16string Utf16FromWide(std::wstring_view text)
{
    size_t size = text.size();
    for (const wchar_t character : text)
        size += uint32_t(character) > 0xFFFF;
    std::u16string result(size, u'\0');
    char16_t* out = result.data();
    for (const wchar_t character : text) {
        const uint32_t code = ValidCodePoint(character);
        if (code < 0x10000) {
            *out++ = char16_t(code);
        } else {
            *out++ = char16_t(0xD7C0 + (code >> 10));
            *out++ = char16_t(0xDC00 | (code & 0x3FF));
        }
    }
    result.resize(size_t(out - result.data()));
    return result;
}

std::wstring WideFromUtf16(std::u16string_view text)
{
    std::wstring result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const uint32_t unit = text[i];
        const uint32_t next = i + 1 < text.size() ? text[i + 1] : 0;
        if (!IsSurrogate(unit)) {
            result += wchar_t(unit);
        } else if (unit < 0xDC00 && next >= 0xDC00 && next <= 0xDFFF) {
            result += wchar_t(0x10000 + ((unit & 0x3FF) << 10) + (next & 0x3FF));
            ++i;
        } else {
            result += replacement;
        }
    }
    return result;
}

std::wstring WideFromBytes(std::string_view bytes)
{
    std::wstring text;
    text.reserve(bytes.size());
    const char* position = bytes.data();
    const char* const end = position + bytes.size();
    while (position != end) {
        if (uint8_t(*position) < 0x80) {
            text += wchar_t(*position++);
            continue;
        }
        const char* const start = position;
        const wchar_t character = DecodeSequence(position, end);
        const std::string_view sequence(start, size_t(position - start));
        const bool illFormed = character == replacement && sequence != "\xEF\xBF\xBD";
        if (!illFormed && !IsPrivateByte(character)) {
            text += character;
            continue;
        }
        for (const char byte : sequence)
            text += wchar_t(privateBytes + uint8_t(byte));
    }
    return text;
}

std::string BytesFromWide(std::wstring_view text)
{
    std::string bytes;
    size_t start = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (!IsPrivateByte(text[i]))
            continue;
        bytes += Utf8FromWide(text.substr(start, i - start));
        bytes += char(text[i] - privateBytes);
        start = i + 1;
    }
    return bytes + Utf8FromWide(text.substr(start));
}
