#pragma once
#include "platform/user/windowobject.h"

namespace User {

// Moves the window with the pointer until the button is released. Other messages are still processed.
void MoveByPointer(const WindowPtr& window);

} // namespace User
