#include "common/zri/controls/webview/zriwebview.h"

#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_batch_utils.h"
#include "common/zri/zri_statemgmt.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

constexpr const wchar_t* ContextMenuSignal = L"show_web_view_context_menu";

// The menu is the argument of the connection, whichever control is to show it.
ItemPtr connected_menu(ZriControlBase& view)
{
    for (const SignalParamsPtr& arguments : get_call_graph(&view, ContextMenuSignal).arguments) {
        if (arguments->signature_id() == params_signature_hash<ItemPtr>())
            return std::get<0>(read_params<ItemPtr>(*arguments));
    }
    return nullptr;
}

} // namespace

BOOL CZriWebView::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                       DWORD map)
{
    if (message == WM_CREATE)
        return FALSE;
    MessageMap handlers(*this, message, result);
    handlers.On(WM_CONTEXTMENU, [&] { OnContextMenu(); });
    return handlers.Handled() || ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

HRESULT CZriWebView::Invoke(DISPID event, std::span<const std::any> arguments)
{
    switch (event) {
    case DISPID_BEFORENAVIGATE2:
        return CallEventHandler(*this, &CZriWebView::OnBeforeNavigate, arguments);
    case DISPID_NAVIGATEERROR:
        return CallEventHandler(*this, &CZriWebView::OnNavigateError, arguments);
    case DISPID_NAVIGATECOMPLETE2:
        return CallEventHandler(*this, &CZriWebView::OnNavigateComplete, arguments);
    case DISPID_DOCUMENTCOMPLETE:
        return CallEventHandler(*this, &CZriWebView::OnDocumentComplete, arguments);
    default:
        return S_OK;
    }
}

HRESULT CZriWebView::OnBeforeNavigate(IDispatch*, BSTR*, LONG*, BSTR*, VARIANT*, BSTR*, VARIANT_BOOL*)
{
    return S_OK;
}

HRESULT CZriWebView::OnNavigateError(IDispatch*, BSTR*, BSTR*, LONG*, VARIANT_BOOL*)
{
    return S_OK;
}

HRESULT CZriWebView::OnNavigateComplete(IDispatch*, BSTR*)
{
    return S_OK;
}

HRESULT CZriWebView::OnDocumentComplete(IDispatch*, VARIANT*)
{
    return S_OK;
}

void CZriWebView::OnContextMenu()
{
    if (const ItemPtr menu = connected_menu(*this)) {
        for (const wchar_t* name : {L"itemCopy", L"itemSelectAll"}) {
            if (const ItemPtr entry = menu->find_child(name))
                ZRILibrary::set_item_state(entry, ZRItemState::disable, nullptr, true, nullptr);
        }
    }
    zri::signals::emit_signal(this, ContextMenuSignal);
}

} // namespace ZRILibrary
