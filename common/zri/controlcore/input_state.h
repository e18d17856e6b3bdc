#pragma once
// What a control remembers of the pointer, the keyboard focus and its cursors.

#include "common/zri/items/item_lookup.h"

#include <vector>

namespace ZRILibrary {

// The buttons that are held since a press in the control.
//
// A press begins before it runs any slot, and lasts as long as its window has the capture. So whatever ends it, such as
// the release, or a dialog that a slot opens, ends it here too. Code that continues after a slot asks `is_held`.
struct ButtonDrag {
    bool tracking = false;   // the left button
    bool right_drag = false; // the right button
    POINT start{};
    POINT current{};
    RECT right_rect{}; // from the press to the pointer

    bool is_held() const { return tracking || right_drag; }
};

struct PointerState {
    bool enabled = false;            // windows, scroll bars and root controls set it; others leave the mouse alone
    bool suspended = false;          // a hosted control has already taken the event that is being dispatched
    bool hover_tracking_off = false; // moves do not change the hovered items
    POINT last_position{};
    POINT pressed_item_position{};
    POINT offset_in_item{}; // of the pointer, at the last button event
    int last_button_result = 0;
    std::vector<ItemWeakPtr> pressed_items; // under the last press, innermost first
    ButtonDrag drag;
};

struct FocusState {
    ItemWeakPtr item;
    bool has_focus = false; // the control itself; changed only by on_focus_changed
};

// Cursors are shared and stay loaded, so none is owned here.
struct Cursors {
    HCURSOR hand = nullptr;
    HCURSOR arrow = nullptr;
    HCURSOR not_allowed = nullptr;
    HCURSOR size_all = nullptr;
    HCURSOR current = nullptr;

    void load_standard();
};

enum class ButtonAction { Down, Up, DoubleClick };
enum class MouseButton { Left, Right };

} // namespace ZRILibrary
