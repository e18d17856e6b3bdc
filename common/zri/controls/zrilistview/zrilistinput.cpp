// The current row and the selection of CZriListCtrl, and the mouse and keys that change them.

#include "common/zri/app/input_messages.h"
#include "common/zri/controls/zrilistview/lvcore.h"
#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

constexpr COLORREF HighlightColor = RGB(182, 223, 252);
constexpr COLORREF DisabledHighlightColor = RGB(225, 225, 225);

} // namespace

// --- The current row

void CZriListCtrl::SetCurrentRow(int32_t row)
{
    ScrollingRows::SetCurrentRow(row);
    change_kbd_focus(nullptr);
}

void CZriListCtrl::SelectRow(int32_t row, bool bringIntoView)
{
    SetCurrentRow(row);
    if (HasRow(row))
        m_selection.SetLastClicked(row);
    if (bringIntoView)
        BringIntoView(row);
}

void CZriListCtrl::GoToRow(int32_t row)
{
    SetCurrentRow(std::min(std::max(row, 0), m_rowCount - 1));
    BringIntoView(GetCurrentRow());
}

void CZriListCtrl::paint_under_items(PaintContext& context)
{
    const COLORREF color = IsWindowEnabled(get_hwnd()) ? HighlightColor : DisabledHighlightColor;
    for (const auto& [index, row] : m_rowItems) {
        if (IsHighlighted(index))
            fill_rect_solid_alpha(context.get_dc(), resized_rect(RowRect(index), {ContentWidth(), RowHeight()}), color);
    }
}

void CZriListCtrl::paint_over_items(PaintContext& context)
{
    m_owner.PaintResizeLine(context, *this);
}

// A highlighted row is painted without its hover look, which would cover the highlight.
void CZriListCtrl::visit_items(PaintContext& context)
{
    ItemPtr hovered;
    for (const auto& [index, row] : m_rowItems) {
        const ItemPtr panel = IsHighlighted(index) ? LineOf(row.item)->find_in_children(RowPanel) : nullptr;
        if (panel && panel->is_hovered())
            hovered = panel;
    }
    restore_item_look(hovered);
    ScrollingRows::visit_items(context);
    apply_item_state(hovered);
}

// --- The mouse

// Called for each item under the pointer, innermost first, until one is handled. The row's own item comes last.
int CZriListCtrl::fire_onclick(const ItemPtr& item)
{
    if (RowOfItem(item) == NoRow)
        return 0;
    if (item->name == ExpandButton) {
        OnExpandButton(RowOfItem(item));
        return EventHandled;
    }
    const int result = ScrollingRows::fire_onclick(item);
    const int32_t row = RowOfItem(item); // a slot may have moved or removed it
    if (row == NoRow)
        return result;
    SetCurrentRow(row);
    if (item == RowItem(row) && ClickRow(row, {}))
        return EventHandled;
    return m_owner.OnItemClick(item) ? EventHandled | EventNoDoubleClick : result;
}

int CZriListCtrl::fire_ondblclick(const ItemPtr& item)
{
    DoubleClickRow(RowOfItem(item), {});
    return EventHandled;
}

void CZriListCtrl::OnExpandButton(int32_t row)
{
    SetCurrentRow(row);
    if (row == m_expandedRow)
        m_owner.CollapseExpandedRow();
    else
        m_owner.ExpandRow(row);
    BringIntoView(GetCurrentRow());
}

bool CZriListCtrl::ClickRow(int32_t row, const RowInput& input)
{
    if (!HasRow(row))
        return false;
    if (m_multiSelect && is_key_held(VK_CONTROL)) {
        m_selection.ControlClick(row);
    } else if (m_multiSelect && is_key_held(VK_SHIFT)) {
        m_selection.ShiftClick(row);
    } else if (m_multiSelect) {
        m_selection.Click(row);
        m_owner.OnSelectionChanged();
    }
    return m_owner.OnRowClick(row, input);
}

void CZriListCtrl::DoubleClickRow(int32_t row, const RowInput& input)
{
    if (!HasRow(row))
        return;
    SetCurrentRow(row); // before the slots run: one may move the entry, and the current row follows it
    m_owner.OnRowDoubleClick(row, input);
    BringIntoView(GetCurrentRow());
}

// --- The keyboard

