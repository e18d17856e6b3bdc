// Scrolling the items of a control: its two scroll bar controls, and what follows the position of its ScrollSupport.

#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout_axis.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {
namespace {

// How far the view must move along one axis to show the item. An item that cannot fit is left where it is.
LONG shift_into_view(const RECT& item, const RECT& view, const LayoutAxis& axis)
{
    if (axis.length(item) >= axis.length(view))
        return 0;
    if (item.*axis.end > view.*axis.end)
        return item.*axis.end - view.*axis.end;
    return std::min(item.*axis.start - view.*axis.start, 0);
}

} // namespace

void ZriControlBase::create_scrollbars()
{
    if (m_scroll.layer)
        return;
    const ItemPtr root = ZRItem::make_named();
    make_loader()->load_into_item(root, L"scrollbars_layer.xml", {}, true);
    m_scroll.layer = root->children;
    for (const int index : {SB_HORZ, SB_VERT}) {
        const ItemPtr item = m_scroll.bar_item(index);
        const auto bar = item ? std::dynamic_pointer_cast<ZriScrollbar>(item->window_control) : nullptr;
        if (bar)
            bar->set_owner(this);
        m_scroll.bars[index] = bar;
    }
    if (root->children)
        init_items(root->children);
}

void ZriControlBase::update_scrollbars()
{
    if (is_window())
        recalculate_frame(get_hwnd());
    else
        update_scroll_view(false);
    update_scroll_size();
}

bool ZriControlBase::update_scroll_size()
{
    return SetScrollSize(rect_width(m_scroll.view_rect), rect_height(m_scroll.view_rect));
}

ItemPtr ZriControlBase::get_scrollbar_item(int bar) const
{
    return m_scroll.bar_item(bar);
}

int ZriControlBase::get_scrollbar_thickness(int bar) const
{
    const ItemPtr item = get_scrollbar_item(bar);
    if (!item)
        return 0;
    return bar == SB_VERT ? item->get_width() : item->get_height();
}

bool ZriControlBase::is_scrollbar_dragging() const
{
    return std::ranges::any_of(m_scroll.bars, [](const auto& reference) {
        const auto bar = reference.lock();
        return bar && bar->is_dragging();
    });
}

bool ZriControlBase::refresh_nc_scrollbars(bool children)
{
    const auto hasSize = [this](int bar) {
        const ItemPtr item = get_scrollbar_item(bar);
        return item && (item->get_layout_width() || item->get_layout_height());
    };
    const bool hasBars = hasSize(SB_VERT) || hasSize(SB_HORZ);
    if (hasBars)
        repaint_frame(get_hwnd());
    if (children) {
        for (HWND child = GetWindow(get_hwnd(), GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
            repaint_frame(child);
    }
    return hasBars;
}

bool ZriControlBase::SetScrollSize(int width, int height)
{
    if (!m_scroll.layer)
        return false;
    SetScrollSizes(rect_size(get_items()->get_content_rect()), {width, height});
    return true;
}

int ZriControlBase::SetScrollInfo(int bar, const SCROLLINFO* /*info*/, BOOL /*redraw*/)
{
    if (const auto control = m_scroll.bar(bar))
        control->show_position();
    return 0;
}

BOOL ZriControlBase::GetScrollInfo(int bar, SCROLLINFO* info)
{
    const auto control = m_scroll.bar(bar);
    if (!control || !info)
        return FALSE;
    info->nPos = control->get_position();
    info->nMax = control->get_largest_position() - 1;
    info->nPage = UINT(control->get_page());
    return TRUE;
}

int ZriControlBase::ScrollWindowEx(int /*dx*/, int /*dy*/, const RECT* /*scroll*/, const RECT* /*clip*/,
                                   HRGN /*update*/, RECT* /*updateRect*/, UINT /*flags*/)
{
    invalidate(true);
    for (const ItemPtr& item : *get_items())
        item->move_windows();
    return 0;
}

int ZriControlBase::SetScrollPos(int bar, int position, bool /*redraw*/)
{
    if (const auto control = m_scroll.bar(bar); control && m_scroll.layer)
        control->set_position(position);
    hide_popup(true);
    return 0;
}

void ZriControlBase::SetScrollPos_slot(int32_t bar, int32_t position, bool redraw)
{
    const POINT offset = GetScrollOffset();
    SetScrollOffset(bar == SB_HORZ ? position : offset.x, bar == SB_VERT ? position : offset.y, redraw);
}

void ZriControlBase::on_scrolled()
{
    const POINT offset = GetScrollOffset();
    get_items()->set_list_offset({-offset.x, -offset.y});
    if (const ItemPtr popup = get_popup_item(); popup && !is_modal_popup_window(popup->hwnd))
        hide_popup(true);
}

void ZriControlBase::set_scroll_offset_axis(int bar, int offset, bool redraw)
{
    if (bar == SB_HORZ || bar == SB_VERT)
        NoteScrollOffset(bar, offset);
    if (redraw)
        RedrawWindow(get_hwnd(), nullptr, nullptr, RDW_FRAME | RDW_ALLCHILDREN | RDW_INVALIDATE);
}

bool ZriControlBase::ensure_visible(const ItemPtr& item)
{
    if (!item)
        return false;
    const POINT offset = GetScrollOffset();
    const Margins margin = item->props.focus_margin;
    const RECT shown = shifted_rect(inflated_rect(item->rect(), {margin.left, margin.top, margin.right, margin.bottom}),
                                    -offset.x, -offset.y);
    const LONG dx = shift_into_view(shown, get_rect(), horizontal_axis);
    const LONG dy = shift_into_view(shown, get_rect(), vertical_axis);
    if (dx)
        SetScrollPos(SB_HORZ, offset.x + dx, true);
    if (dy)
        SetScrollPos(SB_VERT, offset.y + dy, true);
    return dx || dy;
}

void ZriControlBase::ensure_item_visible(const ItemPtr& item)
{
    if (!item)
        return;
    ItemPtr current = item;
    const std::vector<ItemPtr> ancestors = get_items()->ancestors(item);
    for (auto parent = ancestors.rbegin(); parent != ancestors.rend(); ++parent) {
        const ControlPtr host = (*parent)->window_control;
        if (!host)
            continue;
        host->ensure_visible(current);
        // The places inside such a host mean nothing to the controls around it.
        if (host->is_window() || host->get_scrollbar_layer())
            current = *parent;
    }
    ensure_visible(current);
}

} // namespace ZRILibrary
