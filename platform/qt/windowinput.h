#pragma once
#include "platform/windowtypes.h"

class QEvent;
class QWidget;

namespace QtLayer {

// Notes for the message queue what the user or the desktop does to a window; no window procedure is called. False when
// Qt has to handle the event too.
bool RecordInput(HWND window, const QWidget& widget, QEvent& event);

} // namespace QtLayer
