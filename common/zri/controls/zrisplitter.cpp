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
        // A row moves this pane up to take the place of a collapsed one, and leaves the room behind it empty.
        const bool movedUp = index >= 2 && is_collapsed(items.at(size_t(index) - 2));
        const LONG end = movedUp ? edge_of_room(index, true) : pane.*axis().end;
        return {item, bound ? std::min(bound, end) : end, pane.*axis().start - handle->rect().*axis().end};
    }
    // Layouts do not place a hidden item, so its rectangle says nothing.
    if (item && handle == m_draggedHandle && is_collapsed(item))
        return {item, edge_of_room(index, after), items.get_layout()->get_spacing()};
    return {};
}

// Changes the item's design by as much as its rectangle must change, so that later layout passes keep the result. What
// the design leaves to the layout, a position in a row or a length that stretches, stays so.
void CZriSplitter::place_item(ZRItem& item, LONG start, LONG length) const
{
    RECT& designed = item.layout.rect;
    if (const LONG designedLength = axis().length(designed); designedLength > 0) {
        const LONG wanted = limit_coordinate(int64_t(designedLength) + length - axis().length(item.rect()));
        designed.*axis().end = designed.*axis().start + std::max(wanted, 1);
    }
    if (designed.*axis().start > 0)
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

    if (handle == m_draggedHandle) {
        set_collapsed(before.item, position <= first);
        set_collapsed(after.item, position >= last);
    } else if (position == handle->rect().*axis().start && after.outerEdge == after.item->rect().*axis().end) {
        return;
    }
    if (position > first && position < last) {
        // The layout would share the room between two stretching panes as before.
        RECT& designed = before.item->layout.rect;
        if (axis().length(designed) <= 0 && axis().length(after.item->layout.rect) <= 0)
            designed.*axis().end = designed.*axis().start + position - first;
        else
            place_item(*before.item, before.outerEdge, position - first);
        place_item(*handle, position, thickness);
        place_item(*after.item, position + thickness + after.gap, last - position);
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