BOOL CZriListCtrl::PreTranslateMessage(MSG* message)
{
    if (message->message != WM_KEYDOWN || GetFocus() != get_hwnd())
        return FALSE;
    if (is_key_held(VK_CONTROL))
        return OnControlKey(message->wParam);
    return !is_key_held(VK_MENU) && OnNavigationKey(message->wParam);
}

bool CZriListCtrl::OnControlKey(WPARAM key)
{
    if (key == VK_ADD) {
        m_owner.AutoFitColumn(CZriListViewCore::AllColumns);
        return true;
    }
    if (key != 'A' || !m_multiSelect)
        return false;
    m_selection.SelectAll(m_rowCount);
    m_owner.OnSelectionChanged();
    invalidate();
    return true;
}

bool CZriListCtrl::OnNavigationKey(WPARAM key)
{
    switch (key) {
    case VK_NEXT:
        GoByPage(SB_PAGEDOWN, 1);
        return true;
    case VK_PRIOR:
        GoByPage(SB_PAGEUP, -1);
        return true;
    case VK_HOME:
        GoToRow(0);
        return true;
    case VK_END:
        GoToRow(m_rowCount - 1);
        return true;
    case VK_UP:
        GoToRow(GetCurrentRow() - 1);
        return true;
    case VK_DOWN:
        GoToRow(GetCurrentRow() + 1);
        return true;
    case VK_LEFT:
        return GoSideways(SB_LINEUP, -1);
    case VK_RIGHT:
        return GoSideways(SB_LINEDOWN, 1);
    default:
        return false;
    }
}

void CZriListCtrl::GoByPage(int scrollCode, int32_t direction)
{
    const int32_t rowsPerPage = std::max(GetClientSize().cy / rect_height(RowRect(GetCurrentRow())), 1);
    Scroll(SB_VERT, scrollCode);
    GoToRow(GetCurrentRow() < 0 ? 0 : GetCurrentRow() + direction * rowsPerPage);
}

// Moves the focus among the buttons of the current row. A row without any is scrolled instead.
bool CZriListCtrl::GoSideways(int scrollCode, int32_t direction)
{
    const ItemPtr row = RowItem(GetCurrentRow());
    if (!row)
        return false;
    const auto takesFocus = [&](const ItemPtr& item) {
        return item->is_active() && is_enabled_and_visible(item) && item != LineOf(row);
    };
    const std::vector<ItemPtr> stops = row->children->collect(takesFocus, is_enabled_and_visible);
    if (const ptrdiff_t count = std::ssize(stops)) {
        const ptrdiff_t now = std::ranges::find(stops, get_focus_item()) - stops.begin();
        const ItemPtr& next = stops[size_t(now == count ? 0 : (now + direction + count) % count)];
        ensure_item_visible(next);
        change_kbd_focus(next);
    } else {
        Scroll(SB_HORZ, scrollCode);
    }
    return true;
}

// Enter and Space click the focused item, or else act on the current row.
void CZriListCtrl::OnActionKey(int32_t key)
{
    const RowInput input{.fromKeyboard = true, .key = key};
    const int32_t index = GetCurrentRow();
    if (const ItemPtr focused = get_focus_item()) {
        if (focused->is_enabled())
            fire_onclick(focused);
    } else if (const ItemPtr row = RowItem(index); row && row->is_enabled() && !ClickRow(index, input)) {
        DoubleClickRow(index, input);
    }
    invalidate();
}

BOOL CZriListCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                        DWORD map)
{
    const ControlPtr view = m_owner.HoldView();
    const auto argument = int32_t(wParam);
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_FILL_NEXT, [&] { m_owner.FillNext(argument); });
    handlers.On(WM_ZRI_LIST_MESSAGE, [&] { m_owner.OnListMessage(wParam); });
    handlers.If(message == WM_KEYDOWN && (wParam == VK_RETURN || wParam == VK_SPACE), [&] { OnActionKey(argument); });
    if (handlers.Handled())
        return TRUE;

    if (message == WM_KEYDOWN)
        m_owner.OnKey(argument);
    else if (message == WM_SETFOCUS && GetCurrentRow() < 0)
        SetCurrentRow(0);
    else if (message == WM_KILLFOCUS)
        clear_focus(false);
    return ScrollingRows::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
