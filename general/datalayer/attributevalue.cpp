#include "general/datalayer/attributevalue.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/guidtext.h"
#include "general/datalayer/vtconvblob.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <limits>

using namespace HVValueType;

namespace {

constexpr bool IsText(uint16_t type)
{
    return type == Utf8String || type == Utf16String;
}

constexpr bool IsInteger(uint16_t type)
{
    return type >= Int32 && type <= UInt64;
}

constexpr bool IsList(uint16_t type)
{
    return (type & ListFlag) != 0;
}

constexpr uint16_t ItemOf(uint16_t type)
{
    return type & ~ListFlag;
}

void CheckType(uint16_t type)
{
    const uint16_t item = ItemOf(type);
    const bool known = IsList(type) ? (item >= Utf8String && item <= Bool) || item == Guid
                                    : item <= Bool || item == Binary || item == Guid;
    if (!known)
        ThrowHR(HVNODE_E_VALUE_TYPE);
}

// Returns 0 for types of variable size.
constexpr uint32_t FixedSize(uint16_t item)
{
    switch (item) {
    case Int32:
    case UInt32:
        return 4;
    case Int64:
    case UInt64:
        return 8;
    case Bool:
        return 1;
    case Guid:
        return 16;
    default:
        return 0;
    }
}

template <class Character>
bool EndsInNul(const void* data, uint32_t size)
{
    const size_t count = size / sizeof(Character);
    if (!data || count == 0)
        return false;
    Character last;
    std::memcpy(&last, static_cast<const std::byte*>(data) + (count - 1) * sizeof(Character), sizeof(Character));
    return last == 0;
}

void CheckValue(uint16_t type, ValueBlob value)
{
    if (!IsValidValue(type, value.data, value.size))
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
}

// Texts may contain embedded NULs. The whole text is converted, so that nothing is lost in a document.
std::string_view NarrowText(ValueBlob value)
{
    return {reinterpret_cast<const char*>(value.data), value.size - 1};
}

std::wstring WideText(uint16_t type, ValueBlob value)
{
    if (type == Utf8String)
        return WideFromUtf8(NarrowText(value));
    std::wstring text(value.size / sizeof(wchar_t) - 1, L'\0');
    std::memcpy(text.data(), value.data, text.size() * sizeof(wchar_t));
    return text;
}

bool AppendText(uint16_t requestedType, BlobWriter& out, const std::string& text)
{
    if (requestedType == Utf8String) {
        out.Append(text.c_str(), text.size() + 1);
    } else {
        const std::wstring wide = WideFromUtf8(text);
        out.Append(wide.c_str(), (wide.size() + 1) * sizeof(wchar_t));
    }
    return true;
}

template <class Number>
Number ParseWhole(Number (*parse)(std::wstring_view, int, TextNumberEnd*), std::wstring_view text)
{
    TextNumberEnd end;
    const Number number = parse(text, 0, &end);
    if (end.length != text.size())
        ThrowHR(HVNODE_E_CONVERSION);
    return number;
}

// Integers are widened to 64 bits, sign-extended if signed, and later truncated to the requested width.
uint64_t ReadInteger(uint16_t type, ValueBlob value)
{
    uint64_t bits = 0;
    std::memcpy(&bits, value.data, value.size);
    return type == Int32 ? uint64_t(int64_t(int32_t(uint32_t(bits)))) : bits;
}

void AppendInteger(uint16_t requestedType, BlobWriter& out, uint64_t bits)
{
    out.Append(&bits, FixedSize(requestedType));
}

void AppendBool(BlobWriter& out, bool value)
{
    const uint8_t byte = value;
    out.Append(&byte, 1);
}

std::string DecimalText(uint16_t type, uint64_t bits)
{
    char digits[24];
    const bool hasSign = type == Int32 || type == Int64;
    const auto result = hasSign ? std::to_chars(digits, std::end(digits), int64_t(bits))
                                : std::to_chars(digits, std::end(digits), bits);
    return {digits, result.ptr};
}

uint64_t ParseInteger(uint16_t requestedType, std::wstring_view text)
{
    switch (requestedType) {
    case Int32:
        return uint64_t(int64_t(ParseWhole(&TextToInt32, text)));
    case UInt32:
        return ParseWhole(&TextToUInt32, text);
    case Int64:
        return uint64_t(ParseWhole(&TextToInt64, text));
    default:
        return ParseWhole(&TextToUInt64, text);
    }
}

bool ParseBool(std::wstring_view text)
{
    if (EqualNoCase(text, L"True"))
        return true;
    return !EqualNoCase(text, L"False") && ParseWhole(&TextToInt32, text) != 0;
}

std::vector<std::byte> ParseBinary(uint16_t storedType, ValueBlob source)
{
    std::vector<std::byte> bytes;
    try {
        if (storedType == Utf8String)
            StringToBinary(NarrowText(source), bytes);
        else
            StringToBinary(WideText(storedType, source), bytes);
    } catch (const HRX& error) {
        LOG(ERR, L"StringToBinary failed: " << error);
        ThrowHR(HVNODE_E_CONVERSION);
    }
    return bytes;
}

GUID ParseGuid(const std::wstring& text)
{
    GUID guid;
    if (FAILED(StringToGuid(text.c_str(), guid)))
        ThrowHR(HVNODE_E_CONVERSION);
    return guid;
}

bool ConvertText(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    if (requestedType == Binary) {
        const std::vector<std::byte> bytes = ParseBinary(storedType, source);
        return out.Append(bytes.data(), bytes.size()), true;
    }
    const std::wstring text = WideText(storedType, source);
    if (requestedType == Utf16String) {
        out.Append(text.c_str(), (text.size() + 1) * sizeof(wchar_t));
    } else if (requestedType == Utf8String) {
        const std::string narrow = Utf8FromWide(text);
        out.Append(narrow.c_str(), narrow.size() + 1);
    } else if (IsInteger(requestedType)) {
        AppendInteger(requestedType, out, ParseInteger(requestedType, text));
    } else if (requestedType == Bool) {
        AppendBool(out, ParseBool(text));
    } else {
        const GUID guid = ParseGuid(text);
        out.Append(&guid, sizeof(guid));
    }
    return true;
}

bool ConvertNumber(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    const uint64_t bits = ReadInteger(storedType, source);
    if (IsText(requestedType))
        return AppendText(requestedType, out, DecimalText(storedType, bits));
    if (IsInteger(requestedType))
        AppendInteger(requestedType, out, bits);
    else if (requestedType == Bool)
        AppendBool(out, uint32_t(bits) != 0);
    else
        return false;
    return true;
}

bool ConvertBool(uint16_t requestedType, BlobWriter& out, ValueBlob source)
{
    const bool value = source.data[0] != std::byte{0};
    if (IsText(requestedType))
        return AppendText(requestedType, out, value ? "True" : "False");
    if (!IsInteger(requestedType))
        return false;
    AppendInteger(requestedType, out, value);
    return true;
}

std::string GuidText(ValueBlob source)
{
    GUID guid;
    std::memcpy(&guid, source.data, sizeof(guid));
    return Utf8FromWide(GuidToString(guid));
}

bool IsZero(uint16_t type, ValueBlob value)
{
    if (type == Utf16String)
        return value.size / sizeof(wchar_t) == 1;
    if (type == Utf8String)
        return value.size == 1;
    return type == Binary
               ? value.size == 0
               : std::all_of(value.data, value.data + value.size, [](std::byte b) { return b == std::byte{0}; });
}

bool ConvertItem(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    if (requestedType == storedType)
        return out.Append(source.data, source.size), true;
    if (IsText(storedType))
        return ConvertText(requestedType, out, storedType, source);
    if (IsInteger(storedType))
        return ConvertNumber(requestedType, out, storedType, source);
    if (storedType == Bool)
        return ConvertBool(requestedType, out, source);
    if (!IsText(requestedType))
        return false;
    return AppendText(requestedType, out,
                      storedType == Guid ? GuidText(source) : BinaryToString({source.data, source.size}));
}

uint32_t ItemSize(uint16_t item, ValueBlob rest)
{
    if (const uint32_t size = FixedSize(item))
        return size;
    if (item == Utf8String)
        return uint32_t(std::strlen(reinterpret_cast<const char*>(rest.data))) + 1;
    uint32_t size = 0;
    for (wchar_t character = 1; character != 0; size += sizeof(wchar_t))
        std::memcpy(&character, rest.data + size, sizeof(character));
    return size;
}

bool ConvertList(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    const uint16_t item = ItemOf(storedType);
    const uint32_t smallest = item == Utf16String ? sizeof(wchar_t) : 1;
    while (source.size >= smallest) {
        const uint32_t size = ItemSize(item, source);
        if (!ConvertItem(ItemOf(requestedType), out, item, {source.data, size}))
            return false;
        source.data += size;
        source.size -= size;
    }
    return true;
}

void AppendZero(uint16_t requestedType, BlobWriter& out)
{
    if (IsList(requestedType) || requestedType == Empty || requestedType == Binary)
        return;
    if (requestedType == Utf8String)
        out.Append(nullptr, 1);
    else if (requestedType == Utf16String)
        out.Append(nullptr, sizeof(wchar_t));
    else
        out.Append(nullptr, FixedSize(requestedType));
}

bool ConvertDirectly(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    CheckType(storedType);
    CheckType(requestedType);
    if (storedType == Empty && requestedType != Empty)
        return AppendZero(requestedType, out), true;
    CheckValue(storedType, source);
    if (requestedType == Empty) {
        if (IsList(storedType) ? source.size != 0 : !IsZero(storedType, source))
            ThrowHR(HVNODE_E_CONVERSION);
        return true;
    }
    if (requestedType == storedType)
        return out.Append(source.data, source.size), true;
    if (IsList(storedType) != IsList(requestedType))
        return false;
    return IsList(storedType) ? ConvertList(requestedType, out, storedType, source)
                              : ConvertItem(requestedType, out, storedType, source);
}

} // namespace

