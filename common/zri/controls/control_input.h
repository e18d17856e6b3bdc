#pragma once
// The input of a control: whether it gets any, where the pointer is among its items, and what number was typed.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <cstdint>
#include <optional>
#include <string>

namespace ZRILibrary {

// False when the control's window, its item or an item around that is disabled.
bool is_control_enabled(const ZriControlBase& control);

// Converts a client point of a windowless control's window to the coordinates of the control's items. The two differ
// when the window, or a control around this one, is scrolled.
POINT client_to_items(const ZriControlBase& control, POINT point);
POINT cursor_in_items(const ZriControlBase& control);

// Reads the whole text as a decimal number; white space and a sign may precede it. An empty text is 0, and a number
// beyond 64 bits is the nearest limit. Returns nothing when any character is left over.
std::optional<int64_t> parse_decimal(const std::wstring& text);

} // namespace ZRILibrary
