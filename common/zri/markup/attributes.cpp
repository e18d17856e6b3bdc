#include "common/zri/markup/attributes.h"

#include "common/zri/app/scoped_value.h"
#include "platform/text.h"

#include <cmath>
#include <cstring>

namespace ZRILibrary {

namespace {

// Reads through the interface, because a value that does not convert must not throw.
template <class Number>
bool try_get_number(const HVNodePtr& node, WStringRef name, uint16_t type, Number& value)
{
    Number number = 0;
    uint32_t size = sizeof(number);
    if (!node || node.Get()->GetAttribute(name.Characters(), &type, &number, &size, nullptr) != S_OK)
        return false;
    value = number;
    return true;
}

template <class Parser>
bool read_flags(const HVNodePtr& node, WStringRef name, const Parser& parser, uint32_t& flags)
{
    if (!node || !node.HasAttribute(name))
        return false;
    const ScopedValue attribute(CurrentFlagSource.attribute, name.Characters());
    if (!parser(get_string_attribute(node, name), flags))
        flags = uint32_t(get_int_attribute(node, name));
    return true;
}

int32_t number_from_bytes(uint16_t type, const std::vector<std::byte>& bytes)
{
    const bool isWide = type == HVValueType::Int64 || type == HVValueType::UInt64;
    int32_t number = 0;
    if (type != HVValueType::Binary && !bytes.empty() && (isWide || bytes.size() <= sizeof(number)))
        std::memcpy(&number, bytes.data(), std::min(bytes.size(), sizeof(number)));
    return number;
}

// Collects one decimal number character by character.
class NumberScanner {
public:
    // Returns false for a separator.
    bool accept(wchar_t character)
    {
        if (character == L'-') {
            m_negative = true;
            return true;
        }
        if (!is_digit(character))
            return false;
        m_magnitude = std::min<int64_t>(m_magnitude * 10 + (character - L'0'), INT32_MAX);
        m_hasDigits = true;
        return true;
    }

    bool has_digits() const { return m_hasDigits; }

    int32_t take()
    {
        const auto number = int32_t(m_negative ? -m_magnitude : m_magnitude);
        *this = {};
        return number;
    }

    static bool is_digit(wchar_t character) { return character >= L'0' && character <= L'9'; }

private:
    int64_t m_magnitude = 0;
    bool m_negative = false;
    bool m_hasDigits = false;
};

} // namespace

std::wstring get_string_attribute(const HVNodePtr& node, WStringRef name)
{
    std::wstring text;
    try {
        if (node)
            node.TryGetStringAttribute(name, text);
    } catch (const HRX& error) {
        if (error.GetCode() != HVNODE_E_CONVERSION)
            throw;
    }
    return text;
}

bool get_bool_attribute(const HVNodePtr& node, WStringRef name, bool defaultValue)
{
    try {
        return node ? node.GetBoolAttributeOr(name, defaultValue) : defaultValue;
    } catch (const HRX&) {
        return defaultValue;
    }
}

int32_t get_int_attribute(const HVNodePtr& node, WStringRef name, int32_t defaultValue)
{
    // Read as unsigned, so that flags may use the highest bit. A negative number keeps its bits.
    uint32_t bits = 0;
    return try_get_ulong_attribute(node, name, bits) ? int32_t(bits) : defaultValue;
}

bool try_get_ulong_attribute(const HVNodePtr& node, WStringRef name, uint32_t& value)
{
    return try_get_number(node, name, HVValueType::UInt32, value);
}

int64_t get_int64_attribute(const HVNodePtr& node, WStringRef name, int64_t defaultValue)
{
    try_get_number(node, name, HVValueType::Int64, defaultValue);
    return defaultValue;
}

std::pair<uint32_t, uint32_t> get_pair_attribute(const HVNodePtr& node, WStringRef name, uint32_t defaultLow,
                                                 uint32_t defaultHigh)
{
    uint64_t both = uint64_t(defaultHigh) << 32 | defaultLow;
    try_get_number(node, name, HVValueType::UInt64, both);
    return {uint32_t(both), uint32_t(both >> 32)};
}

bool read_text_attribute(const HVNodePtr& node, WStringRef name, std::wstring& text)
{
    if (!node || !node.HasAttribute(name))
        return false;
    text = get_string_attribute(node, name);
    return true;
}

void set_int_attribute_text(HVNodePtr& node, WStringRef name, int32_t value)
{
    node.SetStringAttribute(name, std::to_wstring(value));
}

bool read_flags_attribute(const HVNodePtr& node, WStringRef name, FlagParser parser, uint32_t& flags)
{
    return read_flags(node, name, parser, flags);
}

bool read_flags_attribute(const HVNodePtr& node, WStringRef name, FlagNameTable table, uint32_t& flags)
{
    const auto parser = [table](std::wstring_view text, uint32_t& value) { return ParseFlagSet(text, table, &value); };
    return read_flags(node, name, parser, flags);
}

std::wstring flags_to_text(uint32_t flags, FlagNameTable table)
{
    std::vector<std::wstring> names;
    for (uint32_t bit = 1; bit != 0; bit <<= 1) {
        const auto entry = std::ranges::find(table, bit, &FlagName::value);
        if ((flags & bit) && entry != table.end())
            names.emplace_back(entry->name);
    }
    return join_strings(names, L",");
}

bool read_typed_attribute(const HVNodePtr& node, WStringRef name, TypedAttribute& value)
{
    value.text.clear();
    if (!node || !node.GetRawAttribute(name, value.bytes, &value.type)) {
        value.bytes.clear();
        return false;
    }
    if (value.is_text()) {
        // Both forms end in a NUL.
        if (value.type == HVValueType::Utf8String)
            value.text = WideFromUtf8(reinterpret_cast<const char*>(value.bytes.data()));
        else
            value.text = reinterpret_cast<const wchar_t*>(value.bytes.data());
        value.bytes.clear();
        value.number = TextToInt32(value.text);
    } else {
        value.number = number_from_bytes(value.type, value.bytes);
    }
    return !value.is_empty();
}

std::vector<int32_t> parse_int_list(std::wstring_view text)
{
    std::vector<int32_t> numbers;
    NumberScanner scanner;
    const auto end_number = [&] {
        if (scanner.has_digits())
            numbers.push_back(scanner.take());
        scanner = {};
    };
    for (const wchar_t character : text) {
        if (!scanner.accept(character))
            end_number();
    }
    end_number();
    return numbers;
}

HRESULT parse_int_fields(std::wstring_view text, std::span<int32_t> values)
{
    size_t count = 0;
    NumberScanner scanner;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isLastDigit = i + 1 == text.size() && NumberScanner::is_digit(text[i]);
        if (scanner.accept(text[i]) && !isLastDigit)
            continue;
        if (count == values.size())
            return E_FAIL;
        values[count++] = scanner.take();
    }
    return S_OK;
}

