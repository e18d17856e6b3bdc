#pragma once
// The message-only windows through which the library's threads reach each other.
//
// The application publishes them once they stand and takes them back before they go; everybody else only asks. Any
// thread may ask at any time.

#include "platform/windowtypes.h"

namespace ZRILibrary {

// Null when the application quits.
void set_ui_message_window(HWND window);
void set_background_message_window(HWND window);

HWND get_ui_message_window();
HWND get_background_message_window();
HWND get_current_thread_message_window(); // the one of the calling thread; null for any other thread
HWND default_message_window();            // the UI thread's; the background thread's only when there is no UI thread

// The UI thread keeps its role when its window is gone: signals that other threads raise while the application quits
// must not run beside it. Before there was such a window, every thread counts as the UI thread.
bool is_ui_thread();
void forget_ui_thread(); // the application starts anew, without one

} // namespace ZRILibrary
