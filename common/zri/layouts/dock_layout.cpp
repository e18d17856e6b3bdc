#include "common/zri/layouts/dock_layout.h"

#include "common/zri/layouts/layout_axis.h"
#include "platform/window.h"

namespace ZRILibrary {
namespace {

bool covers(const RECT& rect, const RECT& area)
{
    const auto holds = [&](LONG x, LONG y) {
        return x >= rect.left && x <= rect.right && y >= rect.top && y <= rect.bottom;
    };
    return holds(area.left, area.top) && holds(area.right, area.bottom);
}

bool meets(const RECT& rect, const RECT& area)
{
    return PtInRect(&area, {rect.left, rect.top}) || rect.bottom > area.top;
}

// Each cut moves one side of the area to the opposite side of the rectangle. Returns whether the area changed.
bool cut_start(RECT& area, const RECT& rect, const LayoutAxis& axis)
{
    if (rect.*axis.end <= 0 || rect.*axis.end >= area.*axis.end)
        return false;
    area.*axis.start = rect.*axis.end;
    return true;
}

bool cut_end(RECT& area, const RECT& rect, const LayoutAxis& axis)
{
    if (rect.*axis.start <= 0 || rect.*axis.start <= area.*axis.start)
        return false;
    area.*axis.end = rect.*axis.start;
    return true;
}

class DockState {
public:
    explicit DockState(const RECT& container) : m_container(container), m_free(container), m_fillFree(container) {}

    RECT place(const LayoutItem& item)
    {
        RECT rect{};
        dock(rect, item, vertical_axis, m_free);
        dock(rect, item, horizontal_axis, item.has_any(layout_flag::fill_free) ? m_fillFree : m_free);

        const bool coversFreeArea = covers(rect, m_free);
        if (coversFreeArea)
            give_up_free_area(rect, item);
        else
            shrink_free_area(rect);
        if (coversFreeArea || meets(rect, m_fillFree))
            shrink_fill_free_area(rect);
        return rect;
    }

private:
    void dock(RECT& rect, const LayoutItem& item, const LayoutAxis& axis, const RECT& free) const
    {
        LONG start = item.has_any(axis.start_flag) ? m_container.*axis.start : free.*axis.start;
        LONG end = item.has_any(axis.end_flag) ? m_container.*axis.end : free.*axis.end;
        if (item.has_any(axis.fixed_flag)) {
            if (item.has_any(axis.end_flag))
                start = end - axis.length(item.rect);
            else
                end = start + axis.length(item.rect);
        }
        rect.*axis.start = limit_coordinate(start);
        rect.*axis.end = limit_coordinate(end);
    }

    void shrink_free_area(const RECT& rect)
    {
        cut_start(m_free, rect, vertical_axis);
        cut_start(m_free, rect, horizontal_axis);
        cut_end(m_free, rect, vertical_axis);
        cut_end(m_free, rect, horizontal_axis);
    }

    void give_up_free_area(const RECT& rect, const LayoutItem& item)
    {
        const bool namesSomeSides = item.has_any(layout_flag::fill) && !item.has_all(layout_flag::fill);
        if (!namesSomeSides && !item.has_any(layout_flag::fill_free)) {
            m_free = rect_at({m_container.right, m_container.bottom}, {});
            return;
        }
        for (const LayoutAxis& axis : {horizontal_axis, vertical_axis}) {
            if (!item.has_any(axis.start_flag))
                m_free.*axis.end = rect.*axis.start;
            if (!item.has_any(axis.end_flag))
                m_free.*axis.start = rect.*axis.end;
        }
    }

    // Unlike the free area, this one is cut only until the rectangle is clear of it.
    void shrink_fill_free_area(const RECT& rect)
    {
        for (const auto cut : {cut_start, cut_end}) {
            for (const LayoutAxis& axis : {vertical_axis, horizontal_axis}) {
                if (cut(m_fillFree, rect, axis) && !meets(rect, m_fillFree))
                    return;
            }
        }
    }

    const RECT m_container;
    RECT m_free;
    RECT m_fillFree;
};

} // namespace

RECT DockLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    DockState state(container.rect);
    RECT extent{};
    for (LayoutItem& item : items) {
        if (is_skipped(type(), item))
            continue;
        item.rect = clamp_layout_size(state.place(item), item.block->min, item.block->max);
        extent = union_layout_rect(extent, item.rect);
    }
    return extent;
}

} // namespace ZRILibrary
