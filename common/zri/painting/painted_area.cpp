#include "common/zri/painting/painted_area.h"

#include "common/zri/graphics/image_holder.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/painting/item_drawing.h"
#include "common/zri/zri_utils.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr LONG default_font_height = 12;

RECT grown_rect(const RECT& rect, LONG dx, LONG dy)
{
    return inflated_rect(rect, {dx, dy, dx, dy});
}

bool is_empty(const RECT& rect)
{
    return rect.left >= rect.right || rect.top >= rect.bottom;
}

// Inline, unlike UnionRect: a repaint asks for every item in the window.
void add_area(RECT& area, const RECT& part)
{
    if (is_empty(area))
        area = part;
    else if (!is_empty(part))
        area = {std::min(area.left, part.left), std::min(area.top, part.top), std::max(area.right, part.right),
                std::max(area.bottom, part.bottom)};
}

// A text is cut at the rectangle unless it has DT_NOCLIP or fits in. Its letters may reach a little beyond their
// widths, though not beyond their line. The lines of a turned font start anywhere in the rectangle.
RECT text_area(const ItemPtr& item)
{
    const ZRItemProps& props = item->props;
    if (props.text.empty())
        return props.rect;
    LOGFONTW font{};
    GetObjectW(props.font, sizeof font, &font);
    const LONG overhang = std::max(std::abs(font.lfHeight), default_font_height) / 3;
    if (!font.lfEscapement && !(props.text_options & DT_NOCLIP))
        return grown_rect(props.rect, overhang, 0);
    const SIZE text = measure_item_text(item, nullptr);
    if (font.lfEscapement)
        return grown_rect(props.rect, text.cx + text.cy, text.cx + text.cy);
    return grown_rect(props.rect, overhang + std::max<LONG>(text.cx - props.width(), 0),
                      std::max<LONG>(text.cy - props.height(), 0));
}

RECT own_area(const ItemPtr& item)
{
    const ZRItemProps& props = item->props;
    RECT area = focus_frame_bounds(props);
    if (item->has_class(ItemClass::frame) || is_named_picture(props))
        add_area(area, grown_rect(props.rect, props.frame_width / 2, props.frame_width / 2)); // centred on the edge
    if (props.image && !props.scale)
        add_area(area, rect_at(item->get_pos(), {props.image->width(), props.image->height()}));
    if (item->has_class(ItemClass::text) || (is_named_picture(props) && !props.image))
        add_area(area, text_area(item));
    return area;
}

RECT area_below(const ZRItem& item)
{
    RECT area{};
    for (const ItemPtr& child : *item.children)
        if (child->is_visible())
            add_area(area, painted_area(child));
    if (const ControlPtr& control = item.window_control) {
        const POINT scroll = hosted::get_scroll_offset(*control);
        area = shifted_rect(area, -scroll.x, -scroll.y);
    }
    return area;
}

} // namespace

RECT painted_area(const ItemPtr& item)
{
    if (is_empty(item->rect()))
        return {};
    RECT area = own_area(item);
    const bool isConfined = item->props.clip || item->has_window(); // a window paints its items itself
    if (item->children && !isConfined)
        add_area(area, area_below(*item));
    return area;
}

RECT focus_frame_bounds(const ZRItemProps& props)
{
    return inflated_rect(props.rect, props.focus_margin.to_rect());
}

} // namespace ZRILibrary
