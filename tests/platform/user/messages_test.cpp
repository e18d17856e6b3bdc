#include "platform/messages.h"

#include "platform/clock.h"
#include "platform/process.h"
#include "testwindow.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <stdexcept>
#include <thread>

namespace {

constexpr UINT WM_NUMBER = WM_USER + 1;  // returns wParam + 1
constexpr UINT WM_FORWARD = WM_USER + 2; // sends WM_NUMBER to the window in lParam
constexpr UINT WM_THROW = WM_USER + 3;
constexpr UINT WM_DIE = WM_USER + 4;
constexpr UINT WM_OWNING = WM_USER + 5; // carries a std::atomic<int>* that counts releases

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_NUMBER:
        return LRESULT(wParam) + 1;
    case WM_FORWARD:
        return SendMessageW(reinterpret_cast<HWND>(lParam), WM_NUMBER, wParam + 10, 0);
    case WM_THROW:
        throw std::runtime_error("a handler failed");
    case WM_DIE:
        DestroyWindow(window);
        return 7;
    default:
        return DefWindowProcW(window, message, wParam, lParam);
    }
}

HWND CreateReceiver()
{
    return CreateTestWindow(L"Receiver", Procedure, 0, HWND_MESSAGE);
}

// A thread with a window that runs a message loop until it is told to quit.
class WindowThread {
public:
    WindowThread()
        : m_thread([this] {
            m_window.set_value(CreateReceiver());
            MSG message;
            while (GetMessageW(&message, nullptr, 0, 0) > 0)
                DispatchMessageW(&message);
            m_exitCode = int(message.wParam);
        })
        , window(m_window.get_future().get())
        , id(GetWindowThreadProcessId(window, nullptr))
    {
    }

    ~WindowThread() { End(); }

    int End()
    {
        if (m_thread.joinable()) {
            PostThreadMessageW(id, WM_QUIT, 5, 0);
            m_thread.join();
        }
        return m_exitCode;
    }

private:
    std::promise<HWND> m_window;
    int m_exitCode = 0;
    std::thread m_thread;

public:
    const HWND window;
    const DWORD id;
};

std::vector<UINT> TakeAll()
{
    std::vector<UINT> taken;
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
        taken.push_back(message.message);
    return taken;
}

TEST(Messages, PostedOnesComeInOrderBeforeQuitAndTimers)
{
    const HWND window = CreateReceiver();
    SetTimer(window, 1, 10, nullptr);
    Sleep(20);
    PostQuitMessage(3);
    PostMessageW(window, WM_USER + 11, 0, 0);
    PostThreadMessageW(GetCurrentThreadId(), WM_USER + 12, 0, 0);
    PostMessageW(window, WM_USER + 13, 0, 0);
    EXPECT_EQ(TakeAll(), (std::vector<UINT>{WM_USER + 11, WM_USER + 12, WM_USER + 13, WM_QUIT, WM_TIMER}));
    DestroyWindow(window);
}

TEST(Messages, RangesAndLooking)
{
    const HWND window = CreateReceiver();
    PostMessageW(window, WM_USER + 11, 0, 0);
    PostMessageW(window, WM_USER + 12, 0, 0);
    PostQuitMessage(0);
    MSG message;
    EXPECT_FALSE(PeekMessageW(&message, nullptr, 1524, 1524, PM_NOREMOVE)) << "WM_QUIT is not in the range";
    EXPECT_TRUE(PeekMessageW(&message, nullptr, WM_USER + 12, WM_USER + 12, PM_NOREMOVE));
    EXPECT_EQ(GetMessageW(&message, window, WM_USER + 12, WM_USER + 12), TRUE);
    EXPECT_EQ(message.message, WM_USER + 12);
    EXPECT_EQ(GetMessageW(&message, nullptr, WM_USER + 12, WM_USER + 12), FALSE) << "a waiting loop is always ended";
    EXPECT_EQ(TakeAll(), std::vector<UINT>{WM_USER + 11});
    DestroyWindow(window);
    EXPECT_EQ(GetMessageW(&message, window, 0, 0), -1);
    EXPECT_FALSE(PostMessageW(window, WM_USER, 0, 0));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
}

TEST(Messages, QuitPassesThroughNestedLoops)
{
    const auto loop = [](const auto& inner) {
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0) > 0)
            if (message.message == WM_USER + 11)
                inner();
        return int(message.wParam);
    };
    PostThreadMessageW(GetCurrentThreadId(), WM_USER + 11, 0, 0);
    int innerCode = 0;
    const int outerCode = loop([&] {
        PostQuitMessage(9);
        innerCode = loop([] {});
        PostQuitMessage(innerCode);
    });
    EXPECT_EQ(innerCode, 9);
    EXPECT_EQ(outerCode, 9);
}

TEST(Messages, ASenderServesWhatIsSentToIt)
{
    const HWND own = CreateReceiver();
    WindowThread other;
    EXPECT_EQ(SendMessageW(other.window, WM_NUMBER, 1, 0), 2);
    EXPECT_EQ(SendMessageW(other.window, WM_FORWARD, 1, reinterpret_cast<LPARAM>(own)), 12);
    EXPECT_TRUE(TakeAll().empty());
    EXPECT_EQ(other.End(), 5);
    DestroyWindow(own);
}

