#include "common/zri/controls/webview/zriwebview.h"

#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

BOOL CZriWebView::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                       DWORD map)
{
    if (message == WM_CREATE)
        return FALSE;
    MessageMap handlers(*this, message, result);
    handlers.On(WM_CONTEXTMENU, [&] { OnContextMenu(); });
    return handlers.Handled() || ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

void CZriWebView::OnContextMenu()
{
    zri::signals::emit_signal(this, L"show_web_view_context_menu");
    const ItemPtr menu = get_popup_item();
    if (!menu || !menu->window_control)
        return;
    for (const wchar_t* entry : {L"itemCopy", L"itemSelectAll"})
        menu->window_control->set_item_state(menu->find_child(entry), ZRItemState::disable, true);
}

} // namespace ZRILibrary
