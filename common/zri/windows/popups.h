#pragma once
// Popup windows: menus and drop-down lists. They may reach beyond the window that opened them. A control shows one by
// show_popup or show_context_menu. It closes at a click or a key elsewhere (controlcore/open_popups.h).

#include "common/zri/windows/root_window.h"

namespace ZRILibrary {

// A root window that confirms WM_ZRI_QUERY_POPUP.
class ZriPopupWindowBaseImpl : public ZriRootWindowBaseImpl {
public:
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    explicit ZriPopupWindowBaseImpl(const WindowClass& windowClass) : ZriRootWindowBaseImpl(windowClass) {}
};

// The tag "zri_popup_window".
class ZriPopupWindowControl : public ZriPopupWindowBaseImpl {
public:
    ZriPopupWindowControl() : ZriPopupWindowBaseImpl({L"ZRIPopupWindow", PopupStyle}) {}
    ControlPtr clone() override { return clone_as<ZriPopupWindowControl>(); }
};

// The tag "zri_modal_popup_window": input elsewhere is swallowed and does not close it.
class ZriModalPopupWindowControl : public ZriPopupWindowBaseImpl {
public:
    ZriModalPopupWindowControl() : ZriPopupWindowBaseImpl({L"ZRIModalPopupWindow", PopupStyle}) {}
    ControlPtr clone() override { return clone_as<ZriModalPopupWindowControl>(); }

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
};

} // namespace ZRILibrary
