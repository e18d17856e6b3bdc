#pragma once
// The record of an item drag. The window in which the drag starts fills it; its root window takes a copy and hands that
// to the drag operations of the control under the pointer (IZriItemEvents).

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <cstdint>

namespace ZRILibrary {

struct ZriDragInfo {
    static constexpr uint8_t ControlKey = 0x1;
    static constexpr uint8_t ShiftKey = 0x2;

    // Where the item comes from.
    HWND source_window = nullptr;
    ControlWeakPtr source_control;
    ItemPtr item;           // empty while nothing is dragged
    ItemListPtr list;       // that held the item
    ItemPtr parent;         // whose children that list is; empty for a control's own list
    int index = -1;         // in that list
    POINT item_position{};  // of its layout rectangle
    POINT grab_offset{};    // of the pointer inside the item
    bool taken_out = false; // on_drag_begin removed the item from its list

    // Where it is now, in the client coordinates of the control that is asked.
    POINT point{}; // the pointer
    RECT rect{};   // the dragged item
    ControlWeakPtr target;
    int drop_result = 0; // of on_drop

    uint8_t keys = 0;      // held when the drag began
    uint8_t countdown = 2; // pointer moves to pass before a press becomes a drag

    bool has_item() const { return item != nullptr; }
    // Forgets the item and its target; the countdown and the grab offset stay. An item that was taken out and not
    // dropped returns to its place, so of several copies of a record only one may have `taken_out` set.
    void clear_item();
    void reset(); // the same, and leaves a fresh record
};

// Whether the root window, which may be null, carries an item drag.
bool drag_in_progress(HWND root);

} // namespace ZRILibrary
