#pragma once
// A list that is longer than its window. Each row is a window of its own. Files can be dropped on it.

#include "platform/windowimpl.h"

#include <memory>
#include <vector>

class ScrollList : public CWindowImpl, public MessageHandling {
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
    void Scroll(int lines);

    class Row;
    std::vector<std::unique_ptr<Row>> m_rows;
    int m_top = 0; // how far the rows are scrolled
};