bool BlobWriter::Append(const void* data, size_t size)
{
    const bool fits = m_buffer && m_length + size <= m_capacity;
    if (fits && size != 0) {
        if (data)
            std::memcpy(m_buffer + m_length, data, size);
        else
            std::memset(m_buffer + m_length, 0, size);
    }
    m_length += size;
    return fits;
}

uint32_t BlobWriter::Length() const
{
    if (m_length > std::numeric_limits<uint32_t>::max())
        ThrowHR(E_OUTOFMEMORY);
    return uint32_t(m_length);
}

bool IsValidValue(uint16_t type, const void* data, uint32_t size)
{
    CheckType(type);
    if (IsList(type) && size == 0)
        return true;
    const uint16_t item = ItemOf(type);
    switch (item) {
    case Empty:
        return size == 0;
    case Binary:
        return data || size == 0;
    case Utf8String:
        return EndsInNul<char>(data, size);
    case Utf16String:
        return EndsInNul<wchar_t>(data, size);
    default:
        return data && (IsList(type) ? size % FixedSize(item) == 0 : size == FixedSize(item));
    }
}

uint32_t ParsePlainText(std::string_view text, uint16_t requestedType, uint64_t& value)
{
    if (requestedType == Bool) {
        value = text == "True";
        return value != 0 || text == "False" ? 1 : 0;
    }
    const bool negative = text.starts_with('-') && (requestedType == Int32 || requestedType == Int64);
    text.remove_prefix(negative);
    const size_t longest = FixedSize(requestedType) == 8 ? 18 : 9;
    const bool octal = text.starts_with('0') && text.size() > 1;
    if (!IsInteger(requestedType) || text.empty() || text.size() > longest || octal)
        return 0;
    value = 0;
    for (const char digit : text) {
        if (digit < '0' || digit > '9')
            return 0;
        value = value * 10 + uint64_t(digit - '0');
    }
    if (negative)
        value = ~value + 1;
    return FixedSize(requestedType);
}

