#pragma once
// Subclasses a window so that its tooltip sees the window's mouse messages.

#include "platform/window.h"

namespace QtLayer {

void WatchTool(HWND tool, HWND tooltip);
void UnwatchTool(HWND tool, HWND tooltip);

} // namespace QtLayer
