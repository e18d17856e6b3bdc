#pragma once
#include "platform/user/windowobject.h"

namespace User {

// Called when the window system has minimised or restored a top-level window.
void FollowNativeState(const WindowPtr& window, bool minimized);

// Popups stay above the windows of all programs, so they are shown only while this program is active.
void ShowPopups(bool show);

} // namespace User
