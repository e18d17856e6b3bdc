#pragma once
// Lets a tooltip see the mouse messages of the window it belongs to, by standing in front of that window's procedure.

#include "platform/window.h"

namespace QtLayer {

void WatchTool(HWND tool, HWND tooltip);
void UnwatchTool(HWND tool, HWND tooltip);

} // namespace QtLayer
