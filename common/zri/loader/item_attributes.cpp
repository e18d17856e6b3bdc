#include "common/zri/loader/item_attributes.h"

#include "common/helpers/guidtext.h"
#include "common/zri/app/scoped_value.h"
#include "common/zri/graphics/fonts.h"
#include "common/zri/graphics/image_holder.h"
#include "common/zri/items/item_names.h"
#include "common/zri/loader/layout_connections.h"
#include "common/zri/loader/load_context.h"
#include "common/zri/zri_utils.h"

#include <unordered_map>

namespace ZRILibrary {

namespace {

// What the attributes of one node are written to.
struct Target {
    ZRItem& item;
    ZRItemProps& props; // the item's loaded set
    ZRItemLayout& layout;
    const ZriLoadContext& context;
    FontUnit fontUnit;
    FontDescription font{};
    std::vector<std::byte> imageBytes{};
};

using Value = const TypedAttribute&;
using Setter = void (*)(Target&, Value);

bool bit(Value value)
{
    return value.number & 1;
}

uint8_t four_bits(int32_t number)
{
    return uint8_t(number & 0xF);
}

uint8_t span(Value value)
{
    return four_bits(std::clamp(value.number, 1, 15));
}

LONG length(Value value)
{
    return clamp_coordinate(value.number);
}

uint32_t names_or_number(FlagParser parser, Value value)
{
    uint32_t flags = 0;
    return parser(value.text, flags) ? flags : uint32_t(value.number);
}

void set_class(Target& target, Value value)
{
    if (uint32_t code = 0; read_class_names(value.text, code))
        target.props.item_class = uint16_t(code);
}

void set_rect(Target& target, Value value)
{
    const auto [x, y, width, height] = parse_rect(value.text);
    target.props.rect = rect_at({x, y}, {width, height});
}

void set_focus_margin(Target& target, Value value)
{
    const LONG all = value.number;
    const RECT sides = value.text.find(L',') == value.text.npos ? RECT{all, all, all, all} : parse_rect(value.text);
    target.props.focus_margin = Margins::from_rect(sides);
}

void set_image(Target& target, Value value)
{
    target.props.text = target.context.imagesFolder + value.text;
    target.props.image = ThreadObjectRegistry().get(target.props.text);
}

void set_alignment(Target& target, Value value)
{
    read_alignment_names(value.text, target.layout.flags);
}

void add_resize_rules(Target& target, Value value)
{
    parse_resizedata(value.text, target.layout);
}

void set_margins(Target& target, Value value)
{
    target.layout.margins = Margins::from_rect(parse_rect(value.text));
}

const std::unordered_map<std::wstring_view, Setter> Setters = {
    // Place and size.
    {L"rect", set_rect},
    {L"pos", [](Target& t, Value v) { t.props.rect = rect_at(parse_point(v.text), rect_size(t.props.rect)); }},
    {L"size", [](Target& t, Value v) { t.props.rect = resized_rect(t.props.rect, parse_size(v.text)); }},
    {L"width", [](Target& t, Value v) { t.props.rect.right = t.props.rect.left + length(v); }},
    {L"height", [](Target& t, Value v) { t.props.rect.bottom = t.props.rect.top + length(v); }},
    {L"min_size", [](Target& t, Value v) { t.layout.min = parse_size(v.text); }},
    {L"min_width", [](Target& t, Value v) { t.layout.min.cx = length(v); }},
    {L"min_height", [](Target& t, Value v) { t.layout.min.cy = length(v); }},
    {L"max_size", [](Target& t, Value v) { t.layout.max = parse_size(v.text); }},
    {L"max_width", [](Target& t, Value v) { t.layout.max.cx = length(v); }},
    {L"max_height", [](Target& t, Value v) { t.layout.max.cy = length(v); }},
    {L"calc_size", [](Target& t, Value v) { t.item.calc_width = t.item.calc_height = bit(v); }},
    {L"calc_width", [](Target& t, Value v) { t.item.calc_width = bit(v); }},
    {L"calc_height", [](Target& t, Value v) { t.item.calc_height = bit(v); }},

    // What the parent's layout reads.
    {L"alignment", set_alignment},
    {L"resizedata", add_resize_rules},
    {L"margins", set_margins},
    {L"layout.item.alignment", set_alignment},
    {L"layout.item.resizedata", add_resize_rules},
    {L"layout.item.margins", set_margins},
    {L"layout.item.flags", [](Target& t, Value v) { t.layout.flags = uint16_t(v.number); }},
    {L"layout.item.row_span", [](Target& t, Value v) { t.layout.row_span = span(v); }},
    {L"layout.item.col_span", [](Target& t, Value v) { t.layout.col_span = span(v); }},
    {L"layout.item.stretch", [](Target& t, Value v) { t.layout.hstretch = t.layout.vstretch = four_bits(v.number); }},
    {L"layout.item.hstretch", [](Target& t, Value v) { t.layout.hstretch = four_bits(v.number); }},
    {L"layout.item.vstretch", [](Target& t, Value v) { t.layout.vstretch = four_bits(v.number); }},

    // Look.
    {L"class", set_class},
    {L"value", [](Target& t, Value v) { t.props.text = v.text; }},
    {L"text_options", [](Target& t, Value v) { t.props.text_options = names_or_number(read_text_options, v); }},
    {L"color", [](Target& t, Value v) { t.props.color = parse_color(v.text, RGB(0xFF, 0xFF, 0xFF)); }},
    {L"transparency", [](Target& t, Value v) { t.props.transparency = uint8_t(v.number); }},
    {L"image", set_image},
    {L"value_bin", [](Target& t, Value v) { t.imageBytes = v.bytes; }},
    {L"angle", [](Target& t, Value v) { t.props.angle = int16_t(v.number); }},
    {L"scale", [](Target& t, Value v) { t.props.scale = bit(v); }},
    {L"clip", [](Target& t, Value v) { t.props.clip = bit(v); }},
    {L"ellipse", [](Target& t, Value v) { t.props.ellipse = bit(v); }},
    {L"frame_width", [](Target& t, Value v) { t.props.frame_width = four_bits(v.number); }},
    {L"focus_margin", set_focus_margin},

    // Font. Without "font_name" the others have no effect.
    {L"font_name", [](Target& t, Value v) { t.font.face_name = v.text; }},
    {L"font_size", [](Target& t, Value v) { t.font.height = -parse_font_size(v.text, t.fontUnit); }},
    {L"font_bold", [](Target& t, Value v) { t.font.weight = v.number ? v.number : t.font.weight; }},
    {L"font_quality", [](Target& t, Value v) { t.font.quality = v.number ? v.number : t.font.quality; }},
    {L"font_angle", [](Target& t, Value v) { t.font.escapement = v.number; }},
    {L"font_italic", [](Target& t, Value v) { t.font.italic = v.number; }},
    {L"font_underscore", [](Target& t, Value v) { t.font.underline = v.number; }},
    {L"font_strike_out", [](Target& t, Value v) { t.font.strike_out = v.number; }},

    // State and behaviour.
    {L"visible", [](Target& t, Value v) { t.item.set_raw_state(ZRItemState::visible, bit(v)); }},
    {L"disable", [](Target& t, Value v) { t.item.set_raw_state(ZRItemState::disable, bit(v)); }},
    {L"pressed", [](Target& t, Value v) { t.item.set_raw_state(ZRItemState::pressed, bit(v)); }},
    {L"active", [](Target& t, Value v) { t.item.active = bit(v); }},
    {L"key", [](Target& t, Value v) { t.item.key = uint8_t(v.number); }},
    {L"groupid", [](Target& t, Value v) { t.item.groupid = uint8_t(v.number); }},
    {L"hover_target", [](Target& t, Value v) { t.item.hover_target = v.text; }},
    {L"drag", [](Target& t, Value v) { t.item.drag_drop |= uint8_t(names_or_number(read_drag_kinds, v)); }},
    {L"drop", [](Target& t, Value v) { t.item.drag_drop |= uint8_t(names_or_number(read_drop_kinds, v)); }},
    {L"copy_options",
     [](Target& t, Value v) { t.item.copy_options = uint16_t(names_or_number(read_copy_options, v)); }},
    {L"animation", [](Target& t, Value v) { t.item.animation = uint16_t(names_or_number(read_copy_options, v)); }},
    {L"framedelay", [](Target& t, Value v) { t.item.framedelay = int16_t(v.number); }},
    {L"flags", [](Target& t, Value v) { t.props.flags = v.number; }},
    {L"customdata", [](Target& t, Value v) { t.item.customdata = v.text; }},
    {L"data_required", [](Target& t, Value v) { t.item.data_required = bit(v); }},
};

void apply_each_attribute(const HVNodePtr& node, const ItemPtr& item, Target& target)
{
    TypedAttribute value;
    for (const std::wstring& name : node.GetAttributeNames()) {
        if (!read_typed_attribute(node, name, value))
            continue;
        if (const auto setter = Setters.find(name); setter != Setters.end()) {
            const ScopedValue attribute(CurrentFlagSource.attribute, name.c_str());
            // A number may stand where a text is expected: "font_size" 12.
            if (!value.is_text() && value.type != HVValueType::Binary)
                value.text = get_string_attribute(node, name);
            setter->second(target, value);
        } else if (value.text.starts_with(ActionPrefix)) {
            if (connect_action_attribute(target.context, item, name, value.text) && name == L"onclick")
                item->active = true;
        }
    }
}

void set_binary_image(const ItemPtr& item, std::span<const std::byte> bytes)
{
    ZRItemProps& props = item->loaded_props;
    if (bytes.empty() || props.item_class != ItemClass::picture || props.image)
        return;
    const auto image = std::make_shared<ImageHolder>();
    if (!image->load(bytes, true))
        return;
    props.image = image;
    if (props.text.empty())
        props.text = NewGuidString();
    else
        ThreadObjectRegistry().insert(props.text, image); // other items may show it by this name
}

// A margin only has an effect at a side that the item is aligned to.
void align_to_margins(ZRItemLayout& layout)
{
    if ((layout.margins.left || layout.margins.right) && !(layout.flags & layout_flag::hcenter))
        layout.flags |= layout_flag::left;
    if ((layout.margins.top || layout.margins.bottom) && !(layout.flags & layout_flag::vcenter))
        layout.flags |= layout_flag::top;
}

} // namespace

void apply_attributes(const HVNodePtr& node, const ItemPtr& item, const ZriLoadContext& context, FontUnit fontUnit)
{
    item->name = node.GetName();
    item->copy_options = CopyOption::full;
    ZRItemProps& props = item->loaded_props;
    Target target{*item, props, item->layout, context, fontUnit};
    apply_each_attribute(node, item, target);

    if (!target.font.face_name.empty())
        props.font = ThreadCacheScope().get_font(target.font);
    set_binary_image(item, target.imageBytes);
    if (props.angle != 0 && props.image)
        props.image->convert_to_gdiplus();
    align_to_margins(item->layout);
    item->props = props; // with the default values, which override those of a template too
    item->layout.rect = item->rect();
}

} // namespace ZRILibrary
