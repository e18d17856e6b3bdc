#include "common/zri/windows/popups.h"

#include "common/zri/signals/zri_messages.h"

namespace ZRILibrary {

BOOL ZriPopupWindowBaseImpl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                  LRESULT& result, DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_QUERY_POPUP, [] { return 1; });
    return handlers.Handled() ||
           ZriRootWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

BOOL ZriModalPopupWindowControl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                      LRESULT& result, DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_QUERY_MODAL_DIALOG, [] { return 1; });
    return handlers.Handled() ||
           ZriPopupWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
