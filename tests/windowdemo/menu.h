#pragma once
// A popup with a few choices. It closes by a choice, by Escape, or by a press anywhere else.

#include "platform/messageloop.h"
#include "platform/windowimpl.h"

#include <string>
#include <vector>

class Menu : public CWindowImpl, public MessageHandling, public CMessageFilter {
public:
    Menu(CMessageLoop& loop, std::vector<std::wstring> choices) : m_loop(loop), m_choices(std::move(choices)) {}
    void Open(HWND owner, POINT corner);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;
    BOOL PreTranslateMessage(MSG* message) override;

private:
    void OnFinalMessage(HWND window) override;
    void Paint(HDC context) const;
    void Point(int row);
    void Choose();
    void Close(const std::wstring& reason);

    CMessageLoop& m_loop;
    const std::vector<std::wstring> m_choices;
    int m_pointed = -1;
};
