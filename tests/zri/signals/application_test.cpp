// The application's threads: their start and shutdown, and the signals between them.

#include "common/zri/app/zri_app_module.h"
#include "common/zri/app/zri_thread_controller.h"
#include "platform/clock.h"
#include "platform/modules.h"
#include "platform/process.h"
#include "tests/zri/signals/applicationfixture.h"

#include <atomic>
#include <future>

namespace {

using namespace std::chrono_literals;
using zri::signals::emit_signal;
using zri::signals::post_signal;
using Calls = std::vector<std::wstring>;

SignalBatch ForBackground(void* sender, const wchar_t* name)
{
    SignalBatch batch(sender, name);
    batch.set_target_window(ZRILibrary::get_background_message_window());
    return batch;
}

TEST_F(Signals, ReportStartAndQuitOfAnApplicationThatEndsAtOnce)
{
    ZRILibrary::ZriApplication& application = ZRILibrary::get_application();
    EXPECT_EQ(GetZRIApplication(), &application);
    Receiver receiver;
    ZRILibrary::connect_signal(&application, L"app_start", &receiver, L"on_signal");
    ZRILibrary::connect_signal(&application, L"app_quit", &receiver, L"get_result");
    for (int round = 0; round < 1000; ++round) {
        ASSERT_TRUE(application.app_start(round % 2));
        ASSERT_EQ(ZRILibrary::get_ui_message_window() != nullptr, round % 2 != 0);
        ASSERT_TRUE(ZRILibrary::get_background_message_window());
        application.app_quit();
        ASSERT_FALSE(ZRILibrary::default_message_window());
        ASSERT_EQ(receiver.TakeCalls(), (Calls{L"signal", L"get_result"}));
    }
}

TEST_F(Application, ReturnsTheResultOfASlotToOtherThreads)
{
    Receiver receiver;
    receiver.result = E_ABORT;
    auto result = std::async(std::launch::async, [&] { return emit_signal(&receiver, L"get_result"); });
    EXPECT_TRUE(RunUntil([&] { return result.wait_for(0s) == std::future_status::ready; }));
    EXPECT_EQ(result.get(), E_ABORT);
}

TEST_F(Application, WaitsForPendingSignalsAndNoLonger)
{
    Receiver receiver;
    ZRILibrary::pump_pending_signal_batches(); // would hang if it waited for one
    SignalBatch(&receiver, L"on_int").set_signal_options(true, false, 0);
    ZRILibrary::connect_signal(&receiver, L"on_signal", &receiver, L"on_int");
    post_signal<int32_t>(&receiver, L"on_signal", 1);
    PostQuitMessage(5);
    ZRILibrary::pump_pending_signal_batches();
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"signal", L"int 1", L"int 1"})); // with the one posted meanwhile
    EXPECT_EQ(CMessageLoop().Run(), 5);                                      // the outer loop still ends
}

TEST_F(Application, HoldsSignalsBackForTheirTimeOut)
{
    Receiver direct;
    Receiver ofWindow;
    const HWND holder = ZRILibrary::get_ui_message_window();
    const MessageWindow target(&ofWindow);
    ZRILibrary::set_ui_message_window(holder);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(SignalBatch(&direct, L"on_signal").post_with_time_out(30), S_OK);
    EXPECT_EQ(SignalBatch(target.handle, L"on_signal").post_with_time_out(30), S_OK);
    EXPECT_TRUE(RunUntil([&] { return !direct.calls.empty() && !ofWindow.calls.empty(); }));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);
}

// Signals are also delayed in an application without a UI part.
TEST_F(Signals, ThatStillWaitWhenTheApplicationQuitsNeverRun)
{
    for (const bool hasUiPart : {false, true}) {
        const HVNodePtr argument = make_node(L"argument");
        Receiver receiver;
        ASSERT_TRUE(ZRILibrary::get_application().app_start(hasUiPart));
        SignalBatch(&receiver, L"on_signal").add_param(argument).post_with_time_out(50);
        ZRILibrary::pump_pending_signal_batches();
        ZRILibrary::get_application().app_quit();
        EXPECT_EQ((argument.Get()->AddRef(), argument.Get()->Release()), 1u);
        Sleep(60);
        MessageWindow::RunPending();
        EXPECT_EQ(receiver.TakeCalls(), Calls{});
    }
}

