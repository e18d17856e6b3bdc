#pragma once
// The slots that every ZriControl offers to layouts, beyond the methods of ZriControlBase. zri_control_slots.cpp has
// the whole table; this header declares the slots that code calls too.
//
// A slot "item_..." takes the path of an item and logs a path that names none. A slot "target_item_..." works on the
// item that "set_slot_target_item" has named, and does nothing once that item is gone.

#include "common/zri/zri_forward.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace ZRILibrary {

// Shows the children of that name and raises "sub_items_visibility_changed". The empty path means the control's own
// items. The keyboard focus leaves the item.
void item_show_sub_item(ZriControlBase* control, const std::wstring& path, const std::wstring& child, bool hideOthers);
void item_show_sub_item_and_hide_others(ZriControlBase* control, const std::wstring& path, const std::wstring& child);

// Reads "pressed", "disable", "hovered", "visible" and numbers. Returns false when the text has none of them.
bool parse_item_state_names(std::wstring_view text, uint32_t& state);

// Appends a copy of the item that is inactive and has no connections.
void append_passive_copy(ZRItemList& list, const ItemPtr& item);

} // namespace ZRILibrary
