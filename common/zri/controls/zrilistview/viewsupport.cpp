#include "common/zri/controls/zrilistview/viewsupport.h"

#include "common/errorhandling/log.h"
#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/zri_async.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

constexpr LONG SelectionDelayMilliseconds = 5;

} // namespace

void SelectionSignal::Schedule(ZriControlBase& view, std::function<int32_t()> currentRow)
{
    auto raise = [this, weakView = view.weak_from_this(), change = ++m_latestChange, row = std::move(currentRow)] {
        const ControlPtr sender = weakView.lock();
        if (!sender)
            return;
        if (change != m_latestChange) {
            LOG(DBG3, L"    Skip selection changed: " << change);
            return;
        }
        LOG(DBG3, L"    Do selection changed: " << change);
        zri::signals::emit_signal<int32_t>(sender.get(), L"list_item_selection_changed", row());
    };
    AsyncTask(OnUiThread, SelectionDelayMilliseconds, std::move(raise)).start();
}

void place_view_window(const ZriControlBase& control, const RECT& rect, bool shown)
{
    if (control.is_window())
        SetWindowPos(control.get_hwnd(), nullptr, rect.left, rect.top, rect_width(rect), rect_height(rect),
                     SWP_NOZORDER | SWP_NOACTIVATE | (shown ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
}

void scroll_row_into_view(ZriControlBase& control, const RECT& row, LONG viewHeight)
{
    const POINT offset = control.get_scroll_offset();
    const LONG top = std::min(std::max(offset.y, row.bottom - viewHeight), row.top);
    if (viewHeight > 0 && top != offset.y)
        control.SetScrollOffset(offset.x, top);
}

void invalidate_row(const ZriControlBase& control, const RECT& row)
{
    const LONG top = control.get_scroll_offset().y;
    const RECT area{0, row.top - top, control.get_client_rect().right, row.bottom - top};
    if (control.is_window())
        InvalidateRect(control.get_hwnd(), &area, TRUE);
}

void set_bar_positions(const ZriControlBase& control)
{
    const POINT offset = control.get_scroll_offset();
    SetScrollPos(control.get_hwnd(), SB_HORZ, offset.x, FALSE);
    SetScrollPos(control.get_hwnd(), SB_VERT, offset.y, FALSE);
}

void follow_pointer(ZriControlBase& control)
{
    const POINT pointer = control.pointer_state().last_position;
    if (!control.get_items()->get_item_refs().empty())
        control.update_hover(pointer.x, pointer.y, false);
}

void scroll_by_rows(ZriControlBase& control, LONG pitch)
{
    control.SetLineSize(pitch, pitch);
    for (const int index : {SB_HORZ, SB_VERT}) {
        const ItemPtr item = control.get_scrollbar_item(index);
        if (const auto bar = item ? std::dynamic_pointer_cast<ZriScrollbar>(item->window_control) : nullptr)
            bar->set_line_step(pitch);
    }
}

std::wstring row_input(const ZRItem& row)
{
    std::wstring input;
    for_each_child(row, [&](const ItemPtr& item) {
        input +=
            item->get_window_text() + wchar_t(L'0' + (item->state & (ZRItemState::pressed | ZRItemState::disable)));
        if (const ControlPtr control = item->window_control)
            input += control->GetStringValue() + std::to_wstring(control->GetIntValue());
        input += row_input(*item);
    });
    return input;
}

bool is_row_in_use(const ZRItem& row, const std::wstring& inputAsFilled)
{
    const HWND focused = GetFocus();
    const auto hasFocus = [focused](const ItemPtr& item) {
        return item->hwnd && (item->hwnd == focused || IsChild(item->hwnd, focused));
    };
    return (row.children && row.children->find_if(hasFocus)) || row_input(row) != inputAsFilled;
}

void exchange_look(const ItemPtr& item, const ItemPtr& look)
{
    item->pressed_item = look;
    apply_pressed_state_item(item);
    item->pressed_item.reset();
}

} // namespace ZRILibrary
