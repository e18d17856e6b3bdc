#pragma once
// The QApplication behind this layer. It is made on first need (surface.h: EnsureQtApplication) and lives as long as
// the process: windows, fonts and pictures die in an order of their own.

namespace QtLayer {

// FALSE when there is no display: drawing works, windows cannot be shown.
bool HasDisplay();

} // namespace QtLayer
