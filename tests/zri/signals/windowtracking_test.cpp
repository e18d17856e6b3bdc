// The pointer and focus notifications that the application sends to its thread's windows.

#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_app.h"
#include "tests/platform/user/windowfixture.h"

namespace {

constexpr UINT_PTR hoverTimer = 0xFF00;

class TrackedWindows : public Windows {
protected:
    TrackedWindows() { application.app_start(true); }
    ~TrackedWindows() override { application.app_quit(); }

    // The windows that got the message, in order.
    static std::vector<HWND> Receivers(UINT message)
    {
        std::vector<HWND> windows;
        for (const ReceivedMessage& received : TestWindows::Log())
            if (received.message == message)
                windows.push_back(received.window);
        TestWindows::Log().clear();
        return windows;
    }

    static std::vector<HWND> Tick(POINT pointer)
    {
        User::CurrentInput()->pointer = pointer;
        SendMessageW(ZRILibrary::get_ui_message_window(), WM_TIMER, hoverTimer, 0);
        return Receivers(WM_ZRI_HOVER_CHECK);
    }

    ZRILibrary::ZriApplication& application = ZRILibrary::get_application();
};

TEST_F(TrackedWindows, LearnThatThePointerHasLeft)
{
    using Found = std::vector<HWND>;
    const HWND messageWindow = ZRILibrary::get_ui_message_window();
    const HWND child = CreateChild({0, 0, 100, 100});
    // Only the child is one of the library's windows.
    On(WM_ZRI_QUERY_WINDOW, [child](const ReceivedMessage& received) { return received.window == child; });
    MSG move{main, WM_MOUSEMOVE, 0, 0, 0, {}};
    EXPECT_FALSE(application.PreTranslateMessage(&move)); // restarts the timer if it has stopped
    EXPECT_EQ(Tick({150, 150}), Found{});
    SetCapture(main);
    EXPECT_EQ(Tick({300, 300}), Found{});
    ReleaseCapture();
    EXPECT_EQ(Tick({300, 300}), Found{child});
    EXPECT_FALSE(KillTimer(messageWindow, hoverTimer)); // the timer stops until the pointer moves again
    EXPECT_FALSE(application.PreTranslateMessage(&move));
    EXPECT_TRUE(KillTimer(messageWindow, hoverTimer));
}

TEST_F(TrackedWindows, LearnThatTheyHaveTheKeyboard)
{
    const HWND other = TestWindows::Create(WS_OVERLAPPED, nullptr);
    const HWND child = CreateChild({0, 0, 100, 100});
    On(WM_ZRI_QUERY_ROOT_WINDOW, [child](const ReceivedMessage& received) { return received.window != child; });
    SendMessageW(ZRILibrary::get_ui_message_window(), WM_ZRI_FOCUS_CHANGED, reinterpret_cast<WPARAM>(child), 0);
    EXPECT_EQ(Receivers(WM_ZRI_FOCUS_CHANGED), std::vector<HWND>{main});
    DestroyWindow(other);
}

} // namespace
