#pragma once
// Controls with a child window. zri_window_base.h shows how to derive one.

#include "common/zri/zri_window_base.h"

namespace ZRILibrary {

// A window that tells the root windows around it when it gets the keyboard focus, so that their focus item follows.
class ZriControlWindow : public ZriWindowBaseImpl {
public:
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    using ZriWindowBaseImpl::ZriWindowBaseImpl;
};

// The tag "zri_child_window", and the base of the wizard's pages.
class ZriChildWindowControl : public ZriControlWindow {
public:
    static constexpr WindowClass Class{L"ZRIChildWindow", ChildStyle};

    ZriChildWindowControl() : ZriControlWindow(Class) {}
    ControlPtr clone() override { return clone_as<ZriChildWindowControl>(); }
};

// The tag "root_zri_control": it has no window, but raises the events of its items itself, as a window does.
class ZriRootControl : public ZriControl {
public:
    ZriRootControl();

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
};

} // namespace ZRILibrary
