#pragma once
// The choices of a combo box: texts with ids, in the order in which they are listed. Neither has to be unique; a
// lookup finds the first match.

#include "general/datalayer/hvnodeptr.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace ZRILibrary {

struct ComboboxChoice {
    std::wstring id;
    std::wstring text;

    bool operator==(const ComboboxChoice&) const = default;
};
using ComboboxChoices = std::vector<ComboboxChoice>;

// Reads the node's list "values", whose entries are `text`, `id:text` or `id:"text"`. Without that list it reads the
// child "values", whose attribute names are the ids. The node may be empty.
ComboboxChoices parse_values(const HVNodePtr& node);

void keep_last_of_each_id(ComboboxChoices& choices);

// Finds choices by their id or by their text. The choices must not change while it is in use.
class ChoiceIndex {
public:
    ChoiceIndex(const ComboboxChoices& choices, std::wstring ComboboxChoice::*key);

    const ComboboxChoice* find(std::wstring_view key) const; // null when there is no such choice

private:
    std::unordered_map<std::wstring_view, const ComboboxChoice*> m_choices;
};

} // namespace ZRILibrary
