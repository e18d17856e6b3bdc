#include "common/helpers/guidtext.h"

#include "common/errorhandling/results.h"
#include "platform/com.h"
#include "platform/text.h"

#include <algorithm>
#include <array>

namespace {

// Reads one number of at most `width` hexadecimal digits and removes it from the text.
bool TakeHexNumber(std::wstring_view& text, size_t width, uint32_t& value)
{
    text.remove_prefix(std::min(text.find_first_not_of(L" \t\r\n"), text.size()));
    TextNumberEnd end;
    value = TextToUInt32(text.substr(0, width), 16, &end);
    text.remove_prefix(end.length);
    return end.length != 0;
}

} // namespace

std::wstring GuidToString(REFGUID guid, int layout)
{
    if (layout < GuidTextBraced || layout > GuidTextDashedLower)
        ThrowHR(E_FAIL);

    const std::array<uint8_t, 16> bytes = {uint8_t(guid.Data1 >> 24),
                                           uint8_t(guid.Data1 >> 16),
                                           uint8_t(guid.Data1 >> 8),
                                           uint8_t(guid.Data1),
                                           uint8_t(guid.Data2 >> 8),
                                           uint8_t(guid.Data2),
                                           uint8_t(guid.Data3 >> 8),
                                           uint8_t(guid.Data3),
                                           guid.Data4[0],
                                           guid.Data4[1],
                                           guid.Data4[2],
                                           guid.Data4[3],
                                           guid.Data4[4],
                                           guid.Data4[5],
                                           guid.Data4[6],
                                           guid.Data4[7]};
    const wchar_t* digits = layout == GuidTextDashedLower ? L"0123456789abcdef" : L"0123456789ABCDEF";

    std::wstring text;
    text.reserve(38);
    if (layout == GuidTextBraced)
        text += L'{';
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (layout != GuidTextDigits && (i == 4 || i == 6 || i == 8 || i == 10))
            text += L'-';
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    if (layout == GuidTextBraced)
        text += L'}';
    return text;
}

std::wstring NewGuidString(int layout)
{
    GUID guid;
    HRX hr = UuidCreate(&guid);
    return GuidToString(guid, layout);
}

HRESULT StringToGuid(const wchar_t* text, GUID& guid)
{
    if (!text)
        return E_INVALIDARG;

    // In the pattern, a digit matches a number of at most that many digits; any other character is literal.
    std::wstring_view rest = text;
    std::wstring_view layout = L"{8-4-4-22-222222";
    if (rest.find(L'-') == rest.npos)
        layout = L"84422222222";
    else if (!rest.starts_with(L'{'))
        layout.remove_prefix(1);

    std::array<uint32_t, 11> fields{};
    size_t read = 0;
    for (const wchar_t expected : layout) {
        if (expected >= L'0' && expected <= L'9') {
            if (!TakeHexNumber(rest, size_t(expected - L'0'), fields[read++]))
                return E_INVALIDARG;
        } else if (rest.starts_with(expected)) {
            rest.remove_prefix(1);
        } else {
            return E_INVALIDARG;
        }
    }
    guid.Data1 = fields[0];
    guid.Data2 = uint16_t(fields[1]);
    guid.Data3 = uint16_t(fields[2]);
    std::transform(fields.begin() + 3, fields.end(), guid.Data4, [](uint32_t field) { return uint8_t(field); });
    return S_OK;
}

GUID StringToGuid(const std::wstring& text)
{
    GUID guid{};
    HRX hr = StringToGuid(text.c_str(), guid);
    return guid;
}
