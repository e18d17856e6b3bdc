#pragma once
#include "platform/user/windowobject.h"

namespace User {

// The window follows the pointer until the button is released. Everything else goes on meanwhile.
void MoveByPointer(const WindowPtr& window);

} // namespace User
