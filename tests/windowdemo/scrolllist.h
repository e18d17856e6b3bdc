#pragma once
// A list that is longer than its window. Each row is a window of its own. Files can be dropped on it.

#include "platform/scrollsupport.h"
#include "platform/windowimpl.h"

#include <memory>
#include <vector>

class ScrollList : public CWindowImpl, public MessageHandling, public ScrollSupport {
public:
    static constexpr WindowClass Class{L"DemoScrollList", ChildStyle};

    ScrollList();
    ~ScrollList() override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    void MakeRows(HWND window);
    void Paint(HDC context);
    void TakeFiles(HDROP drop);

    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) override;
    BOOL GetScrollInfo(int bar, SCROLLINFO* info) override;
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;

    class Row;
    std::vector<std::unique_ptr<Row>> m_rows;
};
