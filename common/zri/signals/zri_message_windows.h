#pragma once
// The message-only windows through which the library's threads reach each other.
//
// The application registers the windows after creating them and unregisters them before destroying them; all other code
// only reads them. The getters are thread-safe.

#include "platform/windowtypes.h"

namespace ZRILibrary {

// Null when the application quits.
void set_ui_message_window(HWND window);
void set_background_message_window(HWND window);

HWND get_ui_message_window();
HWND get_background_message_window();
HWND get_current_thread_message_window(); // null if the calling thread has none
HWND default_message_window();            // the UI thread's; the background thread's only when there is no UI thread

// The UI thread keeps its role after its window is destroyed, so that signals raised by other threads during shutdown
// do not run concurrently with it. Until the window is first created, every thread counts as the UI thread.
bool is_ui_thread();
void forget_ui_thread(); // for restarting the application without a UI thread

} // namespace ZRILibrary
