#pragma once
// What a list view's header and row list have in common: their owner, and the line shown while a column is resized.

#include "common/zri/zri_window_control.h"

#include <optional>

namespace ZRILibrary {

class CZriListViewCore;
class ListViewColumnSet;

class ListViewChildWindow : public ZriControlWindow {
public:
    bool Load(const ZriLoadContext& context); // creates the window, hidden, under hwnd()
    void ShowResizeLine(bool show, LONG x);

    void paint_over_items(PaintContext& context) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    // The owner must outlive the window.
    ListViewChildWindow(const wchar_t* windowClass, CZriListViewCore& owner);

    const ListViewColumnSet& Columns() const;
    void InitNewItem(const ItemPtr& item);

    CZriListViewCore& m_owner;

private:
    std::optional<LONG> m_resizeLineX;
};

} // namespace ZRILibrary
