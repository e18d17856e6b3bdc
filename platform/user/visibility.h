#pragma once
#include "platform/user/windowobject.h"

namespace User {

// The system has minimised a top-level window or brought it back.
void FollowNativeState(const WindowPtr& window, bool minimized);

} // namespace User