bool TryConvertValue(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source)
{
    if (ConvertDirectly(requestedType, out, storedType, source))
        return true;
    if (storedType == Utf8String || requestedType == Utf8String)
        return false;
    // Without a direct conversion, convert by way of text.
    BlobWriter measured(nullptr, 0);
    if (!ConvertDirectly(Utf8String, measured, storedType, source))
        return false;
    std::vector<std::byte> text(measured.Length());
    BlobWriter writer(text.data(), uint32_t(text.size()));
    ConvertDirectly(Utf8String, writer, storedType, source);
    return ConvertDirectly(requestedType, out, Utf8String, {text.data(), uint32_t(text.size())});
}

void ConvertValue(uint16_t storedType, const void* data, uint32_t size, uint16_t requestedType, void* buffer,
                  uint32_t capacity, uint32_t* neededSize)
{
    BlobWriter out(buffer, capacity);
    if (!TryConvertValue(requestedType, out, storedType, {static_cast<const std::byte*>(data), size}))
        ThrowHR(HVNODE_E_CONVERSION);
    if (neededSize)
        *neededSize = out.Length();
}

void ConvertValueInPlace(uint16_t& type, const std::byte*& data, uint32_t& size, uint16_t requestedType,
                         std::vector<std::byte>& storage)
{
    if (type == requestedType)
        return;
    uint32_t needed = 0;
    ConvertValue(type, data, size, requestedType, storage.data(), uint32_t(storage.size()), &needed);
    if (storage.size() < needed) {
        storage.resize(needed);
        ConvertValue(type, data, size, requestedType, storage.data(), needed, &needed);
        if (storage.size() < needed)
            ThrowHR(E_FAIL);
    }
    type = requestedType;
    data = storage.empty() ? nullptr : storage.data();
    size = needed;
}
