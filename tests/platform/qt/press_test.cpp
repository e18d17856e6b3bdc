// A press of the mouse in a text box, while the box that loses the focus runs code of its own.

#include "tests/platform/qt/controlsfixture.h"

namespace {

TEST_F(ControlsTest, APressInATextEndsWithTheReleaseDuringTheChangeOfFocus)
{
    const HWND first = Create(L"Edit", 0);
    const HWND second = Create(L"Edit", 0, L"text", {10, 50, 210, 80});
    SetFocus(first);
    command = [&](UINT code, HWND control) {
        if (code == EN_KILLFOCUS && control == first)
            SendMessageW(second, WM_LBUTTONUP, 0, 0); // as a message loop does that runs meanwhile
    };
    SendMessageW(second, WM_LBUTTONDOWN, MK_LBUTTON, 0);
    EXPECT_FALSE(GetCapture());
    EXPECT_EQ(GetFocus(), second);
    SendMessageW(second, WM_MOUSEMOVE, 0, MAKELPARAM(180, 10));
    EXPECT_EQ(Selection(second), std::pair(DWORD(0), DWORD(0)));
}

} // namespace
