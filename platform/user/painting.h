#pragma once
// Update regions, and the scheduling of WM_PAINT.

#include "platform/user/windowobject.h"

#include <chrono>
#include <optional>

namespace User {

// Returns the part of the client area that the client areas of the window's ancestors do not cut off. Only that part is
// painted and has valid pixels.
RECT ExposedArea(const Window& window);
// Called after a move or resize, with the ExposedArea from before it. Invalidates what has come into view, also in the
// window's descendants.
void InvalidateUncovered(Window& window, const RECT& exposedBefore);

// Ignored for hidden windows, which are painted completely when shown. The rectangle is in client coordinates.
void Invalidate(Window& window, const RECT& rect, bool erase);
void InvalidateAll(Window& window);           // including its frame
void InvalidateTree(const WindowPtr& window); // including its frame and descendants
// Shifts what is painted in a part of the client area, and invalidates all of the part that is left without pixels.
void ScrollPixels(Window& window, const RECT& area, int dx, int dy, bool erase);

// Begins painting: sends WM_NCPAINT if it is due, and validates the window.
struct WindowUpdate {
    Region region; // client coordinates
    bool erase = false;
};
WindowUpdate TakeUpdate(const WindowPtr& window);

// Sends WM_NCPAINT directly and produces the next WM_PAINT.
bool TakePaint(const MessageFilter& filter, MSG& message);
// Called after a queued WM_PAINT. A window that is already invalid again waits for the next frame; otherwise it would
// starve the messages of lower priority.
void DelayRepaint(HWND window);
// Returns when the next delayed window may paint again.
std::optional<std::chrono::steady_clock::time_point> NextPaint(const MessageFilter& filter);

} // namespace User
