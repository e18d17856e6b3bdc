#pragma once
// The tag "web_view": a child window that shows the items of its layout and has a context menu.
//
// It shows no web pages: the program has no browser engine. The view can receive a browser's events, but nothing raises
// them.
//
// Signal: "show_web_view_context_menu". In the menu that its connection passes, the entries "itemCopy" and
// "itemSelectAll" are disabled, as there is no document for them to work on.

#include "common/zri/zri_window_control.h"
#include "platform/eventsink.h"

namespace ZRILibrary {

// The browser's events that reach the view.
constexpr DISPID DISPID_BEFORENAVIGATE2 = 250;
constexpr DISPID DISPID_NAVIGATECOMPLETE2 = 252;
constexpr DISPID DISPID_DOCUMENTCOMPLETE = 259;
constexpr DISPID DISPID_NAVIGATEERROR = 271;

class CZriWebView : public ZriControlWindow, public IDispatch {
public:
    CZriWebView() : ZriControlWindow({L"ZRIWebView", ChildStyle}) {}

    ControlPtr clone() override { return clone_as<CZriWebView>(); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    // Passes an event of the browser to its handler. Other events are ignored.
    HRESULT Invoke(DISPID event, std::span<const std::any> arguments) override;

protected:
    // For derived classes. A handler cancels the navigation by setting `cancel`; these do nothing.
    virtual HRESULT OnBeforeNavigate(IDispatch* browser, BSTR* url, LONG* flags, BSTR* frame, VARIANT* postData,
                                     BSTR* headers, VARIANT_BOOL* cancel);
    virtual HRESULT OnNavigateError(IDispatch* browser, BSTR* url, BSTR* frame, LONG* status, VARIANT_BOOL* cancel);
    virtual HRESULT OnNavigateComplete(IDispatch* browser, BSTR* url);
    virtual HRESULT OnDocumentComplete(IDispatch* browser, VARIANT* url);

private:
    void OnContextMenu();

    SignalObject m_signalObject{this, L"CZriWebView"};
};

} // namespace ZRILibrary
