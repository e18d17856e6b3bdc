#pragma once
// The states of an item and the looks that go with them.
//
// An item has up to three state items. The hover and the disabled look are laid over `props` and taken off again by
// returning to `loaded_props`. The pressed look changes places with `loaded_props`, value by value as far as it sets
// them, so that the other two also work on a pressed item. A child takes its look from the item of its own name below
// its parent's state item.

#include "common/zri/zri_forward.h"

#include <cstdint>

namespace ZRILibrary {

// Sets or clears ZRItemState bits, in the order visible, disable, pressed, hovered, with the looks and windows.
// - Setting "pressed" toggles; with a group id it releases the other members of the group in `list` (may be null).
// - "Pressed" and "hovered" are set only on an item that has the matching state item.
// - The listener (may be null) is told of a changed state and of changed flags.
// Returns true when the item has the state item of the last bit handled, that is, when its look may have changed.
bool set_item_state(const ItemPtr& item, uint8_t bits, ZRItemList* list, bool on, ZriControlBase* listener);
// Unlike set_item_state, does nothing when the bit has that value already. Without `noScope` nothing is animated.
void set_item_pressed(ZRItemList* list, const ItemPtr& item, bool on, bool noScope, ZriControlBase* listener);

// Rebuilds the look from the state bits, and enables and shows the item's window accordingly.
void apply_item_state(const ItemPtr& item);
void apply_item_state_deep(const ItemPtr& item, bool children);       // also on the direct children
void restore_item_look(const ItemPtr& item);                          // back to the loaded look
void apply_state_item(const ItemPtr& item, const ItemPtr& stateItem); // without one: the item's own loaded look

// These change the looks of the whole subtree, and no state bit.
void apply_pressed_state_item(const ItemPtr& item);                // exchange_look with the item's own pressed look
void exchange_look(const ItemPtr& item, const ItemPtr& stateItem); // a second call undoes the first
void apply_hover_state_item(const ItemPtr& item, bool on);
void apply_disabled_state_item(const ItemPtr& item, bool on);
void apply_disabled_state_to_list(const ZRItemList* list, bool on);

} // namespace ZRILibrary
