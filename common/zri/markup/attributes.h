#pragma once
// Reading the attributes of layout nodes, and parsing the texts that they hold.
//
//     uint32_t orientation = OrientationVertical;
//     read_flags_attribute(props, L"orientation", read_orientation, orientation);
//     const COLORREF color = parse_color(get_string_attribute(props, L"color"), RGB(0, 0, 0));
//
// Layouts are written by hand, so the readers are lenient: an empty node pointer, an absent attribute and a value that
// does not convert all give the default. The parsers read what they can and never fail.

#include "common/helpers/flagset.h"
#include "general/datalayer/hvnodeptr.h"
#include "platform/windowtypes.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ZRILibrary {

// Positions and sizes from documents are limited to this distance from 0, so that adding a few of them cannot overflow.
constexpr int32_t MaximumCoordinate = 1'000'000;
constexpr int32_t MaximumFontSize = 1000;

constexpr int32_t clamp_coordinate(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, -MaximumCoordinate, MaximumCoordinate));
}

std::wstring get_string_attribute(const HVNodePtr& node, WStringRef name);
bool get_bool_attribute(const HVNodePtr& node, WStringRef name, bool defaultValue = false);
int32_t get_int_attribute(const HVNodePtr& node, WStringRef name, int32_t defaultValue = 0);
int64_t get_int64_attribute(const HVNodePtr& node, WStringRef name, int64_t defaultValue = 0);
// The low and the high half of an unsigned 64-bit number.
std::pair<uint32_t, uint32_t> get_pair_attribute(const HVNodePtr& node, WStringRef name, uint32_t defaultLow = 0,
                                                 uint32_t defaultHigh = 0);
// Both return false, and leave the value unchanged, when the node has no such text or number.
bool read_text_attribute(const HVNodePtr& node, WStringRef name, std::wstring& text);
bool try_get_ulong_attribute(const HVNodePtr& node, WStringRef name, uint32_t& value);
void set_int_attribute_text(HVNodePtr& node, WStringRef name, int32_t value); // as a decimal text

// Reads a list of flag names as ParseFlagSet does, with a table of its own.
using FlagParser = bool (*)(std::wstring_view text, uint32_t& value);

// Returns false, and leaves the flags unchanged, when the attribute is absent. A value that the parser rejects is read
// as a number, or as 0.
bool read_flags_attribute(const HVNodePtr& node, WStringRef name, FlagParser parser, uint32_t& flags);
bool read_flags_attribute(const HVNodePtr& node, WStringRef name, FlagNameTable table, uint32_t& flags);
// The names of the bits that are set, from the lowest upwards: "left,top". Names for several bits are never used.
std::wstring flags_to_text(uint32_t flags, FlagNameTable table);

// An attribute of any stored type.
struct TypedAttribute {
    uint16_t type = HVValueType::Empty;
    std::wstring text;            // for the two text types
    std::vector<std::byte> bytes; // for all other types
    int32_t number = 0;           // of a text: its leading number, also hexadecimal or octal

    bool is_text() const { return type == HVValueType::Utf8String || type == HVValueType::Utf16String; }
    bool is_empty() const { return text.empty() && bytes.empty(); }
};
// Returns false when the attribute is absent or empty. The caller may reuse `value` to save allocations.
bool read_typed_attribute(const HVNodePtr& node, WStringRef name, TypedAttribute& value);

// Every decimal number of the text. Any other character separates, and a minus counts wherever it stands: "5-3" is -53.
std::vector<int32_t> parse_int_list(std::wstring_view text);
// The same for fields in fixed places: "1,,2" is 1, 0, 2. Returns E_FAIL when there are more fields than values.
HRESULT parse_int_fields(std::wstring_view text, std::span<int32_t> values);

// These three limit their results to MaximumCoordinate.
RECT parse_rect(std::wstring_view text);   // "left,top,right,bottom"; missing fields are 0
POINT parse_point(std::wstring_view text); // "x,y"; (0, 0) with fewer than two numbers
SIZE parse_size(std::wstring_view text);

std::wstring format_rect(const RECT& rect); // "left,top,width,height"

COLORREF parse_color(std::wstring_view text, COLORREF defaultColor); // "#RRGGBB" or "red,green,blue"

enum class FontUnit { Pixels = 1, Points = 2 }; // "px", "pt"

// Removes the ending "pt" or "px" from the text and stores its unit. Returns false when there is no such ending.
bool take_font_unit(std::wstring_view& text, FontUnit& unit);
// The height of a font. A size in "pt" is taken as it is; one in "px" is scaled by 96/72. `unit` applies to a text that
// names none.
int32_t parse_font_size(std::wstring_view text, FontUnit unit);

std::wstring join_strings(std::span<const std::wstring> parts, std::wstring_view separator);

// True when the tag is the whole type or one of its dot-separated parts: "myform.edit" contains "edit".
bool dotted_name_contains(std::wstring_view type, std::wstring_view tag);

} // namespace ZRILibrary
