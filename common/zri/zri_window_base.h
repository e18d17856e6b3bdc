#pragma once
// A control with a window of its own. The window is created by on_init, from the control's properties, and destroyed by
// on_free or with the object. It paints the items through a buffer and feeds them its mouse and keyboard input.
//
//     class CZriListCtrl : public ZriControlWindow {
//     public:
//         CZriListCtrl() : ZriControlWindow({L"ZRIList", ChildStyle}) {}
//         ControlPtr clone() override { return clone_as<CZriListCtrl>(); }
//
//         BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
//                                   DWORD map) override
//         {
//             MessageMap handlers(*this, message, result);
//             handlers.On(WM_KEYDOWN, [&] { OnKeyDown(wParam); });
//             return handlers.Handled() ||
//                    ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
//         }
//     };
//
// Derive from ZriControlWindow (zri_window_control.h) for a child window; for the others see windows/root_window.h,
// windows/popups.h and windows/dialogs.h. An object that a shared pointer holds survives each of its own messages, so a
// handler may release it. The window may be gone after any call that raises a signal.

#include "common/zri/controlcore/drag_info.h"
#include "common/zri/zri_control.h"
#include "platform/windowimpl.h"

namespace ZRILibrary {

class ZriWindowBaseImpl : public ZriControl, public CWindowImpl {
public:
    ~ZriWindowBaseImpl() override;

    // The object of a window of the calling thread; null for a window of any other kind.
    static ZriWindowBaseImpl* from_window(HWND window);

    // Creates the window under hwnd(), with the styles of the properties "window_style_flags", "window_style_flags_ex"
    // and "scrollbars". Returns the existing window when there is one, and null on failure.
    virtual HWND create_window();

    bool on_init() override;
    bool on_free() override;
    DelegatePtr get_delegate() override;

    HWND get_hwnd() const override { return GetWindowHandle(); }
    bool is_window() const override;
    bool is_popup_window() const override;
    // Without a window: the string value. A control whose value is its window text must test is_window() itself.
    std::wstring get_window_text() override;
    int get_window_text_length() override;

    // These include the popups of the hosted controls.
    bool is_popup_visible() const override;
    ItemPtr get_popup_item() const override;
    HWND get_popup_hwnd() const override;
    void update_popup_position() override;
    void hide_popup(bool cancel) override;

    bool ensure_visible(const ItemPtr& item) override;
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;
    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) override;

    ZriDragInfo get_drag_info() const override { return m_drag; }

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    // The texts of `windowClass` must outlive the object.
    explicit ZriWindowBaseImpl(const WindowClass& windowClass);

    // Paints the client area for WM_PAINT. The base calls paint_items.
    virtual void DoPaint(HDC deviceContext);
    // The background, then the steps of ZriControlBase's painting, moved by the scroll offset.
    void paint_items(HDC deviceContext);
    // False for a window that is built on a system control, which paints it.
    virtual bool paints_items() const { return !m_windowClass.base; }

    ZriDragInfo m_drag; // the drag that starts in this window

private:
    std::shared_ptr<void> HoldObject() override { return weak_from_this().lock(); }
    void OnFinalMessage(HWND window) override;

    bool process_paint_message(HWND window, UINT message, WPARAM wParam, LRESULT& result);
    bool process_library_message(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
    void watch_pointer(UINT message, POINT point);
    void OnPrint(HDC deviceContext);
    void OnMouseMove(POINT point);
    void OnSetFocus(HWND previous);
    void OnEnable(bool enabled);
    LRESULT OnZriSignal(LPARAM batch);
    void hide_hosted_popup(const ItemPtr& host, bool cancel);
    int try_drag(ZriControlBase& owner, const ItemPtr& item, POINT point);
    bool hand_drag_to_root(ZriControlBase& owner);

    const WindowClass m_windowClass;
};

} // namespace ZRILibrary
