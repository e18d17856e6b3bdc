// The value of the combo box as a text, as an index and as a node.

#include "common/helpers/strings.h"
#include "common/zri/controls/combobox/combobox.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr const wchar_t* current_id = L"current_id";
constexpr const wchar_t* selected_ids = L"selected_ids";
constexpr const wchar_t* selected_values = L"selected_values";

// Returns the texts that the node selects; no result when it has no list.
std::optional<std::vector<std::wstring>> read_selection(const HVNodePtr& node, const ComboboxChoices& choices)
{
    std::vector<std::wstring> ids;
    std::ranges::transform(parse_values(node), std::back_inserter(ids), &ComboboxChoice::id);
    if (ids.empty())
        node.GetStringListAttribute(selected_ids, ids);

    std::vector<std::wstring> texts;
    if (ids.empty() && !node.GetStringListAttribute(selected_values, texts))
        return std::nullopt;
    const ChoiceIndex byId(choices, &ComboboxChoice::id);
    for (const std::wstring& id : ids) {
        if (const ComboboxChoice* const choice = byId.find(id))
            texts.push_back(choice->text);
    }
    return texts;
}

void write_selection(HVNodePtr& node, const std::vector<std::wstring>& texts, const ComboboxChoices& choices)
{
    if (const HVNodePtr stale = node.GetChild(L"values"))
        node.RemoveChild(stale);
    HVNodePtr values = get_or_create_child(node, L"values");
    std::vector<std::wstring> ids;
    const ChoiceIndex byText(choices, &ComboboxChoice::text);
    for (const std::wstring& text : texts) {
        const ComboboxChoice* const choice = byText.find(text);
        ids.push_back(choice ? choice->id : text);
        if (!ids.back().empty()) // an attribute needs a name
            values.SetStringAttribute(ids.back(), text);
    }
    node.SetStringAttribute(current_id, ids.front());
    node.SetStringListAttribute(selected_ids, ids.data(), ids.size());
    node.SetStringListAttribute(selected_values, texts.data(), texts.size());
}

} // namespace

// --- Text

std::wstring CZriCombobox::GetStringValue()
{
    const ItemPtr item = find_item_by_path(m_readonly ? L"text" : L"edit", false);
    return item ? item->get_window_text() : std::wstring();
}

void CZriCombobox::SetText(const std::wstring& text)
{
    m_checkedTexts = split_text(text);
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

CZriCombobox::Texts CZriCombobox::split_text(const std::wstring& text) const
{
    if (!m_checkable)
        return text.empty() ? Texts() : Texts{text};
    Texts pieces = SplitString(text, L",", SplitSkipEmpty);
    for (std::wstring& piece : pieces)
        TrimInPlace(piece);
    return pieces;
}

CZriCombobox::Texts CZriCombobox::get_checked_texts()
{
    return m_readonly && m_checkable ? m_checkedTexts : split_text(GetStringValue());
}

void CZriCombobox::set_checked_texts(Texts texts)
{
    m_checkedTexts = std::move(texts);
    show_text(join_strings(m_checkedTexts, L", "));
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
    if (const Texts texts = get_checked_texts(); !texts.empty()) {
        write_selection(node, texts, m_choices);
    } else {
        for (const wchar_t* const name : {current_id, selected_ids, selected_values})
            node.RemoveAttribute(name);
    }
    return node;
}

void CZriCombobox::SetNodeValue(const HVNodePtr& node)
{
    if (node == m_nodeValue)
        return;
    const ControlPtr self = safe_shared_from_this();
    const HVNodePtr copy = node ? node.Clone() : nullptr; // a slot may replace the member meanwhile
    m_nodeValue = copy;
    if (copy)
        select_from_node(copy);
    zri::signals::emit_signal(this, L"node_value_changed", copy);
}

void CZriCombobox::select_from_node(const HVNodePtr& node)
{
    std::optional<Texts> texts = read_selection(node, m_choices);
    // The current id names only the first of several checked rows, so it must not replace them.
    const bool listSuffices = m_checkable && texts && !texts->empty();
    if (std::wstring id; !listSuffices && node.TryGetStringAttribute(current_id, id)) {
        if (const auto choice = std::ranges::find(m_choices, id, &ComboboxChoice::id); choice != m_choices.end())
            texts = Texts{choice->text};
    }
    if (texts)
        set_checked_texts(std::move(*texts));
}

} // namespace ZRILibrary
