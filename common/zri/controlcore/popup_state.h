#pragma once
// What a control knows of its popup.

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

} // namespace ZRILibrary
