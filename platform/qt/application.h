#pragma once
// The QApplication behind this layer. It is created on first use (EnsureQtApplication in surface.h) and never
// destroyed, because windows, fonts and images are destroyed in no fixed order.

namespace QtLayer {

// Without a display, drawing works but windows cannot be shown.
bool HasDisplay();

} // namespace QtLayer
