#pragma once
// The combo box, tag "combobox": a line of text with a drop-down list of choices.
//
//     <n n="size">
//       <a n="control.type" v="combobox"/> <a n="size" v="200,32"/>
//       <n n="control.props">
//         <a n="readonly" v="1"/> <a n="value" v="Small"/>
//         <n n="values"><a n="1" v="Small"/> <a n="2" v="Large"/></n>
//       </n>
//     </n>
//
// Properties
//   readonly:  the text cannot be typed, and a click anywhere opens the list
//   checkable: the rows have check boxes, and the text lists the checked ones
//   values (comboboxchoices.h), value, placeholder_text, auto_complete, dropdown_width
//   for the edit, with a placeholder or completion: placeholder_focus, select_all_on_tab_focus, edit_style_flags
// Signals: "string_value_changed"(text), "node_value_changed"(node).

#include "common/zri/controls/combobox/comboboxselection.h"
#include "common/zri/controls/part_connections.h"
#include "common/zri/zri_control.h"

namespace ZRILibrary {

// The tag "combobox_base": a control whose popup is accepted, not dismissed, by closing it.
class ComboboxBase : public ZriControl {
public:
    ControlPtr clone() override { return clone_as<ComboboxBase>(); }
    LONG close_popup() override; // returns 1 when there was a popup, else 0

protected:
    bool has_popup() const { return m_popup.item != nullptr; }
};

class CZriCombobox : public ComboboxBase {
public:
    ControlPtr clone() override;
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override; // throws HRX
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;
    bool on_init() override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    // --- Slots

    void AddItem(const std::wstring& text) { AddItem(text, text); }
    void AddItem(const std::wstring& text, const std::wstring& id);
    void RemoveAllItems(); // the text stays
    void SetPlaceholderText(const std::wstring& text);
    void string_value_changed() {} // the edit's signal passes through here

    // --- The value (comboboxvalue.cpp). SetText and Clear are slots.

    void SetText(const std::wstring& text); // also checks the rows that the text names
    void Clear();
    std::wstring GetStringValue() override;
    void SetStringValue(const std::wstring& text) override { SetText(text); }
    // The position of the choice with the current text; -1 when there is none.
    int32_t GetIntValue() override;
    void SetIntValue(int32_t index) override;
    // The node that was set last, with the current selection (comboboxselection.h).
    HVNodePtr GetNodeValue() override;
    void SetNodeValue(const HVNodePtr& node) override;

    // --- The list (comboboxlist.cpp). It is built anew each time it opens. The first four are slots.

    void ShowDropDown();
    // Shows the caller's popup in a combo box without choices. The popup's control gets and returns the node value.
    void ShowDropDown(const ItemPtr& popup);
    void popup_item_clicked(const ItemPtr& checkBox);
    void UpdateCheckedItems(); // takes the selection from the open popup
    void show_popup(const ItemPtr& popup) override;
    void hide_popup(bool cancel) override;

private:
    using Texts = SelectedTexts;

    struct Templates {
        HVNodePtr popup;
        HVNodePtr row;
        HVNodePtr separator;
    };

    void read_properties(const HVNodePtr& properties);
    void set_up_items();
    void set_up_edit(const HVNodePtr& properties, const std::wstring& placeholder);
    void connect_parts();
    ControlPtr get_edit() const { return get_item_control(L"content/edit", false); }

    Texts get_checked_texts();
    void set_checked_texts(Texts texts);
    void show_text(const std::wstring& text);

    ItemPtr create_popup();
    ItemPtr create_row_template(ZriControlBase& dropdown);
    void fill_popup(const ItemPtr& popup);
    void return_to_edit(bool caretToEnd);

    Templates m_templates; // shared with clones, and so never changed
    PartConnections m_parts;
    bool m_checkable = false;
    bool m_readonly = false;
    bool m_autoComplete = false;
    int32_t m_dropdownWidth = 0; // 0: as wide as the combo box

    ComboboxChoices m_choices;
    // What a checkable combo box has selected, as long as its text is made of it. A text that was typed or set is
    // split.
    Texts m_checkedTexts;
    HVNodePtr m_nodeValue;

    SignalObject m_signalObject{this, L"CZriCombobox"};
};

} // namespace ZRILibrary