TEST(Messages, SendingFailsWhenTheMessageIsNotDelivered)
{
    LRESULT result = 1;
    WindowThread other;
    EXPECT_TRUE(TrySendMessage(other.window, WM_DIE, 0, 0, &result)) << "it was taken before the window died";
    EXPECT_EQ(result, 7);
    EXPECT_FALSE(TrySendMessage(other.window, WM_NUMBER, 0, 0, &result));
    EXPECT_EQ(result, 0);

    // The thread is busy, then exits without retrieving its messages.
    std::promise<HWND> window;
    std::promise<void> ending;
    std::thread busy([&] {
        window.set_value(CreateReceiver());
        ending.get_future().wait();
    });
    const HWND target = window.get_future().get();
    std::thread end([&] {
        Sleep(30);
        ending.set_value();
    });
    EXPECT_FALSE(TrySendMessage(target, WM_NUMBER, 0, 0, &result));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
    EXPECT_FALSE(IsWindow(target));
    busy.join();
    end.join();
}

TEST(Messages, LostMessagesReleaseWhatTheyOwn)
{
    SetUndeliveredMessageHook(WM_OWNING, [](const MSG& message) {
        ++*reinterpret_cast<std::atomic<int>*>(message.lParam); //
    });
    std::atomic<int> released = 0;
    const auto post = [&released](HWND window) {
        return PostMessageW(window, WM_OWNING, 0, reinterpret_cast<LPARAM>(&released));
    };
    const HWND window = CreateReceiver();
    EXPECT_TRUE(post(window));
    DestroyWindow(window);
    EXPECT_EQ(released, 1) << "the window has gone";
    EXPECT_FALSE(post(window));
    EXPECT_EQ(released, 1) << "refused: still the caller's";

    std::thread([&] { post(CreateReceiver()); }).join();
    EXPECT_EQ(released, 2) << "the thread has gone";

    const HWND late = CreateReceiver();
    post(late);
    MSG message;
    GetMessageW(&message, nullptr, 0, 0);
    DestroyWindow(late);
    DispatchMessageW(&message);
    EXPECT_EQ(released, 3) << "the window went between taking and dispatching";
}

TEST(Messages, ThreadMessagesWaitForAThreadThatHasNotAskedYet)
{
    std::promise<DWORD> id;
    std::promise<void> posted;
    UINT received = 0;
    std::thread late([&] {
        id.set_value(GetCurrentThreadId());
        posted.get_future().wait();
        MSG message;
        GetMessageW(&message, nullptr, 0, 0);
        received = message.message;
    });
    const DWORD thread = id.get_future().get();
    EXPECT_TRUE(PostThreadMessageW(thread, WM_USER + 1, 0, 0));
    posted.set_value();
    late.join();
    EXPECT_EQ(received, WM_USER + 1);
    EXPECT_FALSE(PostThreadMessageW(thread, WM_USER + 1, 0, 0));
}

TEST(Messages, ExceptionsEndAtTheProcedure)
{
    static std::wstring reported;
    reported.clear();
    SetProcedureExceptionHook([](const wchar_t* where, UINT) {
        try {
            throw;
        } catch (const std::exception&) {
            reported += where;
        }
    });
    const HWND window = CreateReceiver();
    EXPECT_EQ(SendMessageW(window, WM_THROW, 0, 0), 0);
    const UINT_PTR timer =
        SetTimer(nullptr, 0, 10, [](HWND, UINT, UINT_PTR, DWORD) { throw std::runtime_error("a timer failed"); });
    MSG message;
    GetMessageW(&message, nullptr, 0, 0);
    DispatchMessageW(&message);
    EXPECT_EQ(reported, L"window proceduretimer procedure");
    KillTimer(nullptr, timer);
    SetProcedureExceptionHook(nullptr);
    DestroyWindow(window);
}

TEST(Timers, IdsAreUniqueInTheProcess)
{
    UINT_PTR other = 0;
    const UINT_PTR own = SetTimer(nullptr, 0, 1000, nullptr);
    std::thread([&other] { other = SetTimer(nullptr, 0, 1000, nullptr); }).join();
    EXPECT_NE(own, 0u);
    EXPECT_NE(own, other);
    EXPECT_TRUE(KillTimer(nullptr, own));
    EXPECT_FALSE(KillTimer(nullptr, own));
}

TEST(Timers, ARunningOneIsRestartedAndAKilledOneIsSilent)
{
    const HWND window = CreateReceiver();
    EXPECT_EQ(SetTimer(window, 0xFF00, 60000, nullptr), 0xFF00u);
    EXPECT_EQ(SetTimer(window, 0xFF00, 10, nullptr), 0xFF00u);
    MSG message;
    ASSERT_TRUE(GetMessageW(&message, nullptr, 0, 0));
    EXPECT_EQ(message.message, WM_TIMER);
    EXPECT_EQ(message.wParam, 0xFF00u);
    Sleep(50);
    EXPECT_EQ(TakeAll().size(), 1u) << "missed periods do not pile up";
    Sleep(20);
    KillTimer(window, 0xFF00);
    EXPECT_TRUE(TakeAll().empty());
    DestroyWindow(window);
}

} // namespace
