#pragma once
// The strip of a list or tree view that shows the number of items and a status text. Its owner shows and places it.
//
//     statusBar->set_hwnd(parent);
//     statusBar->Load(get_load_context());
//     statusBar->SetItemCount(12);

#include "common/zri/zri_window_control.h"

#include <functional>

namespace ZRILibrary {

class ListViewStatusBarCtrl final : public ZriControlWindow {
public:
    ListViewStatusBarCtrl() : ZriControlWindow({L"ZRIStatusBar", ChildStyle}) {}

    // Loads the items and creates the window, hidden, under hwnd(). Without its layout the bar has no height.
    bool Load(const ZriLoadContext& context, const std::wstring& layout = L"lvstatusbar.xml");
    bool SetItemCount(int32_t count);
    // Calls `count` once the messages that are now pending are handled, unless on_free is called first. Until then,
    // further calls do nothing.
    void CountItemsLater(std::function<int32_t()> count);
    void SetStatusText(const std::wstring& text);
    void Reset(); // empties both texts
    LONG ContentHeight() const;

    bool on_free() override;
    void create_scrollbars() override {}

private:
    void SetText(std::wstring_view itemName, const std::wstring& text);

    std::function<int32_t()> m_countItems;
};

} // namespace ZRILibrary