RECT parse_rect(std::wstring_view text)
{
    int32_t fields[4] = {};
    static_cast<void>(parse_int_fields(text, fields));
    std::ranges::transform(fields, fields, clamp_coordinate);
    return {fields[0], fields[1], fields[2], fields[3]};
}

POINT parse_point(std::wstring_view text)
{
    const std::vector<int32_t> numbers = parse_int_list(text);
    if (numbers.size() < 2)
        return {};
    return {clamp_coordinate(numbers[0]), clamp_coordinate(numbers[1])};
}

SIZE parse_size(std::wstring_view text)
{
    const POINT point = parse_point(text);
    return {point.x, point.y};
}

std::wstring format_rect(const RECT& rect)
{
    return FormatText(L"%d,%d,%d,%d", rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

COLORREF parse_color(std::wstring_view text, COLORREF defaultColor)
{
    if (text.empty())
        return defaultColor;
    if (text.starts_with(L'#') && text.size() == std::wstring_view(L"#RRGGBB").size()) {
        const int32_t digits = TextToInt32(text.substr(1), 16);
        return RGB(uint8_t(digits >> 16), uint8_t(digits >> 8), uint8_t(digits));
    }
    int32_t fields[3] = {};
    static_cast<void>(parse_int_fields(text, fields));
    return RGB(uint8_t(fields[0]), uint8_t(fields[1]), uint8_t(fields[2]));
}

bool take_font_unit(std::wstring_view& text, FontUnit& unit)
{
    if (!text.ends_with(L"pt") && !text.ends_with(L"px"))
        return false;
    unit = text.ends_with(L"pt") ? FontUnit::Points : FontUnit::Pixels;
    text.remove_suffix(2);
    return true;
}

int32_t parse_font_size(std::wstring_view text, FontUnit unit)
{
    constexpr double limit = MaximumFontSize;
    take_font_unit(text, unit);
    const double number = TextToDouble(text);
    const double size = unit == FontUnit::Points ? number : 96 * number / 72;
    return std::isnan(size) ? 0 : int32_t(std::clamp(size, -limit, limit));
}

std::wstring join_strings(std::span<const std::wstring> parts, std::wstring_view separator)
{
    std::wstring text;
    for (const std::wstring& part : parts)
        text.append(&part == parts.data() ? L"" : separator).append(part);
    return text;
}

bool dotted_name_contains(std::wstring_view type, std::wstring_view tag)
{
    if (type == tag)
        return true;
    while (!type.empty()) {
        const size_t dot = type.rfind(L'.');
        if (dot == type.npos)
            return type == tag;
        if (type.substr(dot + 1) == tag)
            return true;
        type = type.substr(0, dot);
    }
    return false;
}

} // namespace ZRILibrary
