#pragma once
// The balloon of an edit box, which explains what is wrong with its text.

#include "platform/controls.h"

#include <QRect>

namespace QtLayer {

class Balloon {
public:
    Balloon() = default;
    ~Balloon() { Hide(); }
    Balloon(const Balloon&) = delete;
    Balloon& operator=(const Balloon&) = delete;

    // Shows the balloon below the area (client coordinates of the owner), replacing the previous one.
    void Show(HWND owner, const QRect& area, const EDITBALLOONTIP& tip);
    void Hide();

private:
    HWND m_window = nullptr;
};

} // namespace QtLayer
