#pragma once
// The table of all windows of the process, by handle, and their hierarchy.

#include "platform/user/windowobject.h"

#include <mutex>

namespace User {

// Guards the table and the links between windows (parent, owner, children, order of top-level windows). Never held
// while a procedure or the host is called.
std::unique_lock<std::mutex> LockWindows();

WindowPtr FindWindowObject(HWND handle);
// A top-level window by its class and, unless null, its title.
HWND FindLocalWindow(std::wstring_view className, const wchar_t* title);
// Returns the window if the calling thread owns it; otherwise returns null and sets the last error.
WindowPtr FindOwnWindow(HWND handle);

void EnterWindow(const WindowPtr& window); // assigns its handle and z-order; see CreateWindowExW
void RemoveWindow(Window& window);
void ChangeParent(Window& child, WindowPtr parent); // it becomes the topmost child
// Removes the windows of an exiting thread without sending messages.
void AbandonWindows(MessageQueue& queue);

// Sets the window's z-order: HWND_TOP, HWND_BOTTOM, or directly below a sibling. Returns whether it changed.
bool PlaceInOrder(Window& window, HWND insertAfter);

// These return snapshots, topmost first, because windows may be destroyed while the caller iterates.
std::vector<WindowPtr> ChildrenOf(const Window& window);
std::vector<WindowPtr> TopLevelWindows(); // of all threads, without message-only ones
std::vector<WindowPtr> OwnedWindows(const Window& owner);

} // namespace User
