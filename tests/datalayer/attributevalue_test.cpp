#include "general/datalayer/attributevalue.h"

#include "common/errorhandling/results.h"
#include "general/datalayer/vtconvblob.h"

#include <gtest/gtest.h>

#include <string>

using namespace HVValueType;

namespace {

struct Value {
    uint16_t type;
    std::string bytes;

    bool operator==(const Value&) const = default;
};

void PrintTo(const Value& value, std::ostream* out)
{
    *out << "type " << value.type << ", bytes " << testing::PrintToString(value.bytes);
}

template <class Number>
std::string Bytes(std::initializer_list<Number> numbers)
{
    return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(Number)};
}

Value Narrow(const std::string& text)
{
    return {Utf8String, text + '\0'};
}

Value Wide(const std::wstring& text)
{
    return {Utf16String, {reinterpret_cast<const char*>(text.c_str()), (text.size() + 1) * sizeof(wchar_t)}};
}

Value Int(int32_t number)
{
    return {Int32, Bytes({number})};
}

Value UInt(uint32_t number)
{
    return {UInt32, Bytes({number})};
}

Value Long(int64_t number)
{
    return {Int64, Bytes({number})};
}

Value Boolean(bool value)
{
    return {Bool, Bytes<char>({value})};
}

constexpr GUID SomeGuid = "{0A1B2C3D-1122-3344-5566-778899AABBCC}"_guid;
const Value SomeGuidValue{Guid, Bytes({SomeGuid})};
const Value ZeroGuid{Guid, std::string(16, '\0')};

Value Convert(const Value& value, uint16_t type)
{
    uint16_t convertedType = value.type;
    auto data = reinterpret_cast<const std::byte*>(value.bytes.data());
    auto size = uint32_t(value.bytes.size());
    std::vector<std::byte> storage;
    ConvertValueInPlace(convertedType, data, size, type, storage);
    return {convertedType, {reinterpret_cast<const char*>(data), size}};
}

