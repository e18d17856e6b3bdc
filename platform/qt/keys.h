#pragma once
// Qt's keys as the key codes and characters of messages.

#include "platform/windowtypes.h"

#include <QKeyEvent>

namespace QtLayer {

// VK_*. Letters and digits follow the user's layout; where that has none, the place of the key decides.
int VirtualKey(const QKeyEvent& event);

// The character that the key types, control characters included; 0 for shortcuts and keys that type nothing.
wchar_t TypedCharacter(const QKeyEvent& event);

// MK_* and the state of Alt.
WPARAM HeldKeys(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons);

} // namespace QtLayer
