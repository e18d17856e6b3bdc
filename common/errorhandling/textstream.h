#pragma once
// A stream for building log and error texts.
//
// A null text is written as "(null)", an address as sixteen upper-case digits, a GUID in braces, and a result as its
// full error text (code, description, call sites). Numbers never depend on the locale.

#include "common/errorhandling/results.h"

#include <concepts>
#include <string>
#include <string_view>
#include <type_traits>

template <class Type>
concept EnumerationType = std::is_enum_v<Type>;

class TextStream {
public:
    const std::wstring& Text() const { return m_text; }
    std::wstring TakeText() { return std::move(m_text); }

    TextStream& operator<<(std::wstring_view text)
    {
        m_text += text;
        return *this;
    }
    TextStream& operator<<(const std::wstring& text) { return *this << std::wstring_view(text); }
    TextStream& operator<<(const wchar_t* text) { return *this << std::wstring_view(text ? text : L"(null)"); }
    TextStream& operator<<(std::string_view utf8);
    TextStream& operator<<(const std::string& utf8) { return *this << std::string_view(utf8); }
    TextStream& operator<<(const char* utf8) { return *this << std::string_view(utf8 ? utf8 : "(null)"); }
    TextStream& operator<<(wchar_t character)
    {
        m_text += character;
        return *this;
    }
    TextStream& operator<<(char character) { return *this << wchar_t(static_cast<unsigned char>(character)); }
    TextStream& operator<<(bool value) { return *this << (value ? L"true" : L"false"); }
    template <std::signed_integral Number>
    TextStream& operator<<(Number value)
    {
        return AppendSigned(value);
    }
    template <std::unsigned_integral Number>
    TextStream& operator<<(Number value)
    {
        return AppendUnsigned(value);
    }
    template <EnumerationType Enumeration>
    TextStream& operator<<(Enumeration value)
    {
        return *this << static_cast<std::underlying_type_t<Enumeration>>(value);
    }
    TextStream& operator<<(double value);
    TextStream& operator<<(const void* address);
    TextStream& operator<<(REFGUID guid);
    TextStream& operator<<(const HRES& result);
    TextStream& operator<<(HRESULT code); // 0x and eight digits

    // Appends a marker that shows that composing the text failed here.
    void MarkIncomplete() noexcept;

private:
    TextStream& AppendSigned(int64_t value);
    TextStream& AppendUnsigned(uint64_t value);

    std::wstring m_text;
};
