#pragma once
// The controls inside a combo box. They turn keys and commands into signals; the combo box does the work.

#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "common/zri/windows/popups.h"

namespace ZRILibrary {

// Like set_item_checked for each item of the popup, but it invalidates only once: that searches the whole tree.
void set_all_checked(ZriControlBase& popup, const std::vector<ItemPtr>& checkBoxes, bool checked);

// The frame, tag "combobox_keys". It raises "Clear" for Delete, and "ShowDropDown" for F4 and Ctrl+Down.
class ComboboxKeysControl : public ZriControlBase {
public:
    ControlPtr clone() override { return clone_as<ComboboxKeysControl>(); }
    void set_rect(const RECT& rect, bool update) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
};

// The text box, tag "combobox_edit". It raises "ShowDropDown" for F4 and Ctrl+Down.
class ComboboxEditCtrl : public CSimpleEditCtrl {
public:
    ControlPtr clone() override { return clone_as<ComboboxEditCtrl>(); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
};

// The window of the open list, tag "combobox_dropdown". It raises "popup_close" for F4, "popup_accept" for Ctrl+Enter,
// "popup_reject" for Esc, and "UpdateCheckedItems" when check marks have changed.
class CZriComboboxDropdown : public ZriPopupWindowBaseImpl {
public:
    CZriComboboxDropdown() : ZriPopupWindowBaseImpl({L"ZriComboboxDropdown", PopupStyle}) {}

    // --- Slots

    void UpdateCheckedItems() {} // a call goes on to whatever is connected to the signal of this name
    void SetActionsVisible(bool visible) { set_item_visible_by_path(L"actions_panel", visible); }
    void OnSelectAll() { check_all(true); }
    void OnDeselectAll() { check_all(false); }

    ControlPtr clone() override { return clone_as<CZriComboboxDropdown>(); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    BOOL PreTranslateMessage(MSG* message) override;

private:
    void check_all(bool checked);
    void raise_signal(const wchar_t* name);

    SignalObject m_signalObject{this, L"CZriComboboxDropdown"};
};

} // namespace ZRILibrary
