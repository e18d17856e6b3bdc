// What both kinds of paint context share: the walk over the items, the focus frame and the drawing state.

#include "common/zri/painting/paint_context.h"

#include "common/zri/items/animation.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/painting/painted_area.h"
#include "platform/window.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr COLORREF FocusColor = RGB(255, 182, 0);
constexpr COLORREF FocusInnerColor = RGB(255, 255, 255);

// False when either is empty. Inline, unlike IntersectRect: it runs for every row of a long list.
bool overlap(const RECT& first, const RECT& second)
{
    return std::max(first.top, second.top) < std::min(first.bottom, second.bottom) &&
           std::max(first.left, second.left) < std::min(first.right, second.right);
}

RECT clip_box(HDC dc)
{
    RECT box{};
    GetClipBox(dc, &box);
    return box;
}

} // namespace

std::shared_ptr<PaintContext> PaintContext::get_context(PaintKind kind)
{
    return kind == m_kind ? shared_from_this() : create_paint_context(kind, m_dc);
}

void PaintContext::paint_items(const ZRItemList* items, bool recursive)
{
    if (!items)
        return;
    const RECT area = clip_box(m_dc);
    // By index, and with a reference to the item: the hooks of a hosted control may change the list.
    for (size_t index = 0; index < items->size(); ++index) {
        const ItemPtr& candidate = items->items()[index];
        if (!candidate->is_visible() || !(overlap(area, candidate->rect()) || overlap(area, painted_area(candidate))))
            continue;
        const ItemPtr item = items->at(index);
        if (!item->has_window())
            paint_item(*item, recursive);
        if (item == m_focusedItem)
            draw_focus_frame(item->props);
    }
}

void PaintContext::paint_item(const ZRItem& item, bool recursive)
{
    draw_props(item.props);
    if (!recursive || (!item.window_control && !item.children))
        return;
    const PaintStateGuard clipped =
        item.props.clip ? clip(item.props.rect, RGN_AND, item.props.ellipse) : PaintStateGuard();
    if (const ControlPtr control = item.window_control)
        paint_child_control(*control);
    else
        paint_items(ItemListPtr(item.children).get());
}

void PaintContext::paint_child_control(ZriControlBase& control)
{
    {
        const POINT scroll = hosted::get_scroll_offset(control);
        const PaintStateGuard scrolled = offset_origin(-scroll.x, -scroll.y);
        hosted::paint_content(control, *this);
    }
    hosted::paint_scrollbar_layer(control, *this);
}

void PaintContext::draw_props(const ZRItemProps& props)
{
    if (!zri::animation::is_animated(props)) {
        draw_by_class(props);
        return;
    }
    ZRItemProps current = props;
    zri::animation::apply_animated_values(props, current);
    draw_by_class(current);
}

void PaintContext::draw_by_class(const ZRItemProps& props)
{
    if (props.item_class & ItemClass::shape)
        draw_shape(props);
    if (props.item_class & ItemClass::frame)
        draw_frame(props);
    if (props.item_class & ItemClass::picture || props.image)
        draw_picture(props);
    if (props.item_class & ItemClass::text)
        draw_text(props);
}

void PaintContext::draw_focus_frame(const ZRItemProps& props)
{
    ZRItemProps frame;
    frame.ellipse = props.ellipse;
    frame.transparency = props.transparency;
    const auto drawRing = [&](const RECT& inset, uint8_t width, COLORREF color) {
        frame.rect = deflated_rect(focus_frame_bounds(props), inset);
        frame.frame_width = width;
        frame.color = color;
        draw_frame(frame);
    };
    drawRing({1, 1, 0, 0}, 2, FocusColor); // a pen of width 2 reaches one pixel to the left and up
    drawRing({2, 2, 2, 2}, 1, FocusInnerColor);
}

PaintStateGuard PaintContext::save_state()
{
    return PaintStateGuard(m_dc);
}

PaintStateGuard PaintContext::clip(const RECT& rect, int mode, bool ellipse)
{
    PaintStateGuard guard = save_state();
    if (ellipse)
        select_ellipse_clip(m_dc, rect, mode);
    else
        IntersectClipRect(m_dc, rect.left, rect.top, rect.right, rect.bottom);
    return guard;
}

PaintStateGuard PaintContext::offset_origin(int dx, int dy)
{
    if (dx == 0 && dy == 0)
        return {};
    PaintStateGuard guard = save_state();
    OffsetViewportOrgEx(m_dc, dx, dy, nullptr);
    return guard;
}

PaintStateGuard PaintContext::set_origin(int x, int y)
{
    PaintStateGuard guard = save_state();
    SetViewportOrgEx(m_dc, x, y, nullptr);
    return guard;
}

bool PaintContext::intersects_clip(const RECT& rect) const
{
    return overlap(clip_box(m_dc), rect);
}

} // namespace ZRILibrary
