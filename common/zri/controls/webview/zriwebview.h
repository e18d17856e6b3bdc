#pragma once
// The tag "web_view": a child window that shows the items of its layout and has a context menu.
//
// It shows no web pages: the program has no browser engine. Nothing is fetched, and there are no navigation events.
//
// Signal: "show_web_view_context_menu". In the menu that its connection passes, the entries "itemCopy" and
// "itemSelectAll" are disabled, as there is no document for them to work on.

#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class CZriWebView : public ZriControlWindow {
public:
    CZriWebView() : ZriControlWindow({L"ZRIWebView", ChildStyle}) {}

    ControlPtr clone() override { return clone_as<CZriWebView>(); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    void OnContextMenu();

    SignalObject m_signalObject{this, L"CZriWebView"};
};

} // namespace ZRILibrary
