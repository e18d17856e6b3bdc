// Laying out the items of a control, in the room that its scroll bars leave.

#include "common/zri/app/window_relations.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_control.h"

namespace ZRILibrary {
namespace {

ZRItemLayout designed_as(const RECT& rect)
{
    ZRItemLayout block;
    block.rect = rect;
    return block;
}

// Client area and scroll bars together. A window's items count from its corner.
RECT full_view_of(const ZriControlBase& control)
{
    if (!control.is_window())
        return control.get_rect();
    RECT rect = control.get_window_rect();
    if (IsRectEmpty(&rect))
        GetWindowRect(control.get_hwnd(), &rect);
    return rect_at({}, rect_size(rect));
}

struct ScrollView {
    RECT rect{};
    bool needs_vertical_bar = false;
    bool needs_horizontal_bar = false;
};

// Each bar takes room, which can change the extent of the items and make the other bar necessary.
ScrollView fit_scrollbars(const RECT& fullView, SIZE thickness, RECT extent,
                          const std::function<RECT(const RECT& view)>& measure, bool measureAgain)
{
    ScrollView view{.rect = fullView};
    const auto addVerticalBarIfNeeded = [&] {
        if (view.needs_vertical_bar || rect_height(extent) <= std::max(rect_height(view.rect), 0))
            return;
        view.needs_vertical_bar = true;
        view.rect.right -= thickness.cx;
    };

    addVerticalBarIfNeeded();
    if (measureAgain || view.needs_vertical_bar)
        extent = measure(view.rect);
    if (rect_width(extent) > std::max(rect_width(view.rect), 0)) {
        view.needs_horizontal_bar = true;
        view.rect.bottom -= thickness.cy;
        if (!view.needs_vertical_bar)
            extent = measure(view.rect);
        addVerticalBarIfNeeded();
    }
    return view;
}

// Returns whether that is a change.
bool show_layer_item(ZriControlBase& control, const ItemPtr& item, bool visible)
{
    if (!item || item->is_visible() == visible)
        return false;
    control.set_item_visible_state(item, visible);
    return true;
}

} // namespace

RECT ZriControlBase::layout_items()
{
    return get_items()->arrange(m_scroll.view_rect, designed_as(m_scroll.view_rect));
}

RECT ZriControlBase::calc_layout(const RECT& rect, const RECT& sizeHint)
{
    const ItemListPtr items = get_items();
    items->arrange(rect, designed_as(sizeHint));
    return items->get_content_rect();
}

RECT ZriControlBase::calc_layout_for(const RECT& rect)
{
    return calc_layout(rect, rect);
}

RECT ZriControlBase::calc_layout_rect(const RECT& rect, const RECT& sizeHint)
{
    return get_items()->measure(rect, designed_as(sizeHint));
}

RECT ZriControlBase::calc_layout_bounds(const RECT& rect)
{
    return calc_layout_rect(rect, rect);
}

void ZriControlBase::update_layout(bool full)
{
    if (full)
        update_scroll_view(false);
    else
        layout_items();
}

bool ZriControlBase::update_scroll_view(bool keep)
{
    const bool barsChanged = fit_scroll_view(keep);
    if (barsChanged && is_window())
        recalculate_frame(get_hwnd()); // the client area is what the bars leave
    return is_window() || m_scroll.layer;
}

bool ZriControlBase::fit_scroll_view(bool keep)
{
    const RECT fullView = full_view_of(*this);
    const RECT canvas = get_items()->get_background().rect;
    const bool hasCanvas = rect_width(canvas) || rect_height(canvas);
    const ItemListPtr layer = m_scroll.layer;

    // Without bars the view is the same whatever the items need, so they are not measured.
    ScrollView view{.rect = fullView};
    if (layer) {
        const auto measure = [&](const RECT& rect) {
            if (keep)
                return canvas;
            return hasCanvas ? calc_layout_rect(rect, canvas) : calc_layout_bounds(rect);
        };
        const SIZE thickness =
            m_scroll.overlay ? SIZE{} : SIZE{get_scrollbar_thickness(SB_VERT), get_scrollbar_thickness(SB_HORZ)};
        view = fit_scrollbars(fullView, thickness, hasCanvas ? canvas : measure(fullView), measure, hasCanvas);
    }

    m_scroll.view_rect = view.rect;
    if (hasCanvas)
        calc_layout(view.rect, canvas);
    else
        calc_layout_for(view.rect);

    bool barsChanged = false;
    if (layer) {
        for (const int bar : {SB_VERT, SB_HORZ}) {
            const bool needed = bar == SB_VERT ? view.needs_vertical_bar : view.needs_horizontal_bar;
            barsChanged |= show_layer_item(*this, m_scroll.bar_item(bar), needed);
            show_layer_item(*this, m_scroll.placeholder_item(bar), !needed);
        }
        layer->arrange(fullView, designed_as(fullView));
    }
    update_scroll_size();
    return barsChanged;
}

} // namespace ZRILibrary
