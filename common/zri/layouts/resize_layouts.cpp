#include "common/zri/layouts/resize_layouts.h"

namespace ZRILibrary {
namespace {

SIZE growth_of(const LayoutArea& container)
{
    return {rect_width(container.rect) - rect_width(container.designed),
            rect_height(container.rect) - rect_height(container.designed)};
}

LONG share_of(LONG growth, const LayoutItem& item, uint16_t rule, Percent share)
{
    return item.has_any(rule) ? truncate_coordinate(growth * to_percent(share) / 100) : 0;
}

} // namespace

RECT AbsoluteLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    const RECT& area = container.rect;
    RECT extent = resized_rect(area, {});
    for (LayoutItem& item : items) {
        item.rect = shifted_rect(item.rect, area.left, area.top);
        extent = union_layout_rect(extent, item.rect);
    }
    // Scrolling starts at the container's corner, so the room before the first item counts too.
    extent.left = std::min(extent.left, area.left);
    extent.top = std::min(extent.top, area.top);
    return resized_rect(extent, {rect_width(extent) ? rect_width(extent) : rect_width(area),
                                 rect_height(extent) ? rect_height(extent) : rect_height(area)});
}

void SizeLayout::prepare_items(LayoutItems items) const
{
    for (LayoutItem& item : items) {
        if (!is_skipped(type(), item))
            Layout::prepare_items({&item, 1});
    }
}

RECT SizeLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    const SIZE growth = growth_of(container);
    RECT extent{};
    for (LayoutItem& item : items) {
        if (is_skipped(type(), item))
            continue;
        item.rect.right += share_of(growth.cx, item, layout_flag::size_x, item.block->size_x);
        item.rect.bottom += share_of(growth.cy, item, layout_flag::size_y, item.block->size_y);
        item.rect = clamp_layout_size(item.rect, item.block->min, item.block->max);
        extent = union_layout_rect(extent, item.rect);
    }
    return extent;
}

RECT MoveLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    const SIZE growth = growth_of(container);
    RECT extent{};
    for (LayoutItem& item : items) {
        if (is_skipped(type(), item))
            continue;
        item.rect = shifted_rect(item.rect, share_of(growth.cx, item, layout_flag::move_x, item.block->move_x),
                                 share_of(growth.cy, item, layout_flag::move_y, item.block->move_y));
        extent = union_layout_rect(extent, item.rect);
    }
    return extent;
}

} // namespace ZRILibrary
