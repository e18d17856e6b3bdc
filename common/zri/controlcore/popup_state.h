#pragma once
// What a control knows of its popup, and how a dialog ends.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <optional>

namespace ZRILibrary {

// The popup is placed by the first of these that is set: target, position, is_dialog.
struct PopupState {
    ItemPtr item;
    ItemPtr target;                // the popup opens below this item
    std::optional<POINT> position; // in the client area of the control's window
    bool is_dialog = false;        // the popup is centred on its parent window
};

enum class DialogResult : uint16_t {
    NotShown = 0, // also: the dialog ended without an answer
    Accepted = 1,
    Rejected = 2,
    Cancelled = 4,
    Shown = 8, // the caller did not wait for an answer
};

} // namespace ZRILibrary
