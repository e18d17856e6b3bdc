#include "platform/url.h"

#include "platform/crypto.h"
#include "platform/text.h"

namespace {

// The byte of an escape such as "%20" at the start of the text, else -1.
int EscapedByte(std::string_view text)
{
    std::vector<std::byte> byte;
    if (text.size() < 3 || text[0] != '%' || !BytesFromHex(text.substr(1, 2), byte) || byte.size() != 1)
        return -1;
    return int(byte[0]);
}

} // namespace

std::wstring EscapeUrlText(std::wstring_view url)
{
    constexpr std::string_view neverInUrls = "\"<>\\^`{|}";
    const std::string bytes = Utf8FromWide(url);
    std::wstring escaped;
    for (size_t i = 0; i < bytes.size(); ++i) {
        const unsigned char byte = static_cast<unsigned char>(bytes[i]);
        const bool loosePercent = byte == '%' && EscapedByte(std::string_view(bytes).substr(i)) < 0;
        if (byte > ' ' && byte < 0x7F && !loosePercent && neverInUrls.find(bytes[i]) == neverInUrls.npos)
            escaped += wchar_t(byte);
        else
            escaped += FormatText(L"%%%02X", byte);
    }
    return escaped;
}

std::wstring UnescapeUrlText(std::wstring_view url)
{
    const std::string bytes = Utf8FromWide(url);
    std::string plain;
    for (size_t i = 0; i < bytes.size(); ++i) {
        const int escaped = EscapedByte(std::string_view(bytes).substr(i));
        if (escaped > 0) { // a zero byte would truncate the text for some readers only
            plain += char(escaped);
            i += 2;
        } else {
            plain += bytes[i];
        }
    }
    return WideFromUtf8(plain);
}
