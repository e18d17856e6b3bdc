#include "common/zri/controls/combobox/comboboxchoices.h"

#include "common/zri/markup/attributes.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

std::wstring without_quotes(std::wstring_view text)
{
    if (text.starts_with(L'"'))
        text.remove_prefix(1);
    if (text.ends_with(L'"'))
        text.remove_suffix(1);
    return std::wstring(text);
}

ComboboxChoice parse_entry(const std::wstring& entry)
{
    const size_t colon = entry.find_first_of(L":\"");
    if (colon == std::wstring::npos || entry[colon] != L':')
        return {entry, entry};
    std::wstring text = entry.substr(colon + 1);
    const bool hadMoreColons = std::erase(text, L':') > 0;
    return {entry.substr(0, colon), hadMoreColons ? text : without_quotes(text)};
}

} // namespace

ComboboxChoices parse_values(const HVNodePtr& node)
{
    ComboboxChoices choices;
    if (!node)
        return choices;
    if (std::vector<std::wstring> entries; node.GetStringListAttribute(L"values", entries)) {
        std::ranges::transform(entries, std::back_inserter(choices), parse_entry);
    } else {
        const HVNodePtr values = node.GetChild(L"values");
        for (const std::wstring& id : values.GetAttributeNames())
            choices.push_back({id, get_string_attribute(values, id)});
    }
    return choices;
}

void keep_last_of_each_id(ComboboxChoices& choices)
{
    std::unordered_map<std::wstring, size_t> remaining;
    for (const ComboboxChoice& choice : choices)
        ++remaining[choice.id];
    ComboboxChoices kept;
    for (ComboboxChoice& choice : choices) {
        if (--remaining[choice.id] == 0)
            kept.push_back(std::move(choice));
    }
    choices = std::move(kept);
}

ChoiceIndex::ChoiceIndex(const ComboboxChoices& choices, std::wstring ComboboxChoice::*key)
{
    for (const ComboboxChoice& choice : choices)
        m_choices.try_emplace(choice.*key, &choice);
}

const ComboboxChoice* ChoiceIndex::find(std::wstring_view key) const
{
    const auto found = m_choices.find(key);
    return found != m_choices.end() ? found->second : nullptr;
}

} // namespace ZRILibrary
