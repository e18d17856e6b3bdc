#pragma once
// Window geometry, and the messages that report changes to it.

#include "platform/user/windowobject.h"

namespace User {

// WINDOWPOS flags used only in WM_WINDOWPOSCHANGED: the default procedure skips the matching WM_SIZE or WM_MOVE.
constexpr UINT SWP_NOCLIENTSIZE = 0x0800;
constexpr UINT SWP_NOCLIENTMOVE = 0x1000;

// Limits a requested size. A window may be very wide or very tall, but not both: its pixels must fit into memory.
SIZE LimitWindowSize(SIZE wish);

// Returns the top left corner that centres `size` in `area`.
POINT CenteredIn(const RECT& area, SIZE size);

// Computes a new window's client area with WM_NCCALCSIZE.
void LayOutNewWindow(const WindowPtr& window);

// Called when the window system has moved or resized a top-level window.
void FollowNativePlace(const WindowPtr& window);

// WM_MOVE and WM_SIZE, as the default procedure sends them.
void SendMove(const WindowPtr& window);
void SendSize(const WindowPtr& window);

// Composites this part of the window (in window coordinates) onto the screen again, without repainting it.
void ShowAgain(const Window& window, RECT area);
void ShowAgain(const Window& window); // the whole window

} // namespace User
