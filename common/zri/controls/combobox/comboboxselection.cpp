#include "common/zri/controls/combobox/comboboxselection.h"

#include "common/helpers/strings.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/layout_nodes.h"

#include <algorithm>
#include <set>

namespace ZRILibrary {

namespace {

constexpr const wchar_t* current_id = L"current_id";
constexpr const wchar_t* selected_ids = L"selected_ids";
constexpr const wchar_t* selected_values = L"selected_values";
constexpr const wchar_t* values_name = L"values";

// The selected ids, with their texts if a combo box wrote them.
ComboboxChoices read_entries(const HVNodePtr& node)
{
    SelectedTexts ids;
    SelectedTexts texts;
    node.GetStringListAttribute(selected_ids, ids);
    node.GetStringListAttribute(selected_values, texts);
    texts.resize(ids.size());
    ComboboxChoices listed;
    for (size_t index = 0; index < ids.size(); ++index)
        listed.push_back({ids[index], texts[index]});

    // "values" wins if it names other ids. Otherwise the lists are better: they have an order, and ids may be empty.
    ComboboxChoices values = parse_values(node);
    std::set<std::wstring> ids_in_values;
    for (ComboboxChoice& value : values) {
        ids_in_values.insert(value.id);
        value.text.clear();
    }
    std::set<std::wstring> ids_in_list(ids.begin(), ids.end());
    ids_in_list.erase(L"");
    return values.empty() || ids_in_values == ids_in_list ? listed : values;
}

} // namespace

std::wstring join_selection(const SelectedTexts& texts)
{
    return join_strings(texts, L", ");
}

SelectedTexts split_selection(std::wstring_view text, const ComboboxChoices& choices)
{
    ptrdiff_t mostCommas = 0;
    for (const ComboboxChoice& choice : choices)
        mostCommas = std::max(mostCommas, std::ranges::count(choice.text, L','));
    const ChoiceIndex byText(choices, &ComboboxChoice::text);

    SelectedTexts texts;
    const auto next_comma = [text](size_t from) { return std::min(text.find(L',', from), text.size()); };
    for (size_t start = 0; start < text.size();) {
        size_t end = next_comma(start);
        ptrdiff_t commas = 0;
        for (size_t longer = end; longer < text.size() && commas < mostCommas; ++commas) {
            longer = next_comma(longer + 1);
            if (byText.find(Trim(std::wstring(text.substr(start, longer - start)))))
                end = longer;
        }
        if (end > start)
            texts.push_back(Trim(std::wstring(text.substr(start, end - start))));
        start = end + 1;
    }
    return texts;
}

void write_selection(HVNodePtr& node, const SelectedTexts& texts, const ComboboxChoices& choices)
{
    for (const wchar_t* const name : {current_id, selected_ids, selected_values, values_name})
        node.RemoveAttribute(name);
    if (const HVNodePtr stale = node.GetChild(values_name))
        node.RemoveChild(stale);
    if (texts.empty())
        return;
    HVNodePtr values = get_or_create_child(node, values_name);
    SelectedTexts ids;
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

std::optional<SelectedTexts> read_selection(const HVNodePtr& node, const ComboboxChoices& choices, bool checkable)
{
    const ComboboxChoices entries = read_entries(node);
    SelectedTexts texts;
    const bool hasTexts = entries.empty() && node.GetStringListAttribute(selected_values, texts);
    const ChoiceIndex byId(choices, &ComboboxChoice::id);
    const ChoiceIndex byText(choices, &ComboboxChoice::text);
    for (const auto& [id, text] : entries) {
        const ComboboxChoice* const choice = byId.find(id);
        const ComboboxChoice* const named = byText.find(text);
        if (named ? named->id == id : !choice && text == id)
            texts.push_back(text);
        else if (choice)
            texts.push_back(choice->text);
    }
    if (std::wstring current; node.TryGetStringAttribute(current_id, current)) {
        const bool isInTexts = checkable ? !texts.empty() : entries.size() == 1 && entries.front().id == current;
        if (const ComboboxChoice* const choice = byId.find(current); choice && !isInTexts)
            return SelectedTexts{choice->text};
    }
    return hasTexts || !entries.empty() ? std::optional(texts) : std::nullopt;
}

} // namespace ZRILibrary
