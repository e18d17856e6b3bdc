#include "common/errorhandling/textstream.h"

#include "common/errorhandling/errortext.h"
#include "common/helpers/guidtext.h"
#include "platform/text.h"

#include <charconv>

namespace {

// The longest is a double with six digits, a sign and an exponent, or the 64-bit minimum.
constexpr size_t numberLength = 32;

template <class Number, class... Format>
void AppendNumber(std::wstring& text, Number value, Format... format)
{
    char digits[numberLength];
    char* const end = std::to_chars(digits, digits + numberLength, value, format...).ptr;
    text.append(digits, end);
}

} // namespace

TextStream& TextStream::operator<<(std::string_view utf8)
{
    m_text += WideFromUtf8(utf8);
    return *this;
}

TextStream& TextStream::operator<<(double value)
{
    AppendNumber(m_text, value, std::chars_format::general, 6);
    return *this;
}

TextStream& TextStream::operator<<(const void* address)
{
    return *this << FormatText(L"%p", address);
}

TextStream& TextStream::operator<<(REFGUID guid)
{
    return *this << GuidToString(guid);
}

TextStream& TextStream::operator<<(const HRES& result)
{
    return *this << FormatErrorText(result);
}

TextStream& TextStream::operator<<(HRESULT code)
{
    return *this << FormatText(L"0x%08X", uint32_t(code));
}

void TextStream::MarkIncomplete() noexcept
{
    try {
        m_text += L"... (***EXCEPTION***)";
    } catch (...) {
        // Out of memory: the text stays as it is.
    }
}

TextStream& TextStream::AppendSigned(int64_t value)
{
    AppendNumber(m_text, value);
    return *this;
}

TextStream& TextStream::AppendUnsigned(uint64_t value)
{
    AppendNumber(m_text, value);
    return *this;
}
