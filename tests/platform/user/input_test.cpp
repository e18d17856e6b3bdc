// User input, and which window receives it.

#include "platform/user/geometry.h"
#include "windowfixture.h"

#include "platform/clock.h"
#include "platform/user/windowtable.h"

namespace {

using Messages = std::vector<UINT>;

class Input : public Windows {
protected:
    // Returns the messages in a range of numbers that a window received.
    static Messages SeenBy(HWND window, UINT first, UINT last)
    {
        Messages seen;
        for (const ReceivedMessage& received : TestWindows::Log())
            if (received.window == window && received.message >= first && received.message <= last)
                seen.push_back(received.message);
        return seen;
    }

    static const ReceivedMessage& Last(UINT message)
    {
        const auto& log = TestWindows::Log();
        return *std::find_if(log.rbegin(), log.rend(),
                             [=](const auto& received) { return received.message == message; });
    }
};

TEST_F(Input, FocusMovesBeforeTheCallReturns)
{
    const HWND first = CreateChild({0, 0, 10, 10});
    const HWND second = CreateChild({0, 0, 10, 10});
    SetFocus(first);
    TestWindows::Log().clear();
    HWND during = first;
    On(WM_KILLFOCUS, [&during](const ReceivedMessage&) -> std::optional<LRESULT> {
        during = GetFocus();
        return 0;
    });
    EXPECT_EQ(SetFocus(second), first);
    EXPECT_EQ(TestWindows::Seen({WM_KILLFOCUS, WM_SETFOCUS}), (Messages{WM_KILLFOCUS, WM_SETFOCUS}));
    EXPECT_EQ(reinterpret_cast<HWND>(Last(WM_KILLFOCUS).wParam), second);
    EXPECT_EQ(reinterpret_cast<HWND>(Last(WM_SETFOCUS).wParam), first);
    EXPECT_NE(during, first);

    // A window may hand the focus straight back.
    On(WM_SETFOCUS, [=](const ReceivedMessage& received) -> std::optional<LRESULT> {
        if (received.window == first)
            SetFocus(second);
        return 0;
    });
    SetFocus(first);
    EXPECT_EQ(GetFocus(), second);

    EnableWindow(second, FALSE);
    EXPECT_NE(GetFocus(), second);
    EXPECT_FALSE(SetFocus(second));
}

TEST_F(Input, AnotherProgramTakesTheKeyboardAndGivesItBack)
{
    const HWND child = CreateChild({0, 0, 10, 10});
    SetFocus(child);
    System(Kind::Deactivated);
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), nullptr);
    EXPECT_EQ(GetActiveWindow(), nullptr);
    System(Kind::Activated);
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), child);
    EXPECT_EQ(GetActiveWindow(), main);
}

TEST_F(Input, AWishForTheFocusInTheBackgroundIsAppliedAsInTheForeground)
{
    const HWND question = CreateChild({0, 0, 10, 10});
    const HWND page = CreateChild({0, 0, 10, 10});
    On(WM_SETFOCUS, [&](const ReceivedMessage& received) -> std::optional<LRESULT> {
        if (received.window == page && reinterpret_cast<HWND>(received.wParam) == question)
            SetFocus(question);
        return 0;
    });
    SetFocus(question);
    System(Kind::Deactivated);
    RunUntilIdle();
    SetFocus(page);
    System(Kind::Activated);
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), question);
}

TEST_F(Input, AWishForTheFocusInTheBackgroundKeepsNoOtherWindowFromTheUser)
{
    const HWND child = CreateChild({0, 0, 10, 10});
    const HWND other = TestWindows::Create(WS_POPUP, nullptr, {0, 0, 50, 50});
    ShowWindow(other, SW_SHOWNA);
    System(Kind::Deactivated);
    RunUntilIdle();
    SetFocus(child);
    System(Kind::Activated, other);
    RunUntilIdle();
    EXPECT_EQ(GetActiveWindow(), other);
    EXPECT_EQ(GetFocus(), other);
    DestroyWindow(other);
}

