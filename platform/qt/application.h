#pragma once
// The QApplication behind this layer. It is created on first use (EnsureQtApplication in surface.h) and never
// destroyed, because windows, fonts and images are destroyed in no fixed order.
//
// The end of the desktop session ends the process at once, with the code 0 and without clean-up: a logout must not wait
// for the disk. So whatever is to outlive a logout must be on the disk at any time, as for a power cut.

namespace QtLayer {

// Without a display, drawing works but windows cannot be shown.
bool HasDisplay();

} // namespace QtLayer
