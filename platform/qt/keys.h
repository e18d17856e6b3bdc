#pragma once
// Converts Qt key events to the key codes and characters of messages.

#include "platform/windowtypes.h"

#include <QKeyEvent>

namespace QtLayer {

// Returns a VK_* code. Letters and digits follow the user's layout; if it has none there, the key's position decides.
int VirtualKey(const QKeyEvent& event);

// The character that the key types, control characters included; 0 for shortcuts and keys that type nothing.
wchar_t TypedCharacter(const QKeyEvent& event);

// MK_* and the state of Alt.
WPARAM HeldKeys(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons);

} // namespace QtLayer
