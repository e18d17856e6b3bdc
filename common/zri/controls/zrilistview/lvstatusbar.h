#pragma once
// The strip of a list or tree view that shows the number of items and a status text. Its owner shows and places it.
//
//     statusBar->set_hwnd(parent);
//     statusBar->Load(get_load_context());
//     statusBar->SetItemCount(12);

#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class ListViewStatusBarCtrl final : public ZriControlWindow {
public:
    ListViewStatusBarCtrl() : ZriControlWindow({L"ZRIStatusBar", ChildStyle}) {}

    // Loads the items and creates the window, hidden, under hwnd(). Without its layout the bar has no height.
    bool Load(const ZriLoadContext& context, const std::wstring& layout = L"lvstatusbar.xml");
    bool SetItemCount(int32_t count);
    void SetStatusText(const std::wstring& text);
    void Reset(); // empties both texts
    LONG ContentHeight() const;

    void create_scrollbars() override {}

private:
    void SetText(std::wstring_view itemName, const std::wstring& text);
};

} // namespace ZRILibrary