TEST_F(Input, APopupTakesTheFocusAndItsOwnerGetsItBack)
{
    const HWND popup = TestWindows::Create(WS_POPUP, main, {0, 0, 50, 50});
    ShowWindow(popup, SW_SHOWNA);
    EXPECT_EQ(GetActiveWindow(), main);
    SetFocus(popup);
    System(Kind::Activated); // the system only knows the main window
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), popup);
    const auto& screen = static_cast<FakeWindow&>(*User::FindWindowObject(popup)->native);
    System(Kind::Deactivated);
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), nullptr);
    EXPECT_FALSE(screen.shown) << "it would lie above the other program";
    System(Kind::Activated);
    RunUntilIdle();
    EXPECT_EQ(GetFocus(), popup);
    EXPECT_TRUE(screen.shown);

    const HWND child = CreateChild({0, 0, 10, 10});
    TestWindows::Log().clear();
    SetFocus(child);
    EXPECT_EQ(TestWindows::Seen({WM_KILLFOCUS, WM_SETFOCUS}), (Messages{WM_KILLFOCUS, WM_SETFOCUS}))
        << "straight there, not by way of the main window";
    EXPECT_EQ(GetFocus(), child);
    SetFocus(popup);
    DestroyWindow(popup);
    EXPECT_EQ(GetActiveWindow(), main);
    EXPECT_EQ(GetFocus(), main);
}

TEST_F(Input, TheMouseFindsTheTopmostWindowThatWantsIt)
{
    const HWND above = CreateChild({0, 0, 100, 100});
    const HWND below = CreateChild({0, 0, 100, 100});
    POINT place{};
    On(WM_SETCURSOR, [&place](const ReceivedMessage&) -> std::optional<LRESULT> {
        GetCursorPos(&place);
        return TRUE;
    });
    Mouse(Kind::MouseMove, {110, 120});
    RunUntilIdle();
    EXPECT_EQ(MAKELPARAM(place.x, place.y), MAKELPARAM(110, 120))
        << "the cursor is chosen for the move that is being taken";
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, above);
    EXPECT_EQ(Last(WM_MOUSEMOVE).lParam, MAKELPARAM(10, 20));

    On(WM_NCHITTEST, [=](const ReceivedMessage& received) -> std::optional<LRESULT> {
        return received.window == above ? HTTRANSPARENT : HTCLIENT;
    });
    Mouse(Kind::MouseMove, {111, 120});
    RunUntilIdle();
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, below);

    EnableWindow(below, FALSE);
    Mouse(Kind::MouseMove, {112, 120});
    RunUntilIdle();
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, main) << "a disabled child leaves the mouse to its parent";

    TestWindows::Log().clear();
    Mouse(Kind::MouseMove, {500, 120});
    RunUntilIdle();
    EXPECT_TRUE(TestWindows::Seen({WM_MOUSEMOVE}).empty()) << "the right edge lies outside";
}

TEST_F(Input, WhatArrivesWhileALoopLooksIsNotSleptOver)
{
    On(WM_NCHITTEST, [this](const ReceivedMessage&) {
        MSG message;
        PostMessageW(main, WM_USER, 0, 0);
        PeekMessageW(&message, nullptr, WM_USER + 1, WM_USER + 1, PM_NOREMOVE); // peeks without removing it
        return HTNOWHERE;
    });
    SetTimer(main, 1, 5000, nullptr); // would end the sleep
    const DWORD start = GetTickCount();
    Mouse(Kind::MouseMove, {150, 150});
    MSG message;
    GetMessageW(&message, nullptr, 0, 0);
    EXPECT_EQ(message.message, UINT(WM_USER));
    EXPECT_LT(GetTickCount() - start, 4000U);
    KillTimer(main, 1);
}

TEST_F(Input, ADoubleClickReplacesTheSecondPress)
{
    for (int click = 0; click < 3; ++click)
        Click({150, 150});
    RunUntilIdle();
    EXPECT_EQ(SeenBy(main, WM_LBUTTONDOWN, WM_LBUTTONDBLCLK),
              (Messages{WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP}));
}

