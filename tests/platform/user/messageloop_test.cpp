// Message loops: the order of filters, idle work, and how loops exit.

#include "platform/messageloop.h"

#include "platform/process.h"

#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>
#include <string>
#include <thread>

namespace {

struct Filter : CMessageFilter {
    explicit Filter(std::function<BOOL()> newHandler) : handler(std::move(newHandler)) {}
    BOOL PreTranslateMessage(MSG* message) override { return message->message == WM_USER && handler(); }
    std::function<BOOL()> handler;
};

struct IdleWork : CIdleHandler {
    BOOL OnIdle() override { return ++calls % 3 != 0; }
    int calls = 0;
};

TEST(MessageLoop, AsksFiltersFromTheLastToTheFirst)
{
    CMessageLoop loop;
    std::string order;
    Filter first([&] { return order += '1', TRUE; });
    Filter second([&] { return order += '2', FALSE; });
    Filter third([&] { return order += '3', FALSE; });
    for (Filter* const filter : {&first, &second, &third, &second})
        EXPECT_TRUE(loop.AddMessageFilter(filter));
    MSG message{.hwnd = nullptr, .message = WM_USER, .wParam = 0, .lParam = 0, .time = 0, .pt = {}};
    EXPECT_TRUE(loop.PreTranslateMessage(&message));
    EXPECT_EQ(order, "321") << "a filter that was added twice is asked once";

    // A filter that removes and adds other filters while it is called.
    order.clear();
    Filter opened([&] { return order += 'n', FALSE; });
    third.handler = [&] {
        loop.RemoveMessageFilter(&second);
        loop.RemoveMessageFilter(&third);
        return loop.AddMessageFilter(&opened), FALSE;
    };
    EXPECT_TRUE(loop.PreTranslateMessage(&message));
    EXPECT_EQ(order, "1");
    EXPECT_TRUE(loop.PreTranslateMessage(&message));
    EXPECT_EQ(order, "1n1");
    EXPECT_FALSE(loop.RemoveMessageFilter(&second));
    EXPECT_TRUE(loop.RemoveMessageFilters());
    EXPECT_FALSE(loop.RemoveMessageFilters());
    EXPECT_FALSE(loop.PreTranslateMessage(&message));
}

TEST(MessageLoop, RunsOnAfterAFilterThatThrows)
{
    static int reported;
    reported = 0;
    SetProcedureExceptionHook([](const wchar_t*, UINT) { ++reported; });
    CMessageLoop loop;
    Filter faulty([]() -> BOOL { throw std::runtime_error("no clipboard"); });
    loop.AddMessageFilter(&faulty);
    PostMessageW(nullptr, WM_USER, 0, 0);
    PostQuitMessage(4);
    EXPECT_EQ(loop.Run(), 4);
    EXPECT_EQ(reported, 1);
    SetProcedureExceptionHook(nullptr);
}

TEST(MessageLoop, WorksIdlyWhileNothingWaits)
{
    CMessageLoop loop;
    IdleWork work;
    loop.AddIdleHandler(&work);
    const UINT_PTR timer = SetTimer(nullptr, 0, 5, [](HWND, UINT, UINT_PTR id, DWORD) {
        KillTimer(nullptr, id);
        PostMessageW(nullptr, WM_MOUSEMOVE, 0, 0); // triggers no idle work
        PostMessageW(nullptr, WM_USER, 0, 0);      // triggers idle work
        PostQuitMessage(0);
    });
    ASSERT_NE(timer, 0u);
    MSG message;
    EXPECT_TRUE(loop.RunOnce(message));
    EXPECT_EQ(work.calls, 3) << "until it has no more to do";
    EXPECT_EQ(loop.Run(), 0);
}

TEST(MessageLoop, EndsWithTheLoopInsideIt)
{
    CMessageLoop outer;
    Filter runsInner([] {
        CMessageLoop inner;
        PostQuitMessage(3);
        const int code = inner.Run();
        PostQuitMessage(code);
        return TRUE;
    });
    outer.AddMessageFilter(&runsInner);
    PostMessageW(nullptr, WM_USER, 0, 0);
    EXPECT_EQ(outer.Run(), 3);
}

TEST(AppModule, KnowsTheLoopOfEachThread)
{
    CAppModule module;
    CMessageLoop loop;
    const DWORD thread = GetCurrentThreadId();
    EXPECT_FALSE(module.AddMessageLoop(&loop)) << "not before Init";
    EXPECT_EQ(module.Init(nullptr), S_OK);
    EXPECT_TRUE(module.AddMessageLoop(&loop));
    EXPECT_FALSE(module.AddMessageLoop(&loop));
    EXPECT_EQ(module.GetMessageLoop(thread), &loop);
    std::thread([&] {
        EXPECT_EQ(module.GetMessageLoop(GetCurrentThreadId()), nullptr);
        EXPECT_EQ(module.GetMessageLoop(thread), &loop);
        EXPECT_FALSE(module.RemoveMessageLoop());
    }).join();
    EXPECT_TRUE(module.RemoveMessageLoop());
    EXPECT_TRUE(module.AddMessageLoop(&loop));
    module.Term();
    EXPECT_EQ(module.GetMessageLoop(thread), nullptr);
    EXPECT_FALSE(module.AddMessageLoop(&loop));
}

} // namespace
