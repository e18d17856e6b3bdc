#pragma once
// Writes the selection of a combo box as a text and into a node, and reads both. With the same choices, a node gives
// back the selection that was written, and so does a text unless it can be read in two ways.
//
// In a text, commas separate the selected texts, except a comma that belongs to the text of a choice. A node holds
//   selected_ids, selected_values   the ids and the texts; a text that is no choice is its own id
//   current_id, child "values"      the first id, and a text for each id

#include "common/zri/controls/combobox/comboboxchoices.h"

#include <optional>

namespace ZRILibrary {

using SelectedTexts = std::vector<std::wstring>;

std::wstring join_selection(const SelectedTexts& texts);
SelectedTexts split_selection(std::wstring_view text, const ComboboxChoices& choices);

void write_selection(HVNodePtr& node, const SelectedTexts& texts, const ComboboxChoices& choices);
// Ids that are no longer among the choices are dropped. Returns nothing when the node selects nothing. If the combo box
// is not `checkable`, "current_id" overrides the lists.
std::optional<SelectedTexts> read_selection(const HVNodePtr& node, const ComboboxChoices& choices, bool checkable);

} // namespace ZRILibrary