TEST_F(Input, CaptureHoldsTheMouseOutsideTheWindow)
{
    const HWND child = CreateChild({50, 50, 100, 100});
    TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, child, 0};
    TrackMouseEvent(&track);
    SetCapture(child);
    Mouse(Kind::MouseMove, {90, 95}, MK_LBUTTON);
    RunUntilIdle();
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, child);
    EXPECT_EQ(GET_X_LPARAM(Last(WM_MOUSEMOVE).lParam), -60);
    EXPECT_EQ(GET_Y_LPARAM(Last(WM_MOUSEMOVE).lParam), -55);
    EXPECT_TRUE(TestWindows::Seen({WM_SETCURSOR}).empty());
    TestWindows::Log().clear();
    SetCapture(main);
    EXPECT_EQ(TestWindows::Seen({WM_CAPTURECHANGED}, child), Messages{WM_CAPTURECHANGED});
    ReleaseCapture();
    EXPECT_EQ(TestWindows::Seen({WM_CAPTURECHANGED}, main), Messages{WM_CAPTURECHANGED});
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_MOUSELEAVE}, child), Messages{WM_MOUSELEAVE}) << "the pointer had left long before";
}

TEST_F(Input, LeavingIsReportedOnce)
{
    const HWND child = CreateChild({0, 0, 50, 50});
    Mouse(Kind::MouseMove, {110, 110});
    RunUntilIdle();
    TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, child, 0};
    TrackMouseEvent(&track);
    track = {sizeof track, TME_QUERY, nullptr, 0};
    TrackMouseEvent(&track);
    EXPECT_EQ(track.hwndTrack, child);
    Mouse(Kind::MouseMove, {300, 300});
    RunUntilIdle();
    Mouse(Kind::MouseMove, {110, 110});
    Mouse(Kind::MouseLeave, {90, 90});
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_MOUSELEAVE, WM_MOUSEMOVE}),
              (Messages{WM_MOUSEMOVE, WM_MOUSELEAVE, WM_MOUSEMOVE, WM_MOUSEMOVE}));
    track = {sizeof track, TME_QUERY, nullptr, 0};
    TrackMouseEvent(&track);
    EXPECT_FALSE(track.hwndTrack);
}

// A dialog opens and closes under a stationary pointer: no window may be left in its hover state.
TEST_F(Input, WindowsThatChangeBelowARestingPointerGetAMove)
{
    const HWND page = CreateChild({0, 0, 100, 100});
    Mouse(Kind::MouseMove, {110, 110});
    RunUntilIdle();
    TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, page, 0};
    TrackMouseEvent(&track);
    TestWindows::Log().clear();
    const HWND dialog = CreateChild({0, 0, 50, 50});
    SetWindowPos(dialog, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    RunUntilIdle();
    EXPECT_EQ(SeenBy(page, WM_MOUSEFIRST, WM_MOUSELEAVE), Messages{WM_MOUSELEAVE});
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, dialog);
    DestroyWindow(dialog);
    RunUntilIdle();
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, page);
    EXPECT_EQ(Last(WM_MOUSEMOVE).lParam, MAKELPARAM(10, 10));

    TestWindows::Log().clear();
    MoveWindow(page, 20, 0, 100, 100, TRUE);
    CreateChild({60, 60, 80, 80});
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_MOUSEMOVE}), Messages{WM_MOUSEMOVE}) << "changes elsewhere are none";
    EXPECT_EQ(Last(WM_MOUSEMOVE).window, main);
}

TEST_F(Input, BarsGetNonClientMessages)
{
    const HWND child = CreateChild({0, 0, 50, 50});
    On(WM_NCHITTEST, [](const ReceivedMessage&) { return HTBORDER; });
    Click({110, 110});
    RunUntilIdle();
    EXPECT_EQ(SeenBy(child, WM_NCLBUTTONDOWN, WM_NCLBUTTONUP), (Messages{WM_NCLBUTTONDOWN, WM_NCLBUTTONUP}));
    EXPECT_EQ(Last(WM_NCLBUTTONDOWN).wParam, WPARAM(HTBORDER));
    EXPECT_EQ(Last(WM_NCLBUTTONDOWN).lParam, MAKELPARAM(110, 110));
    TestWindows::Handlers().clear();
    Mouse(Kind::MouseMove, {111, 110});
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_NCMOUSELEAVE, WM_MOUSEMOVE}), (Messages{WM_NCMOUSELEAVE, WM_MOUSEMOVE}));
}

