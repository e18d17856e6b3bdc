#include "common/zri/layouts/align_layout.h"

#include "common/zri/layouts/layout_axis.h"

namespace ZRILibrary {
namespace {

// Of several flags on a fixed item, the far side wins over the centre, and the centre over the near side.
void pin(LayoutItem& item, const RECT& area, const LayoutAxis& axis, LONG length)
{
    if (item.has_any(axis.end_flag))
        axis.move_to(item.rect, area.*axis.end - length);
    else if (item.has_any(axis.center_flag))
        axis.move_to(item.rect, area.*axis.start + (axis.length(area) - length) / 2);
    else if (item.has_any(axis.start_flag))
        axis.move_to(item.rect, area.*axis.start);
}

void align_as_designed(LayoutItem& item, const RECT& area, const LayoutAxis& axis)
{
    if (item.has_any(axis.fixed_flag)) {
        pin(item, area, axis, axis.length(item.block->rect));
    } else if (item.has_all(axis.both_sides())) {
        item.rect.*axis.start = area.*axis.start;
        item.rect.*axis.end = area.*axis.end;
    }
}

// Measuring has changed the length by which the item was aligned.
void align_as_measured(LayoutItem& item, const RECT& area, const LayoutAxis& axis)
{
    if (!(item.*axis.calculated))
        return;
    const int flags = item.flags & (axis.both_sides() | axis.center_flag);
    if (flags == axis.start_flag || flags == axis.end_flag || flags == axis.center_flag) {
        pin(item, area, axis, axis.length(item.rect));
    } else if (flags) {
        const RECT margins = item.block->margins.to_rect();
        item.rect.*axis.start += margins.*axis.start;
        item.rect.*axis.end -= margins.*axis.end;
    }
}

} // namespace

void align_item(LayoutItem& item, const RECT& area)
{
    const ZRItemLayout& block = *item.block;
    const RECT inner = normalize_layout_rect(deflated_rect(area, block.margins.to_rect()));
    align_as_designed(item, inner, horizontal_axis);
    align_as_designed(item, inner, vertical_axis);

    item.rect = resized_rect(item.rect, item.natural_size(item.rect));
    if (item.has_any(layout_flag::alignment)) {
        align_as_measured(item, inner, horizontal_axis);
        align_as_measured(item, inner, vertical_axis);
        item.rect = normalize_layout_rect(item.rect);
    }

    if (!item.visible)
        return;
    if (block.min.cx) // this one applies to an unset width too
        item.rect.right = item.rect.left + std::max(block.min.cx, rect_width(item.rect));
    item.rect = clamp_layout_size(item.rect, block.min, block.max);
}

RECT AlignLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    RECT extent{};
    for (LayoutItem& item : items) {
        if (is_skipped(type(), item))
            continue;
        align_item(item, container.rect);
        extent = union_layout_rect(extent, item.rect);
    }
    return extent;
}

} // namespace ZRILibrary
