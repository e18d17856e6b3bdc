#include "general/datalayer/vtconvblob.h"

#include "common/errorhandling/results.h"
#include "platform/crypto.h"
#include "platform/text.h"

constexpr std::string_view HexPrefix = "HEX:";
constexpr std::string_view Base64Prefix = "B64:";

std::string BinaryToString(std::span<const std::byte> bytes)
{
    return std::string(HexPrefix) + HexFromBytes(bytes);
}

void BinaryToString(std::span<const std::byte> bytes, std::wstring& text)
{
    text = WideFromUtf8(BinaryToString(bytes));
}

void StringToBinary(std::string_view text, std::vector<std::byte>& bytes)
{
    const bool hex = text.starts_with(HexPrefix);
    if (!hex && !text.starts_with(Base64Prefix))
        ThrowHR(E_INVALIDARG);
    text.remove_prefix(HexPrefix.size());
    const bool decoded = hex ? BytesFromHex(text, bytes) : BytesFromBase64(text, bytes);
    if (!decoded)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
}

void StringToBinary(std::wstring_view text, std::vector<std::byte>& bytes)
{
    StringToBinary(Utf8FromWide(text), bytes);
}