TEST_F(Input, TheWheelClimbsToAParentThatScrolls)
{
    CreateChild({0, 0, 50, 50});
    User::InputRecord record{.kind = Kind::MouseWheel};
    record.window = main;
    record.point = {110, 110};
    record.held = MK_SHIFT;
    record.delta = -120;
    User::AppendInput(record);
    RunUntilIdle();
    EXPECT_EQ(Last(WM_MOUSEWHEEL).window, main);
    EXPECT_EQ(int16_t(HIWORD(Last(WM_MOUSEWHEEL).wParam)), -120);
    EXPECT_EQ(Last(WM_MOUSEWHEEL).lParam, MAKELPARAM(110, 110));
}

TEST_F(Input, KeysAndTheirCharacters)
{
    const HWND child = CreateChild({0, 0, 50, 50});
    SetFocus(child);
    int shift = 0;
    On(WM_KEYDOWN, [&shift](const ReceivedMessage&) -> std::optional<LRESULT> {
        shift = GetKeyState(VK_SHIFT);
        return 0;
    });
    Key('A', L'A', MK_SHIFT);
    Key('B', 0, 0); // still waiting: it must not change what the first handler sees
    RunUntilIdle();
    EXPECT_EQ(SeenBy(child, WM_KEYFIRST, WM_KEYLAST), (Messages{WM_KEYDOWN, WM_CHAR, WM_KEYUP, WM_KEYDOWN, WM_KEYUP}));
    EXPECT_EQ(shift, 0);

    // The character belongs to its key's window, and is discarded when that window is destroyed.
    On(WM_KEYDOWN, [](const ReceivedMessage& received) -> std::optional<LRESULT> {
        DestroyWindow(received.window);
        return 0;
    });
    TestWindows::Log().clear();
    Key(VK_ESCAPE, 27);
    RunUntilIdle();
    EXPECT_TRUE(TestWindows::Seen({WM_CHAR}).empty());
}

TEST_F(Input, TheContextMenuIsAskedForByMouseAndKeyboard)
{
    const HWND child = CreateChild({0, 0, 50, 50});
    SetFocus(child);
    Mouse(Kind::MouseRelease, {110, 120}, 0, User::MouseButton::Right);
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_CONTEXTMENU}).size(), 2u) << "the parents are asked too";
    EXPECT_EQ(Last(WM_CONTEXTMENU).window, main);
    EXPECT_EQ(Last(WM_CONTEXTMENU).lParam, MAKELPARAM(110, 120));
    Key(VK_F10, 0, MK_SHIFT);
    RunUntilIdle();
    EXPECT_EQ(Last(WM_CONTEXTMENU).lParam, -1);
    TestWindows::Log().clear();
    Key(VK_APPS);
    RunUntilIdle();
    EXPECT_EQ(Last(WM_CONTEXTMENU).lParam, -1);
}

TEST_F(Input, TheCaptionMovesTheWindow)
{
    Mouse(Kind::MousePress, {150, 150}, MK_LBUTTON, User::MouseButton::Left);
    On(WM_LBUTTONDOWN, [](const ReceivedMessage& received) -> std::optional<LRESULT> {
        return SendMessageW(received.window, WM_NCLBUTTONDOWN, HTCAPTION, 0);
    });
    Mouse(Kind::MouseMove, {170, 140}, MK_LBUTTON);
    Mouse(Kind::MouseRelease, {170, 140}, 0, User::MouseButton::Left);
    RunUntilIdle();
    RECT rect;
    GetWindowRect(main, &rect);
    EXPECT_EQ(rect.left, 120);
    EXPECT_EQ(rect.top, 90);
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST(WindowSize, IsLimitedSoThatItsPixelsFitIntoMemory)
{
    EXPECT_EQ(User::LimitWindowSize({800, 999999}).cy, 0x7FFF);
    const SIZE huge = User::LimitWindowSize({999999, 999999});
    EXPECT_LE(int64_t(huge.cx) * huge.cy, 8192 * 4608);
}

} // namespace
