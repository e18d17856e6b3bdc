#pragma once
// All windows of the process, by handle, and how they hang together.

#include "platform/user/windowobject.h"

#include <mutex>

namespace User {

// Guards the table and the links between windows (parent, owner, children, order of top-level windows). Never held
// while a procedure or the host is called.
std::unique_lock<std::mutex> LockWindows();

WindowPtr FindWindowObject(HWND handle);
// A top-level window by its class and, unless null, its title.
HWND FindLocalWindow(std::wstring_view className, const wchar_t* title);
// The calling thread's own window; otherwise null with a last error.
WindowPtr FindOwnWindow(HWND handle);

void EnterWindow(const WindowPtr& window); // gives it its handle and its place: see CreateWindowExW
void RemoveWindow(Window& window);
// Windows of a thread that ends disappear without messages.
void AbandonWindows(MessageQueue& queue);

// Puts the window among its siblings: HWND_TOP, HWND_BOTTOM, or just below another one. Answers whether it moved.
bool PlaceInOrder(Window& window, HWND insertAfter);

// Snapshots, topmost first: what is done with them may destroy any of them.
std::vector<WindowPtr> ChildrenOf(const Window& window);
std::vector<WindowPtr> TopLevelWindows(); // of all threads, without message-only ones
std::vector<WindowPtr> OwnedWindows(const Window& owner);

} // namespace User
