#include "common/zri/layouts/layout_item.h"

#include "common/helpers/strings.h"
#include "common/zri/markup/attributes.h"
#include "platform/window.h"

#include <cmath>
#include <cwchar>

namespace ZRILibrary {
namespace {

struct ResizeRule {
    std::wstring_view name;
    uint16_t flag;
    Percent ZRItemLayout::*share;
};

constexpr ResizeRule resize_rules[] = {
    {L"SizeX", layout_flag::size_x, &ZRItemLayout::size_x},
    {L"SizeY", layout_flag::size_y, &ZRItemLayout::size_y},
    {L"MoveX", layout_flag::move_x, &ZRItemLayout::move_x},
    {L"MoveY", layout_flag::move_y, &ZRItemLayout::move_y},
};

constexpr FlagName alignment_names[] = {
    {L"left", layout_flag::left},           {L"top", layout_flag::top},         {L"right", layout_flag::right},
    {L"bottom", layout_flag::bottom},       {L"fill", layout_flag::fill},       {L"all_sides", layout_flag::fill},
    {L"fill_free", layout_flag::fill_free}, {L"hcenter", layout_flag::hcenter}, {L"vcenter", layout_flag::vcenter},
    {L"center", layout_flag::center},
};

} // namespace

Percent from_percent(unsigned percent)
{
    return Percent(std::min(percent, 100U) * hundred_percent / 100);
}

double to_percent(Percent value)
{
    return std::round(value * 100.0 / hundred_percent * 100) / 100;
}

void parse_resizedata(std::wstring_view text, ZRItemLayout& block)
{
    for (const std::wstring& entry : SplitString(text, L",")) {
        const std::vector<std::wstring> parts = SplitString(entry, L"%");
        const bool hasValue = parts.size() == 2;
        const auto* rule = std::ranges::find(resize_rules, hasValue ? parts[0] : entry, &ResizeRule::name);
        if (rule == std::end(resize_rules))
            continue;
        block.flags |= rule->flag;
        // The percentage is a byte: 300 means 44.
        block.*rule->share =
            hasValue ? from_percent(uint8_t(std::wcstoll(parts[1].c_str(), nullptr, 10))) : hundred_percent;
    }
}

bool read_alignment_names(std::wstring_view text, uint16_t& flags)
{
    uint32_t value = 0;
    if (!ParseFlagSet(text, alignment_names, &value))
        return false;
    flags = uint16_t(value);
    return true;
}

bool Background::operator==(const Background& other) const
{
    return EqualRect(&rect, &other.rect) && image == other.image && color == other.color &&
           arrow_keys_container == other.arrow_keys_container;
}

} // namespace ZRILibrary
