// The value of the combo box as a text, as an index and as a node.

#include "common/zri/controls/combobox/combobox.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"

#include <algorithm>

namespace ZRILibrary {

// --- Text

std::wstring CZriCombobox::GetStringValue()
{
    const ItemPtr item = find_item_by_path(m_readonly ? L"text" : L"edit", false);
    return item ? item->get_window_text() : std::wstring();
}

void CZriCombobox::SetText(const std::wstring& text)
{
    m_checkedTexts.clear();
    show_text(text);
}

void CZriCombobox::show_text(const std::wstring& text)
{
    const ControlPtr self = safe_shared_from_this();
    if (m_readonly) {
        const bool changed = text != GetStringValue();
        set_item_text_at(L"text", text);
        set_item_visible_by_path(L"placeholder_text", text.empty());
        set_item_visible_by_path(L"text", !text.empty());
        if (changed)
            zri::signals::emit_signal(this, L"string_value_changed", text);
    } else if (const ItemPtr edit = find_item_by_path(L"edit", false)) {
        set_item_text(edit, text);
    }
    update_layout(true);
    invalidate();
    update_window();
}

void CZriCombobox::Clear()
{
    m_nodeValue = nullptr;
    set_checked_texts({});
}

// --- Selection

CZriCombobox::Texts CZriCombobox::get_checked_texts()
{
    const std::wstring text = GetStringValue();
    if (!m_checkable)
        return text.empty() ? Texts() : Texts{text};
    return text == join_selection(m_checkedTexts) ? m_checkedTexts : split_selection(text, m_choices);
}

void CZriCombobox::set_checked_texts(Texts texts)
{
    m_checkedTexts = std::move(texts);
    show_text(join_selection(m_checkedTexts));
}

int32_t CZriCombobox::GetIntValue()
{
    const auto choice = std::ranges::find(m_choices, GetStringValue(), &ComboboxChoice::text);
    return choice != m_choices.end() ? int32_t(choice - m_choices.begin()) : -1;
}

void CZriCombobox::SetIntValue(int32_t index)
{
    if (index >= 0 && size_t(index) < m_choices.size())
        set_checked_texts({m_choices[size_t(index)].text});
}

// --- Node

HVNodePtr CZriCombobox::GetNodeValue()
{
    HVNodePtr node = m_nodeValue ? m_nodeValue.Clone() : make_node(nullptr);
    write_selection(node, get_checked_texts(), m_choices);
    return node;
}

void CZriCombobox::SetNodeValue(const HVNodePtr& node)
{
    if (node == m_nodeValue)
        return;
    const ControlPtr self = safe_shared_from_this();
    const HVNodePtr copy = node ? node.Clone() : nullptr; // a slot may replace the member meanwhile
    m_nodeValue = copy;
    if (std::optional<Texts> texts = copy ? read_selection(copy, m_choices, m_checkable) : std::nullopt)
        set_checked_texts(std::move(*texts));
    zri::signals::emit_signal(this, L"node_value_changed", copy);
}

} // namespace ZRILibrary
