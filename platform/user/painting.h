#pragma once
// What has to be painted again, and when.

#include "platform/user/windowobject.h"

#include <chrono>
#include <optional>

namespace User {

// Hidden windows collect nothing: showing them paints everything. The rectangle is in client coordinates.
void Invalidate(Window& window, const RECT& rect, bool erase);
void InvalidateAll(Window& window);           // with its frame
void InvalidateTree(const WindowPtr& window); // and with all that lies inside

// A painting begins: WM_NCPAINT is sent when due; the window counts as valid from here on.
struct WindowUpdate {
    Region region; // client coordinates
    bool erase = false;
};
WindowUpdate TakeUpdate(const WindowPtr& window);

// Sends WM_NCPAINT itself and answers the next WM_PAINT.
bool TakePaint(const MessageFilter& filter, MSG& message);
// After a WM_PAINT from the queue: a window that is invalid again already has to wait for the next frame, or it would
// keep the loop from everything that comes after painting.
void DelayRepaint(HWND window);
// When the next window that paints all the time may do so again.
std::optional<std::chrono::steady_clock::time_point> NextPaint(const MessageFilter& filter);

} // namespace User
