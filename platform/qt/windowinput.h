#pragma once
#include "platform/windowtypes.h"

class QEvent;
class QWidget;

namespace QtLayer {

// Records an event from the user or the desktop for the message queue, without calling a window procedure. Returns
// false if Qt must handle the event too.
bool RecordInput(HWND window, const QWidget& widget, QEvent& event);

} // namespace QtLayer
