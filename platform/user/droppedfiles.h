#pragma once
#include "platform/user/input.h"

namespace User {

// The window at a point of the screen that accepts files, or the nearest one around it.
WindowPtr FindDropTarget(HWND root, POINT point);

// Sends the files there.
void DropFiles(const InputRecord& record);

} // namespace User
