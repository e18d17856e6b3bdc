#pragma once
// A drawn push button: for the mouse, and for Space and Enter while it has the focus.

#include "platform/windowimpl.h"

#include <functional>
#include <string>

class Button : public CWindowImpl, public MessageHandling {
public:
    static constexpr WindowClass Class{L"DemoButton", ChildStyle};

    Button(std::wstring text, std::function<void()> click) : m_text(std::move(text)), m_click(std::move(click)) {}
    void Show(HWND parent, const RECT& place);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    void Paint(HDC context);
    void Hover(bool inside);
    void Release(POINT point);

    const std::wstring m_text;
    const std::function<void()> m_click;
    bool m_hovered = false;
    bool m_pressed = false;
};
