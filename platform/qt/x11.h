#pragma once
// The few things that need the X server itself. Without one they do nothing.

#include <cstdint>

// Asks before Qt does: it ends the process when the display cannot be reached.
bool IsDisplayReachable();

// Sends what is still buffered, before the thread is busy for long.
void FlushDisplay();

// Brings the window forward as if a task bar had asked, which window managers always grant.
void BringForward(uint32_t window);
