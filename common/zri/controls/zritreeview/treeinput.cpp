// What the keyboard and the mouse do in a tree control, and the dragging of its rows.

#include "common/zri/app/input_messages.h"
#include "common/zri/controls/zritreeview/zritreectrl.h"
#include "common/zri/items/item_list.h"

namespace ZRILibrary {

namespace {

bool is_move(const ZriDragInfo& drag)
{
    return !(drag.keys & ZriDragInfo::ControlKey);
}

int handled_if(bool handled)
{
    return handled ? EventHandled : 0;
}

} // namespace

// --- Keyboard

BOOL CZriTreeCtrl::PreTranslateMessage(MSG* message)
{
    const HWND focused = GetFocus();
    if (message->message != WM_KEYDOWN || !is_window() || (focused != get_hwnd() && GetParent(focused) != get_hwnd()))
        return FALSE;
    if (m_cellEditor)
        return TranslateEditorKey(*message);
    if (is_key_held(VK_CONTROL) || is_key_held(VK_MENU))
        return FALSE;
    if (message->wParam == VK_F2 && m_cellEditItem && m_rows.At(GetCurrentRow()) && m_owner.CanEditRow(GetCurrentRow()))
        BeginCellEdit(GetCurrentRow(), {});
    return OnNavigationKey(message->wParam);
}

bool CZriTreeCtrl::OnNavigationKey(WPARAM key)
{
    const TreeRowData* const current = m_rows.At(GetCurrentRow());
    const bool expanded = current && current->IsExpanded();
    const bool hasChildren = current && current->HasChildren();
    const auto moveTo = [this](int32_t row) { SelectRow(m_rows.At(row) ? row : GetCurrentRow()); };
    switch (key) {
    case VK_HOME:
        moveTo(0);
        return true;
    case VK_END:
        moveTo(RowCount() - 1);
        return true;
    case VK_UP:
        moveTo(GetCurrentRow() - 1);
        return true;
    case VK_DOWN:
        moveTo(GetCurrentRow() + 1);
        return true;
    case VK_RIGHT:
        if (expanded)
            moveTo(GetCurrentRow() + 1);
        else if (hasChildren)
            m_owner.ExpandRow(GetCurrentRow(), false);
        return true;
    case VK_LEFT:
        if (expanded)
            m_owner.CollapseRow(GetCurrentRow());
        else
            moveTo(m_rows.FindParentRow(GetCurrentRow()));
        return true;
    case VK_MULTIPLY:
        if (hasChildren)
            m_owner.ExpandRow(GetCurrentRow(), true);
        return true;
    default:
        return false;
    }
}

void CZriTreeCtrl::OnKeyDown(WPARAM key)
{
    const ItemPtr current = GetRowItem(GetCurrentRow());
    if ((key == VK_RETURN || key == VK_SPACE) && current && current->is_enabled())
        m_owner.ToggleRow(GetCurrentRow());
    m_owner.OnKey(int32_t(key));
}

BOOL CZriTreeCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                        DWORD map)
{
    const ControlPtr view = m_owner.HoldView();
    if (message == WM_SETFOCUS && GetCurrentRow() == NoTreeRow)
        SetCurrentItem(0);
    else if (message == WM_KILLFOCUS)
        invalidate();
    MessageMap handlers(*this, message, result);
    handlers.On(WM_KEYDOWN, [&] { OnKeyDown(wParam); });
    return handlers.Handled() || ScrollingRows::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

// --- Mouse. A slot of the item may have removed its row, or freed the whole tree; the item then has no row.

int CZriTreeCtrl::fire_onclick(const ItemPtr& item)
{
    const int result = ScrollingRows::fire_onclick(item);
    const int32_t row = RowOfItemOrParent(item);
    if (row == NoTreeRow)
        return result;
    if (item->name == L"imgexpand" && item->is_enabled()) {
        m_owner.ToggleRow(row);
        return result | EventHandled;
    }
    SetCurrentItem(row);
    if (item == GetRowItem(row)) {
        BringIntoView(row);
        if (m_owner.OnRowClick(row))
            return result | EventHandled;
    }
    return result | handled_if(m_owner.OnItemClick(item));
}

int CZriTreeCtrl::fire_ondblclick(const ItemPtr& item)
{
    const int result = ScrollingRows::fire_ondblclick(item);
    const int32_t row = RowOfItemOrParent(item);
    if (row == NoTreeRow)
        return result;
    if (item->name != L"btn_menu")
        m_owner.OnRowDoubleClick(row);
    return result | EventHandled;
}

int CZriTreeCtrl::fire_onrightclick(const ItemPtr& item)
{
    const int result = ScrollingRows::fire_onrightclick(item);
    return result | handled_if(RowOfItemOrParent(item) != NoTreeRow && m_owner.OnItemRightClick(item));
}

// --- Drag and drop

// The row stays in its place, whichever kind of drag its template names: only a picture of it follows the pointer.
int CZriTreeCtrl::on_drag_begin(ZriDragInfo& drag)
{
    const TreeRowData* const row = m_rows.At(RowOfItemOrParent(drag.item));
    if (!row || !accepts_mouse_input())
        return 0;
    m_draggedNode = row->item.node;
    drag.source_control = weak_from_this();
    drag.item = clone_item(drag.item);
    return EventDragStarted;
}

// The node is looked up each time, because rows may come and go during the drag.
int32_t CZriTreeCtrl::DraggedRow(const ZriDragInfo& drag) const
{
    return drag.source_control.lock().get() == this ? m_rows.FindRowOfNode(m_draggedNode) : NoTreeRow;
}

int32_t CZriTreeCtrl::RowUnderDrag(const ZriDragInfo& drag)
{
    const RECT client = get_client_rect();
    if (!PtInRect(&client, drag.point) || !ScrollingRows::on_drag_over(drag))
        return NoTreeRow;
    return RowOfItemOrParent(hit_test_item(drag.point.x, drag.point.y, is_enabled_and_visible));
}

bool CZriTreeCtrl::on_drag_over(const ZriDragInfo& drag)
{
    const int32_t source = DraggedRow(drag);
    const int32_t target = RowUnderDrag(drag);
    return source != NoTreeRow && target != NoTreeRow && m_owner.CanDropRow(source, target, is_move(drag));
}

// The row that would take the drop has the hover look.
int CZriTreeCtrl::on_drag_feedback(const ZriDragInfo& drag)
{
    if (on_drag_over(drag))
        update_hover(drag.point.x, drag.point.y, false);
    else
        mouse_leave_all_hovered();
    return 0;
}

int CZriTreeCtrl::on_drop(const ZriDragInfo& drag)
{
    const ControlPtr view = m_owner.HoldView();
    return on_drag_over(drag) && m_owner.DropRow(DraggedRow(drag), RowUnderDrag(drag), is_move(drag)) ? EventDropped
                                                                                                      : 0;
}

} // namespace ZRILibrary
