// Building, showing and closing the list of the combo box.

#include "common/zri/controls/combobox/combobox.h"
#include "common/zri/controls/combobox/comboboxparts.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

#include <unordered_set>

namespace ZRILibrary {

namespace {

std::vector<ItemPtr> check_boxes_of(const ZRItem& popup)
{
    std::vector<ItemPtr> checkBoxes;
    if (const ItemPtr content = popup.find_child(L"content")) {
        for_each_child(*content, [&](const ItemPtr& row) {
            if (ItemPtr checkBox = row->find_in_children(L"checkbox"))
                checkBoxes.push_back(std::move(checkBox));
        });
    }
    return checkBoxes;
}

std::wstring text_of(const ZRItem& checkBox)
{
    const ItemPtr text = checkBox.find_in_children(L"text");
    return text ? text->get_window_text() : std::wstring();
}

void set_row_text(const ZRItem& row, const std::wstring& text, HWND window)
{
    if (const ItemPtr checkBox = row.find_in_children(L"checkbox"))
        set_zri_item_text(checkBox->find_in_children(L"text"), text, window);
}

// The height of the rows and of everything that surrounds them.
LONG popup_content_height(const ZRItem& popup, const ZRItemList& rows)
{
    LONG height = rect_height(rows.get_content_rect());
    for (const wchar_t* const name : {L"border", L"frame"}) {
        if (const ItemPtr item = popup.find_child(name); item && item->children) {
            const RECT margins = item->children->get_layout()->margins_rect();
            height += margins.top + margins.bottom;
        }
    }
    const ItemPtr actions = popup.find_child(L"actions_panel");
    return actions && actions->is_visible() ? height + actions->get_height() : height;
}

// The height that the popup was loaded with is its limit; further rows scroll.
void fit_popup_height(ZRItem& popup)
{
    const ItemPtr content = popup.find_child(L"content");
    if (!content || !content->children)
        return;
    if (content->window_control)
        content->window_control->update_layout(true);
    popup.set_height(std::min(popup_content_height(popup, *content->children), popup.get_height()), true);
}

} // namespace

// --- Opening

void CZriCombobox::ShowDropDown()
{
    if (m_choices.empty())
        return;
    const ItemPtr popup = create_popup();
    if (!popup)
        return;
    fill_popup(popup);
    zri::signals::emit_signal(popup->window_control.get(), L"SetActionsVisible", m_checkable);
    fit_popup_height(*popup);
    show_popup(popup);
}

void CZriCombobox::ShowDropDown(const ItemPtr& popup)
{
    // A click on the frame or the button arrives here too, with the clicked item.
    if (!m_choices.empty() || !popup || popup == find_item_by_path(L"frame") || popup == find_item_by_path(L"button"))
        return;
    const ControlPtr self = safe_shared_from_this();
    create_item_window(popup);
    if (const ControlPtr control = popup->window_control)
        control->SetNodeValue(GetNodeValue());
    zri::signals::emit_signal<std::wstring, ItemPtr>(this, L"item_show_popup", L"frame", popup);
}

// Returns an item that has a control, or else an empty pointer.
ItemPtr CZriCombobox::create_popup()
{
    ItemPtr popup = make_loader()->load_item_from_node(m_templates.popup);
    if (!popup || !popup->window_control)
        return nullptr;
    if (m_dropdownWidth > 0) {
        popup->set_layout_width(m_dropdownWidth, false);
        popup->layout.flags &= ~layout_flag::right;
    }
    connect_signal(popup->window_control.get(), L"UpdateCheckedItems", this, L"UpdateCheckedItems");
    return popup;
}

// Every row is a copy of this item, and gets its connections.
ItemPtr CZriCombobox::create_row_template(ZriControlBase& dropdown)
{
    ItemPtr row = dropdown.make_loader()->load_item_from_node(m_templates.row);
    if (!row)
        return nullptr;
    row->layout.vstretch = 0;
    if (const ItemPtr checkBox = row->find_in_children(L"checkbox")) {
        connect_signal(checkBox.get(), L"onclick", this, m_checkable ? L"UpdateCheckedItems" : L"popup_item_clicked");
        if (const ItemPtr mark = checkBox->find_in_children(L"check"); mark && !m_checkable)
            mark->set_visible(false);
    }
    return row;
}

void CZriCombobox::fill_popup(const ItemPtr& popup)
{
    const ItemPtr content = popup->find_child(L"content");
    const ItemPtr row = create_row_template(*popup->window_control);
    const ItemPtr separator = popup->window_control->make_loader()->load_item_from_node(m_templates.separator);
    if (!content || !row)
        return;
    ZRItemList& rows = content->ensure_children();
    rows.clear();
    for (const ComboboxChoice& choice : m_choices) {
        if (separator && !rows.empty())
            rows.insert_clone(separator);
        set_row_text(*rows.insert_clone(row), choice.text, get_hwnd());
    }
    popup->sync_window();
}

void CZriCombobox::show_popup(const ItemPtr& popup)
{
    const ControlPtr self = safe_shared_from_this();
    ComboboxBase::show_popup(popup);
    const ItemPtr shown = m_popup.item;
    if (!shown || !shown->window_control || !m_checkable)
        return;
    const ControlPtr dropdown = shown->window_control;
    const Texts texts = get_checked_texts();
    const std::unordered_set<std::wstring> checked(texts.begin(), texts.end());
    std::vector<ItemPtr> checkBoxes = check_boxes_of(*shown);
    std::erase_if(checkBoxes, [&](const ItemPtr& checkBox) { return !checked.contains(text_of(*checkBox)); });
    set_all_checked(*dropdown, checkBoxes, true);
    zri::signals::emit_signal(dropdown.get(), L"UpdateCheckedItems");
}

// --- Choosing and closing

void CZriCombobox::UpdateCheckedItems()
{
    const ItemPtr popup = m_popup.item;
    if (!popup)
        return;
    const ControlPtr self = safe_shared_from_this();
    if (m_checkable && !m_choices.empty() && popup->has_children()) {
        Texts texts;
        for (const ItemPtr& checkBox : check_boxes_of(*popup)) {
            if (checkBox->is_checked())
                texts.push_back(text_of(*checkBox));
        }
        set_checked_texts(std::move(texts));
    }
    if (const ControlPtr control = popup->window_control)
        SetNodeValue(control->GetNodeValue());
}

void CZriCombobox::popup_item_clicked(const ItemPtr& checkBox)
{
    const ControlPtr self = safe_shared_from_this();
    if (checkBox && checkBox->find_in_children(L"text"))
        SetText(text_of(*checkBox));
    const bool hadPopup = has_popup();
    ComboboxBase::hide_popup(false);
    if (hadPopup)
        return_to_edit(true);
}

void CZriCombobox::hide_popup(bool cancel)
{
    const ControlPtr self = safe_shared_from_this();
    if (!cancel)
        UpdateCheckedItems();
    const bool hadPopup = has_popup();
    ComboboxBase::hide_popup(cancel);
    if (hadPopup)
        return_to_edit(!cancel);
}

// The edit of a read-only combo box is hidden, and must not get the keyboard.
void CZriCombobox::return_to_edit(bool caretToEnd)
{
    const ControlPtr edit = get_edit();
    if (!edit || m_readonly)
        return;
    if (caretToEnd) {
        SendMessageW(edit->get_hwnd(), WM_KEYDOWN, VK_END, 0);
        SendMessageW(edit->get_hwnd(), WM_KEYUP, VK_END, 0);
    }
    edit->set_focus();
}

} // namespace ZRILibrary
