// Creating, changing and destroying windows.

#include "windowfixture.h"

#include "platform/user/windowtable.h"

#include <stdexcept>
#include <thread>

namespace {

using Messages = std::vector<UINT>;

TEST_F(Windows, ComeAndGoInOrder)
{
    const Messages life = {WM_NCCREATE, WM_NCCALCSIZE, WM_CREATE, WM_SIZE, WM_MOVE, WM_DESTROY, WM_NCDESTROY};
    const HWND parent = CreateChild({0, 0, 100, 100});
    const HWND child = CreateChild({10, 10, 20, 20}, parent);
    EXPECT_EQ(TestWindows::Seen(life, parent), Messages(life.begin(), life.begin() + 5));
    TestWindows::Log().clear();
    DestroyWindow(parent);
    EXPECT_EQ(TestWindows::Seen(life), (Messages{WM_DESTROY, WM_DESTROY, WM_NCDESTROY, WM_NCDESTROY}));
    EXPECT_EQ(TestWindows::Log().back().window, parent);
    EXPECT_FALSE(IsWindow(child));
    EXPECT_FALSE(DestroyWindow(child));
}

TEST_F(Windows, CreationCanFail)
{
    EXPECT_FALSE(TestWindows::Create(WS_CHILD, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
    EXPECT_FALSE(CreateWindowExW(0, L"no such class", nullptr, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(GetLastError(), ERROR_CLASS_DOES_NOT_EXIST);
    for (const UINT refusing : {WM_NCCREATE, WM_CREATE}) {
        TestWindows::Reset();
        On(refusing, [](const ReceivedMessage&) -> LRESULT { throw std::runtime_error("cannot start"); });
        EXPECT_FALSE(CreateChild({0, 0, 10, 10}));
    }
    EXPECT_FALSE(GetWindow(main, GW_CHILD));
}

TEST_F(Windows, TheDefaultPlaceOfAChildIsEmpty)
{
    const HWND child = CreateWindowExW(0, L"testwindow", nullptr, WS_CHILD, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT,
                                       CW_USEDEFAULT, main, nullptr, nullptr, nullptr);
    RECT rect;
    ASSERT_TRUE(GetWindowRect(child, &rect));
    const RECT expected = {100, 100, 100, 100};
    EXPECT_TRUE(EqualRect(&rect, &expected));
    EXPECT_FALSE(IsWindowVisible(child));
}

// A window may destroy itself while handling any message.
TEST_F(Windows, MayDieInAnyHandler)
{
    for (const UINT message : {WM_NCCREATE,
                               WM_NCCALCSIZE,
                               WM_CREATE,
                               WM_SIZE,
                               WM_MOVE,
                               WM_SHOWWINDOW,
                               WM_PAINT,
                               WM_NCPAINT,
                               WM_SETFOCUS,
                               WM_KILLFOCUS,
                               WM_NCHITTEST,
                               WM_SETCURSOR,
                               WM_MOUSEMOVE,
                               WM_LBUTTONDOWN,
                               WM_CAPTURECHANGED,
                               WM_MOUSELEAVE,
                               WM_KEYDOWN,
                               WM_CHAR,
                               WM_WINDOWPOSCHANGED,
                               WM_ENABLE,
                               WM_DESTROY,
                               WM_NCDESTROY,
                               WM_TIMER,
                               WM_CLOSE}) {
        On(message, [this](const ReceivedMessage& received) -> std::optional<LRESULT> {
            if (received.window != main)
                DestroyWindow(received.window);
            return std::nullopt;
        });
        const HWND child = CreateChild({0, 0, 100, 100});
        if (child)
            SetTimer(child, 1, 10, nullptr);
        RedrawWindow(child, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME | RDW_UPDATENOW);
        RunUntilIdle();
        SetFocus(child);
        TRACKMOUSEEVENT track = {sizeof track, TME_LEAVE, child, 0};
        TrackMouseEvent(&track);
        Click({150, 150});
        Mouse(Kind::MouseMove, {450, 350});
        Key('A', 'a');
        RunUntilIdle();
        SetCapture(child);
        ReleaseCapture();
        SetFocus(main);
        SetWindowPos(child, nullptr, 5, 5, 50, 50, SWP_FRAMECHANGED);
        EnableWindow(child, FALSE);
        SendMessageW(child, WM_CLOSE, 0, 0);
        EXPECT_FALSE(IsWindow(child)) << message;
        EXPECT_TRUE(IsWindow(main)) << message;
        const auto last = std::find_if(TestWindows::Log().rbegin(), TestWindows::Log().rend(),
                                       [this](const ReceivedMessage& received) { return received.window != main; });
        EXPECT_EQ(last->message, UINT(WM_NCDESTROY)) << message;
        TestWindows::Handlers().clear();
    }
}

TEST_F(Windows, DecideTheirClientAreaThemselves)
{
    On(WM_NCCALCSIZE, [](const ReceivedMessage& received) -> std::optional<LRESULT> {
        auto* const proposed = reinterpret_cast<RECT*>(received.lParam);
        proposed->left += 5;
        proposed->right -= 10;
        return 0;
    });
    const HWND child = CreateChild({20, 30, 120, 130});
    RECT client;
    GetClientRect(child, &client);
    EXPECT_EQ(client.right, 85);
    POINT corner{};
    ClientToScreen(child, &corner);
    EXPECT_EQ(corner.x, 125);
    EXPECT_EQ(corner.y, 130);

    UINT flags = 0;
    On(WM_NCCALCSIZE, [&flags](const ReceivedMessage& received) -> std::optional<LRESULT> {
        flags = reinterpret_cast<NCCALCSIZE_PARAMS*>(received.lParam)->lppos->flags;
        return 0;
    });
    TestWindows::Log().clear();
    constexpr UINT unchanged = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE;
    SetWindowPos(child, nullptr, 0, 0, 0, 0, unchanged | SWP_FRAMECHANGED);
    EXPECT_EQ(flags, unchanged | SWP_FRAMECHANGED) << "nothing but what the caller said";
    EXPECT_EQ(TestWindows::Seen({WM_NCCALCSIZE, WM_SIZE}), (Messages{WM_NCCALCSIZE, WM_SIZE}))
        << "the client area has grown";
    TestWindows::Log().clear();
    SetWindowPos(child, nullptr, 0, 0, 0, 0, unchanged);
    EXPECT_TRUE(TestWindows::Log().empty());
}

TEST_F(Windows, LieInTheMiddleOfTheirMonitor)
{
    EXPECT_TRUE(CenterWindow(main));
    RECT rect;
    GetWindowRect(main, &rect);
    const RECT middle = {300, 230, 700, 530}; // a panel takes the lowest 40 pixels
    EXPECT_TRUE(EqualRect(&rect, &middle)) << rect.left << ' ' << rect.top;
    EXPECT_FALSE(CenterWindow(nullptr));

    MoveWindow(main, 0, 0, 1100, 900, FALSE);
    CenterWindow(main);
    GetWindowRect(main, &rect);
    EXPECT_EQ(std::pair(rect.right, rect.top), std::pair(1000, 0)) << "the corner with the buttons stays in view";
}

TEST_F(Windows, KnowTheirRelations)
{
    const HWND child = CreateChild({0, 0, 100, 100});
    const HWND grandchild = CreateChild({0, 0, 10, 10}, child);
    const HWND popup = TestWindows::Create(WS_POPUP, grandchild);
    EXPECT_EQ(GetParent(popup), main) << "the owner is a top-level window";
    EXPECT_EQ(GetParent(main), nullptr);
    EXPECT_EQ(GetAncestor(popup, GA_ROOT), popup);
    EXPECT_EQ(GetAncestor(popup, GA_ROOTOWNER), main);
    EXPECT_EQ(GetAncestor(grandchild, GA_ROOT), main);
    EXPECT_TRUE(IsChild(main, grandchild));
    EXPECT_FALSE(IsChild(main, popup));
    EXPECT_FALSE(IsChild(main, main));

    ShowWindow(child, SW_HIDE);
    EXPECT_FALSE(IsWindowVisible(grandchild)) << "a parent is hidden";

    const HWND second = CreateChild({0, 0, 10, 10});
    EXPECT_EQ(GetWindow(main, GW_CHILD), child);
    SetWindowPos(second, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    EXPECT_EQ(GetWindow(main, GW_CHILD), second);
    EXPECT_EQ(GetWindow(child, GW_HWNDPREV), second);
    EXPECT_EQ(GetWindow(child, GW_HWNDNEXT), nullptr);

    std::vector<HWND> found;
    const auto collect = [](HWND window, LPARAM list) -> BOOL {
        reinterpret_cast<std::vector<HWND>*>(list)->push_back(window);
        return TRUE;
    };
    const HWND silent = TestWindows::Create(0, HWND_MESSAGE);
    EnumThreadWindows(GetWindowThreadProcessId(main, nullptr), collect, reinterpret_cast<LPARAM>(&found));
    EXPECT_EQ(found, (std::vector<HWND>{popup, main}));
    SetForegroundWindow(main);
    EXPECT_EQ(GetWindow(main, GW_HWNDPREV), popup) << "what a window owns stays above it";
    found.clear();
    EnumChildWindows(main, collect, reinterpret_cast<LPARAM>(&found));
    EXPECT_EQ(found, (std::vector<HWND>{second, child, grandchild}));
    DestroyWindow(silent);
}

TEST_F(Windows, PaintAfterInputAndBeforeTimers)
{
    const HWND child = CreateChild({0, 0, 100, 100});
    RunUntilIdle();
    TestWindows::Log().clear();
    SetTimer(child, 1, 10, nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    InvalidateRect(child, nullptr, TRUE);
    InvalidateRect(child, nullptr, TRUE);
    Mouse(Kind::MouseMove, {110, 110});
    PostMessageW(child, WM_USER, 0, 0);
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_USER, WM_MOUSEMOVE, WM_PAINT, WM_TIMER}),
              (Messages{WM_USER, WM_MOUSEMOVE, WM_PAINT, WM_TIMER}));

    TestWindows::Log().clear();
    UpdateWindow(child);
    InvalidateRect(child, nullptr, FALSE);
    UpdateWindow(child);
    EXPECT_EQ(TestWindows::Seen({WM_PAINT}), Messages{WM_PAINT}) << "at once, when there is something to paint";
    EXPECT_FALSE(InvalidateRect(nullptr, nullptr, TRUE));
}

TEST_F(Windows, EndlessRepaintingLeavesRoomForTimers)
{
    On(WM_PAINT, [](const ReceivedMessage& received) -> std::optional<LRESULT> {
        ValidateRect(received.window, nullptr);
        InvalidateRect(received.window, nullptr, FALSE);
        return 0;
    });
    InvalidateRect(main, nullptr, FALSE);
    SetTimer(main, 1, 50, nullptr);
    int paints = 0;
    for (int timers = 0; timers < 3;) {
        MSG message;
        ASSERT_TRUE(GetMessageW(&message, nullptr, 0, 0));
        DispatchMessageW(&message);
        paints += message.message == WM_PAINT;
        timers += message.message == WM_TIMER;
    }
    EXPECT_GE(paints, 3) << "one before each timer, however busy the machine is";
    EXPECT_LE(paints, 15);
}

TEST_F(Windows, KeepScrollValuesInTheirLimits)
{
    SCROLLINFO info = {sizeof info, SIF_RANGE | SIF_PAGE, 0, 99, 20, 0, 0};
    SetScrollInfo(main, SB_VERT, &info, TRUE);
    EXPECT_EQ(SetScrollPos(main, SB_VERT, 500, TRUE), 0);
    EXPECT_EQ(GetScrollPos(main, SB_VERT), 80);
    EXPECT_EQ(GetScrollPos(main, SB_HORZ), 0);
    EXPECT_EQ(SetScrollInfo(nullptr, SB_VERT, &info, TRUE), 0);
}

TEST_F(Windows, FollowTheSystem)
{
    const User::WindowPtr window = User::FindWindowObject(main);
    static_cast<FakeWindow&>(*window->native).place = {10, 20, 210, 220};
    System(Kind::Moved);
    System(Kind::Minimized);
    System(Kind::Restored);
    System(Kind::CloseRequested);
    On(WM_CLOSE, [](const ReceivedMessage&) { return 0; });
    RunUntilIdle();
    RECT rect;
    GetWindowRect(main, &rect);
    EXPECT_EQ(rect.left, 10);
    std::vector<WPARAM> states;
    for (const ReceivedMessage& received : TestWindows::Log())
        if (received.message == WM_SIZE)
            states.push_back(received.wParam);
    EXPECT_EQ(states, (std::vector<WPARAM>{SIZE_RESTORED, SIZE_MINIMIZED, SIZE_RESTORED}));
    EXPECT_EQ(TestWindows::Seen({WM_CLOSE}), Messages{WM_CLOSE});
}

} // namespace
