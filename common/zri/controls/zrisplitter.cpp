#include "common/zri/controls/zrisplitter.h"

#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/layouts/layout_axis.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/markup/orientation.h"

namespace ZRILibrary {
namespace {

const ClassSlots<CZriSplitter> slots{L"CZriSplitter", make_slot<&CZriSplitter::SetItemMinSize>(L"SetItemMinSize")};

uint16_t stretch_factor(LONG length)
{
    return uint16_t(std::clamp(length, 0, 0xFFFF));
}

} // namespace

bool CZriSplitter::load_own_layout(const HVNodePtr& node, ZriLoader& /*loader*/)
{
    if (const HVNodePtr items = get_items_node(node)) {
        for (const HVNodePtr& child : items.GetChildren())
            if (uint32_t size = 0;
                is_item_node(child) && try_get_ulong_attribute(child, L"splitter.item.min_size", size))
                m_minimumSizes[child.GetName()] = clamp_coordinate(int32_t(size));
    }
    return false;
}

bool CZriSplitter::on_init()
{
    m_horizontal = get_orientation(get_control_props(), OrientationHorizontal) == OrientationHorizontal;
    return ZriControl::on_init();
}

void CZriSplitter::SetItemMinSize(const std::wstring& name, int32_t size)
{
    m_minimumSizes[name] = clamp_coordinate(size);
    relayout();
}

void CZriSplitter::set_rect(const RECT& rect, bool update)
{
    const ControlPtr self = safe_shared_from_this();
    ZriControl::set_rect(rect, update);
    if (is_initialized() && !IsRectEmpty(&rect))
        relayout();
}

// --- Handles and panes

const LayoutAxis& CZriSplitter::axis() const
{
    return m_horizontal ? horizontal_axis : vertical_axis;
}

bool CZriSplitter::is_handle(const ItemPtr& item) const
{
    return item && item->name.starts_with(L"splitter_handle") && get_items()->index_of(item) >= 0;
}

bool CZriSplitter::is_inside_handle(const ItemPtr& item) const
{
    const ItemPtr top = get_items()->find_top_level(item);
    return top != item && is_handle(top);
}

bool CZriSplitter::is_collapsed(const ItemPtr& item) const
{
    return std::ranges::any_of(m_collapsed, [&](const ItemWeakPtr& pane) { return pane.lock() == item; });
}

void CZriSplitter::set_collapsed(const ItemPtr& item, bool collapsed)
{
    std::erase_if(m_collapsed, [&](const ItemWeakPtr& pane) { return pane.expired() || pane.lock() == item; });
    if (collapsed)
        m_collapsed.push_back(item);
    if (item->is_visible() == collapsed)
        item->set_visible(!collapsed);
}

// How far a hidden pane could reach: to the next visible item on that side, or to the control's margin.
LONG CZriSplitter::edge_of_room(int paneIndex, bool after) const
{
    const ZRItemList& items = *get_items_ptr();
    const int direction = after ? 1 : -1;
    for (int index = paneIndex + direction; const ItemPtr item = items.at(size_t(index)); index += direction)
        if (item->is_visible())
            return item->rect().*(after ? axis().start : axis().end) - direction * items.get_layout()->get_spacing();
    return deflated_rect(get_rect(), items.get_layout()->margins_rect()).*(after ? axis().end : axis().start);
}

CZriSplitter::Pane CZriSplitter::pane_beside(const ItemPtr& handle, bool after) const
{
    const ZRItemList& items = *get_items_ptr();
    const int index = items.index_of(handle) + (after ? 1 : -1);
    const ItemPtr item = items.at(size_t(index));
    if (item && item->is_visible()) {
        const RECT& pane = item->rect();
        if (!after)
            return {item, pane.*axis().start, handle->rect().*axis().start - pane.*axis().end};
        const LONG bound = get_rect().*axis().end;
        return {item, bound ? std::min(bound, pane.*axis().end) : pane.*axis().end,
                pane.*axis().start - handle->rect().*axis().end};
    }
    // Layouts do not place a hidden item, so its rectangle says nothing.
    if (item && handle == m_draggedHandle && is_collapsed(item))
        return {item, edge_of_room(index, after), items.get_layout()->get_spacing()};
    return {};
}

bool CZriSplitter::has_own_position(const ZRItem& item) const
{
    return item.layout.rect.*axis().start > 0;
}

// A row or a column shares out the room that its sized items leave, by stretch factors. An item whose factor is its
// length keeps that length, and all grow alike when the splitter does.
void CZriSplitter::hold_lengths() const
{
    const ZRItemList& items = *get_items_ptr();
    const LONG fairShare = axis().length(get_rect()) / LONG(items.size()); // for a pane that has not been shown yet
    for (const ItemPtr& item : items) {
        const LONG length = axis().length(item->rect());
        item->layout.*axis().stretch = stretch_factor(item->is_visible() || length > 0 ? length : fairShare);
    }
    items.get_layout()->set_stretch({}); // they would replace the factors of the items
}

// Changes what the layout works from, so that every later pass gives the same result. A sized item changes by as much
// as its rectangle must change: a resize rule may have made that longer than the size in the design.
void CZriSplitter::place_item(ZRItem& item, LONG start, LONG length) const
{
    RECT& designed = item.layout.rect;
    item.layout.*axis().stretch = stretch_factor(length);
    if (const LONG designedLength = axis().length(designed); designedLength > 0) {
        const LONG wanted = limit_coordinate(int64_t(designedLength) + length - axis().length(item.rect()));
        designed.*axis().end = designed.*axis().start + std::max(wanted, 1);
    }
    if (has_own_position(item))
        axis().move_to(designed, std::max(designed.*axis().start + start - item.rect().*axis().start, 1));
}

// `position` is the wanted leading edge. When both minimum sizes cannot be kept, the pane after the handle wins.
void CZriSplitter::move_handle(const ItemPtr& handle, LONG position)
{
    const Pane before = pane_beside(handle, false);
    const Pane after = pane_beside(handle, true);
    if (!before.item || !after.item)
        return;
    const LONG thickness = axis().length(handle->rect());
    const LONG first = before.outerEdge + before.gap; // where the handle leaves the pane before it no room
    const LONG last = after.outerEdge - after.gap - thickness;
    if (const auto minimum = m_minimumSizes.find(before.item->name); minimum != m_minimumSizes.end())
        position = std::max(position, first + minimum->second);
    if (const auto minimum = m_minimumSizes.find(after.item->name); minimum != m_minimumSizes.end())
        position = std::min(position, last - minimum->second);

    const bool closesBefore = position <= first;
    const bool closesAfter = position >= last;
    const bool closes = closesBefore || closesAfter;
    if (handle == m_draggedHandle) {
        set_collapsed(before.item, closesBefore);
        set_collapsed(after.item, closesAfter);
    } else if (closes ||
               (position == handle->rect().*axis().start && after.outerEdge == after.item->rect().*axis().end)) {
        return;
    }

    // When a pane closes, the other takes the whole room, but items with positions of their own stay where they are.
    if (!closes || !has_own_position(*handle)) {
        if (closesBefore)
            position = before.outerEdge;
        else if (closesAfter)
            position = after.outerEdge - thickness;
        const LONG afterStart = position + thickness + after.gap;
        hold_lengths();
        place_item(*handle, position, thickness);
        if (!closesBefore)
            place_item(*before.item, before.outerEdge, position - first);
        if (!closesAfter)
            place_item(*after.item, afterStart, after.outerEdge - afterStart);
    }
    update_layout(true);
    RedrawWindow(get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
}

void CZriSplitter::relayout()
{
    const ControlPtr self = safe_shared_from_this();
    get_items()->for_each([&](const ItemPtr& item) {
        if (is_handle(item))
            move_handle(item, item->rect().*axis().start);
    });
}

// --- The mouse

void CZriSplitter::set_resize_cursor()
{
    set_cursor(LoadCursorW(nullptr, m_horizontal ? L"IDC_SPLITTER_HORZ" : L"IDC_SPLITTER_VERT"), true);
}

// Without a cursor of its own, the splitter lets its window show the hand over a link in a pane.
void CZriSplitter::clear_resize_cursor()
{
    if (set_cursor(nullptr, false))
        SetCursor(LoadCursorW(nullptr, IDC_ARROW));
}

// A press is not revoked when the capture is lost while the pointer is on the handle.
BOOL CZriSplitter::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                        DWORD map)
{
    if (message == WM_CAPTURECHANGED)
        m_draggedHandle.reset();
    return ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

int CZriSplitter::fire_onhover(const ItemPtr& item)
{
    if (is_handle(item) || is_inside_handle(item))
        set_resize_cursor();
    else if (!m_draggedHandle)
        clear_resize_cursor();
    return 0;
}

int CZriSplitter::fire_onhoverleave(const ItemPtr& item)
{
    if (is_handle(item) && !m_draggedHandle)
        clear_resize_cursor();
    return 0;
}

int CZriSplitter::fire_onbeforeclick(const ItemPtr& item)
{
    if (is_handle(item)) {
        m_draggedHandle = item;
        m_dragOffset = cursor_in_items(*this).*axis().coordinate - item->rect().*axis().start;
    } else if (!is_inside_handle(item)) {
        m_draggedHandle.reset();
        clear_resize_cursor();
    }
    return 0;
}

int CZriSplitter::on_drag_move(int x, int y)
{
    const ItemPtr handle = m_draggedHandle;
    if (!is_handle(handle)) {
        clear_resize_cursor();
        return 0;
    }
    move_handle(handle, client_to_items(*this, {x, y}).*axis().coordinate - m_dragOffset);
    RedrawWindow(get_hwnd(), nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);
    return EventHandled;
}

int CZriSplitter::fire_onclick(const ItemPtr& item)
{
    if (is_handle(item))
        m_draggedHandle.reset();
    return 0;
}

int CZriSplitter::fire_onclickrevoked(const ItemPtr& item)
{
    if (is_handle(item)) {
        m_draggedHandle.reset();
        clear_resize_cursor();
    }
    return 0;
}

} // namespace ZRILibrary
