// Loading and initialising the combo box, and its choices.

#include "common/zri/controls/combobox/combobox.h"

#include "common/zri/controls/combobox/comboboxparts.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"

namespace ZRILibrary {

namespace {

using Text = const std::wstring&;

const ClassSlots<CZriCombobox> slots{
    L"CZriCombobox",
    make_slot<&CZriCombobox::popup_item_clicked>(L"popup_item_clicked"),
    make_slot<overload<Text>(&CZriCombobox::AddItem)>(L"AddItem"),
    make_slot<overload<Text, Text>(&CZriCombobox::AddItem)>(L"AddItem"),
    make_slot<&CZriCombobox::RemoveAllItems>(L"RemoveAllItems"),
    make_slot<&CZriCombobox::SetText>(L"SetText"),
    make_slot<overload<>(&CZriCombobox::ShowDropDown)>(L"ShowDropDown"),
    make_slot<overload<const ItemPtr&>(&CZriCombobox::ShowDropDown)>(L"ShowDropDown"),
    make_slot<&CZriCombobox::Clear>(L"Clear"),
    make_slot<&CZriCombobox::SetPlaceholderText>(L"SetPlaceholderText"),
    make_slot<&CZriCombobox::string_value_changed>(L"string_value_changed"),
    make_slot<&CZriCombobox::UpdateCheckedItems>(L"UpdateCheckedItems"),
};

constexpr const wchar_t* edit_properties[] = {L"placeholder_focus", L"select_all_on_tab_focus", L"edit_style_flags"};

} // namespace

LONG ComboboxBase::close_popup()
{
    const bool hadPopup = has_popup();
    hide_popup(false);
    return hadPopup ? 1 : 0;
}

ControlPtr CZriCombobox::clone()
{
    const auto copy = clone_as<CZriCombobox>();
    copy->m_templates = m_templates;
    copy->m_checkedTexts = m_checkedTexts;
    copy->m_parts.copied_from(m_parts);
    return copy;
}

bool CZriCombobox::load_own_layout(const HVNodePtr& /*node*/, ZriLoader& /*loader*/)
{
    if (!get_items()->empty())
        return true;
    const std::unique_ptr<ZriLoader> loader = load_layout_file(L"combobox.xml");
    m_templates = {.popup = loader->get_node(L"\\templates\\popup"),
                   .row = loader->get_node(L"\\templates\\item"),
                   .separator = loader->get_node(L"\\templates\\separator")};
    const HRX complete = m_templates.popup && m_templates.row && m_templates.separator ? S_OK : E_FAIL;
    return false;
}

ControlPtr CZriCombobox::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    if (dotted_name_contains(type, L"combobox_keys"))
        return std::make_shared<ComboboxKeysControl>();
    if (dotted_name_contains(type, L"combobox_dropdown"))
        return std::make_shared<CZriComboboxDropdown>();
    if (dotted_name_contains(type, L"combobox_edit"))
        return std::make_shared<ComboboxEditCtrl>();
    return ComboboxBase::create_child_control(type, node);
}

bool CZriCombobox::on_init()
{
    if (is_initialized())
        return true;
    const ControlPtr self = safe_shared_from_this();
    const HVNodePtr properties = get_control_props();
    const std::wstring placeholder = get_string_attribute(properties, L"placeholder_text");
    read_properties(properties);
    set_up_items();
    if (!placeholder.empty() || m_autoComplete)
        set_up_edit(properties, placeholder);

    const bool initialized = ComboboxBase::on_init();
    if (m_readonly)
        set_default_cursor(LoadCursorW(nullptr, IDC_HAND));
    set_item_text_by_path(get_items(), L"placeholder_text", placeholder);
    if (properties && properties.HasAttribute(L"value"))
        SetText(get_string_attribute(properties, L"value"));
    connect_parts();
    return initialized;
}

void CZriCombobox::read_properties(const HVNodePtr& properties)
{
    m_checkable = get_bool_attribute(properties, L"checkable");
    m_readonly = get_bool_attribute(properties, L"readonly");
    m_autoComplete = get_bool_attribute(properties, L"auto_complete");
    m_dropdownWidth = clamp_coordinate(get_int_attribute(properties, L"dropdown_width"));
    m_choices = parse_values(properties);
    if (m_checkable)
        keep_last_of_each_id(m_choices);
}

void CZriCombobox::set_up_items()
{
    const auto activate = [&](const wchar_t* path, bool active) {
        if (const ItemPtr item = find_item_by_path(path))
            item->active = active;
    };
    activate(L"frame", m_readonly);
    activate(L"button", !m_readonly);
    set_item_visible_by_path(L"content/edit", !m_readonly);
    const bool hasText = !GetStringValue().empty(); // the items of a copy hold the text of the original
    set_item_visible_by_path(L"content/text", m_readonly && hasText);
    set_item_visible_by_path(L"content/placeholder_text", m_readonly && !hasText);
}

void CZriCombobox::set_up_edit(const HVNodePtr& properties, const std::wstring& placeholder)
{
    const ControlPtr edit = get_edit();
    if (!edit)
        return;
    HVNodePtr forEdit = make_node(L"control.props");
    forEdit.SetStringAttribute(L"placeholder_text", placeholder);
    forEdit.SetLongAttribute(L"auto_complete", m_autoComplete ? 1 : 0);
    std::vector<std::byte> scratch;
    for (const wchar_t* const name : edit_properties)
        HVNodePtr::CopyAttributeIfChanged(properties, name, forEdit, name, scratch);
    if (m_autoComplete) {
        Texts texts;
        std::ranges::transform(m_choices, std::back_inserter(texts), &ComboboxChoice::text);
        forEdit.SetStringListAttribute(L"values", texts.data(), texts.size());
    }
    edit->set_properties(forEdit);
}

void CZriCombobox::connect_parts()
{
    if (const ItemPtr opener = find_item_by_path(m_readonly ? L"frame" : L"button"))
        m_parts.connect(opener.get(), L"onclick", this, L"ShowDropDown");
    if (const ControlPtr keys = get_item_control(L"frame")) {
        m_parts.connect(keys.get(), L"Clear", this, L"Clear");
        if (m_readonly)
            m_parts.connect(keys.get(), L"ShowDropDown", this, L"ShowDropDown");
    }
    if (const ControlPtr edit = get_edit()) {
        m_parts.connect(edit.get(), L"ShowDropDown", this, L"ShowDropDown");
        if (!m_readonly)
            m_parts.connect(edit.get(), L"string_value_changed", this, L"string_value_changed");
    }
}

// The wheel is left to the page around the combo box.
BOOL CZriCombobox::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                        DWORD map)
{
    return message != WM_MOUSEWHEEL && message != WM_MOUSEHWHEEL &&
           ComboboxBase::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

void CZriCombobox::AddItem(const std::wstring& text, const std::wstring& id)
{
    m_choices.push_back({id, text});
    if (m_readonly || !m_autoComplete)
        return;
    if (const ControlPtr edit = get_edit())
        zri::signals::emit_signal(edit.get(), L"AddItem", text);
}

void CZriCombobox::RemoveAllItems()
{
    m_choices.clear();
    if (const ControlPtr edit = get_edit())
        zri::signals::emit_signal(edit.get(), L"RemoveAllItems");
}

void CZriCombobox::SetPlaceholderText(const std::wstring& text)
{
    set_item_text_at(L"placeholder_text", text);
    invalidate();
    if (const ControlPtr edit = get_edit())
        zri::signals::emit_signal(edit.get(), L"SetPlaceholderText", text);
}

} // namespace ZRILibrary
