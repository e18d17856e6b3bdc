#pragma once
// The open popups, and the rule for which of them has the input.
//
// Of the menus, lists, dialogs and message boxes over one main window, the one that was opened last has the input,
// whichever control opened it:
//
// - A modal one keeps the mouse, the keys and the focus from every window outside it, except for later popups.
// - Any other one closes at a click or a key outside it. A left click does nothing more; a right click goes on, and may
//   open the next menu.
// - Escape closes it.
// - When another program becomes active, all close that lie above the modal ones.
// - A request to close the main window closes a modal one instead, and nothing else.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

namespace ZRILibrary {

// Called by the control that shows and hides the popup.
void note_popup_opened(const ItemPtr& popup);
void note_popup_closed(const ItemPtr& popup);

// Returns the modal popup that keeps the input from a window, or an empty pointer when none does.
ItemPtr find_blocking_popup(HWND window);

// Applies the rule to a mouse or key message. Returns whether the message is consumed. `keyIsTaken`: the focused window
// needs the key, even if it is Escape.
bool filter_popup_input(const MSG& message, bool keyIsTaken);

// Applies it when another program becomes active, while `window` or a popup over it was active.
void close_popups_in_background(HWND window);

// Applies it to a request to close `window`. Returns whether the request is consumed.
bool filter_close_request(HWND window);

} // namespace ZRILibrary