TEST_F(Application, RunsBackgroundSignalsBesideEachOther)
{
    struct Pair {
        void Meet()
        {
            if (++arrived == 2)
                both.set_value();
            EXPECT_EQ(met.wait_for(10s), std::future_status::ready);
            EXPECT_NE(GetCurrentThreadId(), uiThread);
            ++left;
        }
        const DWORD uiThread = GetCurrentThreadId();
        std::atomic<int> arrived = 0;
        std::atomic<int> left = 0;
        std::promise<void> both;
        std::shared_future<void> met = both.get_future().share();
        SignalObject signalObject{this, L"Pair"};
    };
    static const ClassSlots<Pair> slots{L"Pair", make_slot<&Pair::Meet>(L"meet")};
    Pair pair;
    EXPECT_EQ(ForBackground(&pair, L"meet").post(), S_OK);
    EXPECT_EQ(ForBackground(&pair, L"meet").send(), S_OK); // does not wait for the worker
    EXPECT_TRUE(RunUntil([&] { return pair.left == 2; }));
}

// Background work may need the UI thread in order to finish.
TEST_F(Signals, InTheBackgroundAreFinishedWhenTheApplicationQuits)
{
    struct Worker {
        LONG Work()
        {
            while (ZRILibrary::get_ui_message_window())
                Sleep(1);
            result = LONG(SendMessageW(window, WM_USER, 0, 0));
            return 0;
        }
        HWND window;
        std::atomic<LONG> result = 0;
        SignalObject signalObject{this, L"Worker"};
    };
    static const ClassSlots<Worker> slots{L"Worker", make_slot<&Worker::Work>(L"work")};
    ZRILibrary::get_application().app_start(true);
    struct : CWindowImpl {
        BOOL ProcessWindowMessage(HWND, UINT message, WPARAM, LPARAM, LRESULT& result, DWORD) override
        {
            result = 42;
            return message == WM_USER;
        }
    } window;
    Worker worker{window.Create({L"WorkerTestWindow", {}}, HWND_MESSAGE)};
    ForBackground(&worker, L"work").post();
    ZRILibrary::get_application().app_quit();
    EXPECT_EQ(worker.result, 42);
}

TEST_F(Signals, ThatStillRunAreWaitedForByTheirController)
{
    Receiver receivers[2];
    receivers[0].result = E_ACCESSDENIED;
    {
        ZRILibrary::ThreadController controller(nullptr);
        for (Receiver& receiver : receivers)
            EXPECT_TRUE(controller.start(std::make_unique<SignalBatch>(&receiver, L"get_result")));
    }
    EXPECT_EQ(CountLogged(L"ZRI: unfinished worker threads left: 2"), 1u);
    EXPECT_EQ(CountLogged(L"ZRILibrary::ThreadController::wait_all failed: 0x80070005"), 1u);
    EXPECT_EQ(receivers[0].calls.size() + receivers[1].calls.size(), 2u);
}

class CountingFilter : public CMessageFilter {
public:
    BOOL PreTranslateMessage(MSG* message) override
    {
        seen += message->message == WM_USER;
        return FALSE;
    }
    int seen = 0;
};

TEST(MessageLoops, AreFoundByTheirThread)
{
    using namespace ZRILibrary;
    const DWORD thread = GetCurrentThreadId();
    CMessageLoop loop;
    CountingFilter filter;
    EXPECT_FALSE(register_message_loop(&loop));
    EXPECT_EQ(init_app_module(GetProgramModule()), S_OK);
    EXPECT_EQ(get_resource_instance(), GetProgramModule());
    EXPECT_FALSE(add_message_filter(&filter, thread)); // there is no loop yet
    EXPECT_TRUE(register_message_loop(&loop));
    EXPECT_EQ(get_message_loop(thread), &loop);
    EXPECT_TRUE(add_message_filter(&filter, thread));
    PostMessageW(nullptr, WM_USER, 0, 0);
    run_message_loop([](const MSG& message) { return message.message == WM_USER; }, [] { return false; });
    EXPECT_EQ(filter.seen, 1);
    EXPECT_TRUE(unregister_message_loop());
    EXPECT_FALSE(loop.RemoveMessageFilter(&filter)); // removed when the loop was unregistered
    EXPECT_TRUE(register_message_loop(&loop));
    term_app_module();
    EXPECT_FALSE(get_message_loop(thread));
    EXPECT_FALSE(message_loop_registry_ready());
}

} // namespace
