#include "common/zri/controls/combobox/comboboxparts.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_statemgmt.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

const ClassSlots<CZriComboboxDropdown> slots{
    L"CZriComboboxDropdown",
    make_slot<&CZriComboboxDropdown::UpdateCheckedItems>(L"UpdateCheckedItems"),
    make_slot<&CZriComboboxDropdown::SetActionsVisible>(L"SetActionsVisible"),
    make_slot<&CZriComboboxDropdown::OnDeselectAll>(L"OnDeselectAll"),
    make_slot<&CZriComboboxDropdown::OnSelectAll>(L"OnSelectAll"),
};

bool opens_list(UINT message, WPARAM key)
{
    return message == WM_KEYDOWN && (key == VK_F4 || (key == VK_DOWN && is_key_held(VK_CONTROL)));
}

} // namespace

void set_all_checked(ZriControlBase& popup, const std::vector<ItemPtr>& checkBoxes, bool checked)
{
    for (const ItemPtr& checkBox : checkBoxes)
        set_item_pressed(popup.get_items().get(), checkBox, checked, false, &popup);
    RedrawWindow(popup.get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
}

// The combo box shows and hides items in the frame, so an unchanged rectangle needs a new layout too.
void ComboboxKeysControl::set_rect(const RECT& rect, bool update)
{
    ZriControlBase::set_rect(rect, false);
    if (update)
        update_layout(true);
}

BOOL ComboboxKeysControl::ProcessWindowMessage(HWND, UINT message, WPARAM wParam, LPARAM, LRESULT&, DWORD)
{
    if (message == WM_KEYDOWN && wParam == VK_DELETE)
        zri::signals::emit_signal(this, L"Clear");
    else if (opens_list(message, wParam))
        zri::signals::emit_signal(this, L"ShowDropDown");
    return FALSE;
}

BOOL ComboboxEditCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                            DWORD map)
{
    if (opens_list(message, wParam))
        zri::signals::emit_signal(this, L"ShowDropDown");
    return CSimpleEditCtrl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

BOOL CZriComboboxDropdown::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                LRESULT& result, DWORD map)
{
    const auto pressed = [&](WPARAM key) { return message == WM_KEYDOWN && wParam == key; };
    MessageMap handlers(*this, message, result);
    handlers.If(pressed(VK_F4), [&] { raise_signal(L"popup_close"); });
    handlers.If(pressed(VK_RETURN) && is_key_held(VK_CONTROL), [&] { raise_signal(L"popup_accept"); });
    return handlers.Handled() ||
           ZriPopupWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

BOOL CZriComboboxDropdown::PreTranslateMessage(MSG* message)
{
    if (message->message != WM_KEYDOWN || message->wParam != VK_ESCAPE || message->hwnd != get_hwnd())
        return ZriPopupWindowBaseImpl::PreTranslateMessage(message);
    raise_signal(L"popup_reject");
    return TRUE;
}

void CZriComboboxDropdown::check_all(bool checked)
{
    const ItemPtr content = find_item_by_path(L"frame/content");
    if (!content || !content->children)
        return;
    const ControlPtr self = safe_shared_from_this();
    set_all_checked(*this, content->children->collect(&ZRItem::is_active), checked);
    raise_signal(L"UpdateCheckedItems");
}

// The combo box releases the drop-down when it closes.
void CZriComboboxDropdown::raise_signal(const wchar_t* name)
{
    const ControlPtr self = safe_shared_from_this();
    zri::signals::emit_signal(this, name);
}

} // namespace ZRILibrary
