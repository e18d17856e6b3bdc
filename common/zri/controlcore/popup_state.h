#pragma once
// What a control knows of its popup.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <optional>

namespace ZRILibrary {

// The popup is placed by the first of these that is set: target, position, is_dialog. Targets are not owned: the
// control may lie inside one.
struct PopupState {
    ItemWeakPtr next_target{}; // becomes the target of the popup that opens next
    ItemPtr item{};
    ItemWeakPtr target{};            // the popup opens below this item
    std::optional<POINT> position{}; // in the client area of the control's window
    bool is_dialog = false;          // the popup is centred on its parent window
};

} // namespace ZRILibrary
