#include "common/zri/painting/item_drawing.h"

#include "common/zri/graphics/image_drawing.h"
#include "common/zri/items/item_props.h"
#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

namespace {

constexpr COLORREF MissingImageColor = RGB(255, 0, 0);

COLORREF color_of(const ZRItemProps& props, COLORREF color)
{
    return color == CLR_INVALID ? props.color : color;
}

} // namespace

void draw_item_frame(HDC dc, const ZRItemProps& props, COLORREF color)
{
    draw_rect_frame(dc, props.rect, color_of(props, color), props.frame_width, props.transparency);
}

void draw_item_ellipse_frame(HDC dc, const ZRItemProps& props, COLORREF color)
{
    draw_ellipse_frame(dc, props.rect, color_of(props, color), props.frame_width, props.transparency);
}

void fill_item_ellipse(HDC dc, const ZRItemProps& props, COLORREF color)
{
    fill_ellipse(dc, props.rect, color_of(props, color), props.transparency);
}

void draw_item_text(HDC dc, const RECT& rect, const ZRItemProps& props)
{
    draw_text(dc, rect, props.text, props.font, props.color, props.text_options);
}

void draw_item_image_or_label(HDC dc, const ZRItemProps& props)
{
    if (props.image) {
        draw_image_holder(dc, *props.image, {props.rect, props.scale, props.clip, props.transparency, props.angle});
    } else if (is_named_picture(props)) {
        draw_item_frame(dc, props, MissingImageColor);
        draw_text(dc, props.rect, props.text, props.font, props.color, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
}

bool is_named_picture(const ZRItemProps& props)
{
    return props.item_class & ItemClass::picture && !props.text.empty();
}

RECT item_rect_at(const RECT& rect, const ZRItemProps& props)
{
    return shifted_rect(rect, props.rect.left, props.rect.top);
}

} // namespace ZRILibrary
