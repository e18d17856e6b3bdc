#pragma once
// Where windows are, and what they are told when that changes.

#include "platform/user/windowobject.h"

namespace User {

// WINDOWPOS flags of WM_WINDOWPOSCHANGED only: what the default procedure need not tell again.
constexpr UINT SWP_NOCLIENTSIZE = 0x0800;
constexpr UINT SWP_NOCLIENTMOVE = 0x1000;

// The size that a window gets when it asks for this one. A window may be very wide or very tall, but not both: its
// pixels must fit into memory.
SIZE LimitWindowSize(SIZE wish);

// Where something of this size begins to lie in the middle.
POINT CenteredIn(const RECT& area, SIZE size);

// Asks a new window for its client area.
void LayOutNewWindow(const WindowPtr& window);

// The system has placed a top-level window itself.
void FollowNativePlace(const WindowPtr& window);

// WM_MOVE and WM_SIZE, as the default procedure sends them.
void SendMove(const WindowPtr& window);
void SendSize(const WindowPtr& window);

// The screen shows this part of the window (in its own coordinates) anew; pixels are laid over each other again.
void ShowAgain(const Window& window, RECT area);
void ShowAgain(const Window& window); // all of it

} // namespace User
