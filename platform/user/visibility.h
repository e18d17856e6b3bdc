#pragma once
#include "platform/user/windowobject.h"

namespace User {

// The system has minimised a top-level window or brought it back.
void FollowNativeState(const WindowPtr& window, bool minimized);

// Popups lie above every program's windows, so they are only seen while this program has the keyboard.
void ShowPopups(bool show);

} // namespace User
