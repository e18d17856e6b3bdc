#pragma once
// A dialog inside its window: it covers the page with a darkened picture of itself, so that nothing there can be used
// until the user has replied.

#include "button.h"
#include "platform/image.h"

class Question : public CWindowImpl, public MessageHandling {
public:
    Question();
    void Ask(HWND page);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    void TakePicture(HWND page);
    void Paint(HDC context);
    void Answer(const std::wstring& answer);

    CImage m_page;
    Button m_yes;
    Button m_no;
    HWND m_focusBefore = nullptr;
};
