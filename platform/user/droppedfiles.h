#pragma once
#include "platform/user/input.h"

namespace User {

// Returns the window at a screen point, or its nearest ancestor, that accepts dropped files.
WindowPtr FindDropTarget(HWND root, POINT point);

// Sends the files to that window.
void DropFiles(const InputRecord& record);

} // namespace User