HRESULT ConversionError(const Value& value, uint16_t type)
{
    try {
        Convert(value, type);
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

TEST(AttributeValue, Converts)
{
    const std::pair<Value, Value> conversions[] = {
        {Narrow("  42"), Int(42)},
        {Narrow("0x1F"), Int(31)},
        {Wide(L"010"), Int(8)},
        {Narrow(""), Int(0)},
        {Narrow("0"), UInt(0)},
        {Narrow("-1"), UInt(4294967295)},
        {Narrow("2147483648"), Int(2147483647)},
        {Narrow("4294967296"), UInt(4294967295)},
        {Narrow("9223372036854775808"), Long(INT64_MAX)},
        {Narrow("123456789012345678"), Long(123456789012345678)},
        {Narrow("TRUE"), Boolean(true)},
        {Wide(L"false"), Boolean(false)},
        {Narrow("-3"), Boolean(true)},
        {Narrow(""), Boolean(false)},
        {Boolean(true), Narrow("True")},
        {Boolean(true), Long(1)},
        {Int(-1), UInt(4294967295)},
        {Int(-1), Long(-1)},
        {UInt(4294967295), Long(4294967295)},
        {Long(4294967296), Int(0)},
        {Long(4294967296), Boolean(false)},
        {Int(-2147483647 - 1), Wide(L"-2147483648")},
        {{UInt64, Bytes({UINT64_MAX})}, Narrow("18446744073709551615")},
        {{Binary, "\x01\xAB"}, Narrow("HEX:01ab")},
        {{Binary, ""}, Wide(L"HEX:")},
        {Narrow("HEX:01AB"), {Binary, "\x01\xAB"}},
        {Wide(L"B64:AQI="), {Binary, "\x01\x02"}},
        {Narrow("HEX:"), {Binary, ""}},
        {SomeGuidValue, Wide(L"{0A1B2C3D-1122-3344-5566-778899AABBCC}")},
        {Narrow("0a1b2c3d112233445566778899aabbcc"), SomeGuidValue},
        {Narrow("gr\xC3\xBC\xC3\x9F \xF0\x9F\x98\x80"), Wide(L"grüß \U0001F600")},
        {Wide(L"grüß \U0001F600"), Narrow("gr\xC3\xBC\xC3\x9F \xF0\x9F\x98\x80")},
        {Narrow("bad \xFF"), Wide(L"bad \uFFFD")},
        {Wide(std::wstring(L"a\0b", 3)), Narrow(std::string("a\0b", 3))},
        // Empty converts to the zero value of every type, and only a zero value converts to Empty.
        {{Empty, ""}, Narrow("")},
        {{Empty, ""}, Wide(L"")},
        {{Empty, ""}, Long(0)},
        {{Empty, ""}, ZeroGuid},
        {{Empty, ""}, {Binary, ""}},
        {{Empty, ""}, {ListOf(Utf8String), ""}},
        {ZeroGuid, {Empty, ""}},
        {Wide(L""), {Empty, ""}},
        {Int(0), {Empty, ""}},
        // Lists are converted item by item.
        {{ListOf(Int32), Bytes({1, -2})}, {ListOf(Utf8String), std::string("1\0-2\0", 5)}},
        {{ListOf(Utf8String), std::string("1\0\0"
                                          "0x5\0",
                                          7)},
         {ListOf(Int32), Bytes({1, 0, 5})}},
        {{ListOf(Utf16String), Wide(L"b").bytes + Wide(L"").bytes}, {ListOf(Utf8String), std::string("b\0\0", 3)}},
        {{ListOf(Guid), ""}, {ListOf(Int32), ""}},
    };
    for (const auto& [value, converted] : conversions)
        EXPECT_EQ(Convert(value, converted.type), converted) << testing::PrintToString(value);
}

TEST(AttributeValue, WritesBinaryTextInBothWidths)
{
    const std::byte bytes[]{std::byte(0x01), std::byte(0xAB)};
    std::wstring wide = L"former text";
    BinaryToString(bytes, wide);
    EXPECT_EQ(wide, L"HEX:01ab");
    EXPECT_EQ(BinaryToString(bytes), "HEX:01ab");
}

TEST(AttributeValue, RefusesWhatDoesNotConvert)
{
    const struct {
        Value value;
        uint16_t type;
        HRESULT error;
    } refusals[] = {
        {Narrow("42 "), Int32, HVNODE_E_CONVERSION},
        {Narrow("08"), Int32, HVNODE_E_CONVERSION},
        {Narrow(std::string("1\0", 2)), Int32, HVNODE_E_CONVERSION},
        {Narrow(" True"), Bool, HVNODE_E_CONVERSION},
        {Narrow("yes"), Bool, HVNODE_E_CONVERSION},
        {Narrow("01ab"), Binary, HVNODE_E_CONVERSION},
        {Narrow("hex:01"), Binary, HVNODE_E_CONVERSION},
        {Narrow("HEX:0"), Binary, HVNODE_E_CONVERSION},
        {Narrow("{0A1B2C3D}"), Guid, HVNODE_E_CONVERSION},
        {Int(1), Binary, HVNODE_E_CONVERSION},
        {Int(1), Guid, HVNODE_E_CONVERSION},
        {SomeGuidValue, Int32, HVNODE_E_CONVERSION},
        {{Binary, "1"}, Bool, HVNODE_E_CONVERSION},
        {Int(1), Empty, HVNODE_E_CONVERSION},
        {SomeGuidValue, Empty, HVNODE_E_CONVERSION},
        {Narrow("1"), ListOf(Int32), HVNODE_E_CONVERSION},
        {{ListOf(Int32), Bytes({1})}, Int32, HVNODE_E_CONVERSION},
        {{ListOf(Guid), Bytes({SomeGuid})}, ListOf(Int32), HVNODE_E_CONVERSION},
        {{ListOf(Utf8String), std::string("1\0x\0", 4)}, ListOf(Int32), HVNODE_E_CONVERSION},
        {Int(1), 8, HVNODE_E_VALUE_TYPE},
        {Int(1), ListOf(Binary), HVNODE_E_VALUE_TYPE},
        {Int(1), 0x200, HVNODE_E_VALUE_TYPE},
        {{9, ""}, Int32, HVNODE_E_VALUE_TYPE},
        {{Int32, "abc"}, Int64, HRESULT_FROM_WIN32(ERROR_INVALID_DATA)},
        {{ListOf(Utf8String), "no end"}, ListOf(Int32), HRESULT_FROM_WIN32(ERROR_INVALID_DATA)},
    };
    for (const auto& [value, type, error] : refusals)
        EXPECT_EQ(ConversionError(value, type), error) << testing::PrintToString(value) << " as " << type;
}

TEST(AttributeValue, ChecksTheFormOfEachType)
{
    const Value valid[] = {{Empty, ""}, Narrow(""), Wide(L""), {ListOf(Int64), std::string(16, 'x')}, {Binary, "x"}};
    const Value invalid[] = {{Empty, "x"},   {Utf8String, ""},        {Utf8String, "x"},
                             {Int32, "123"}, {ListOf(Guid), "12345"}, {Utf16String, std::string("\0\0\0", 3)},
                             {Bool, "12"}};
    for (const Value& value : valid)
        EXPECT_TRUE(IsValidValue(value.type, value.bytes.data(), uint32_t(value.bytes.size()))) << value.type;
    for (const Value& value : invalid)
        EXPECT_FALSE(IsValidValue(value.type, value.bytes.data(), uint32_t(value.bytes.size()))) << value.type;
    EXPECT_FALSE(IsValidValue(Int32, nullptr, 4));
    EXPECT_THROW(IsValidValue(ListOf(Empty), nullptr, 0), HRX);
}

TEST(AttributeValue, ReturnsTheNeededSizeForAnyBuffer)
{
    const int32_t number = 12345;
    char buffer[6] = "-----";
    for (const uint32_t capacity : {0u, 5u, 6u}) {
        uint32_t needed = 0;
        ConvertValue(Int32, &number, 4, Utf8String, capacity ? buffer : nullptr, capacity, &needed);
        EXPECT_EQ(needed, 6u);
        EXPECT_STREQ(buffer, capacity == 6 ? "12345" : "-----");
    }
}

} // namespace
