#pragma once
// The few functions that need the X server directly. They do nothing without one.

#include <cstdint>
#include <memory>

namespace QtLayer {

// Tests the connection before Qt does, because Qt aborts if the display is unreachable. Returns null on failure. Keep
// the connection until Qt has its own: a server that loses its only client resets, and refuses connections meanwhile.
std::shared_ptr<void> ConnectToDisplay();

// Sends buffered requests. Call it before the thread starts long work.
void FlushDisplay();

// Activates the window with a task bar's request, which window managers always grant.
void BringForward(uint32_t window);

// From now on the process ends, as with a lost display, when another program destroys one of its windows. Qt would
// ignore that, and the program would continue where nobody sees it.
void WatchWindows();

} // namespace QtLayer
