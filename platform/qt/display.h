#pragma once
// Choosing the display. Qt aborts if it cannot use the given display, so the choice is checked first.

#include <QByteArray>

#include <memory>

namespace QtLayer {

struct DisplayChoice {
    QByteArray platform;              // as Qt's option -platform takes it; empty when there is no display
    std::shared_ptr<void> connection; // keep open until Qt has connected (x11.h)
};

// The first usable entry of QT_QPA_PLATFORM. Without that variable: X11, or else Wayland.
DisplayChoice ChooseDisplay();

// From now on a lost display, or a fatal error of Qt, ends the process at once with the code 255. Qt itself would
// abort, or call exit() and so destroy static objects under running threads.
void EndProcessWhenDisplayFails();
[[noreturn]] void EndProcessWithoutDisplay(const char* reason);

} // namespace QtLayer
