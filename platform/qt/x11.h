#pragma once
// The few things that need the X server itself. Without one they do nothing.

#include <cstdint>
#include <memory>

namespace QtLayer {

// Asks before Qt does, which ends the process when the display cannot be reached; null then. Hold the connection until
// Qt has its own: a server that loses its only client starts anew and reaches nobody meanwhile.
std::shared_ptr<void> ConnectToDisplay();

// Sends what is still buffered, before the thread is busy for long.
void FlushDisplay();

// Brings the window forward as if a task bar had asked, which window managers always grant.
void BringForward(uint32_t window);

} // namespace QtLayer
