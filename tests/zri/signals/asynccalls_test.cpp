#include "common/zri/zri_async.h"
#include "platform/process.h"
#include "tests/zri/signals/applicationfixture.h"

#include <atomic>

namespace {

using namespace std::chrono_literals;
using ZRILibrary::AsyncTask;

TEST_F(Application, CallsFunctionsLaterOnTheChosenThread)
{
    struct Case {
        ZRILibrary::AsyncTaskMode mode;
        bool onUiThread;
    };
    for (const auto& [mode, onUiThread] : {Case{ZRILibrary::OnUiThread, true}, {ZRILibrary::OnWorkerThread, false}}) {
        std::atomic<DWORD> thread = 0;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(AsyncTask(mode, 5, [&] { thread = GetCurrentThreadId(); }).start(), S_OK);
        while (!thread) { // completion wakes a loop that only waits for messages
            MSG message;
            GetMessageW(&message, nullptr, 0, 0);
            DispatchMessageW(&message);
        }
        EXPECT_GE(std::chrono::steady_clock::now() - start, 5ms);
        EXPECT_EQ(thread == GetCurrentThreadId(), onUiThread);
    }
}

TEST_F(Application, SurvivesWhatAsynchronousCallsThrow)
{
    std::atomic<int> calls = 0;
    const std::function<void()> failing[] = {
        [&] { ++calls, ThrowHR(E_ACCESSDENIED); },
        [&] { ++calls, throw std::runtime_error("no luck"); },
        [&] { ++calls, throw 1; },
    };
    for (const auto& function : failing) {
        AsyncTask task(ZRILibrary::OnUiThread, 0, function);
        task.start();
        task.start();
    }
    EXPECT_TRUE(RunUntil([&] { return calls == 6; }));
    EXPECT_EQ(CountLogged(L"ZRI: async: 0x80070005"), 2u);
    EXPECT_EQ(CountLogged(L"ZRI: Exception: no luck"), 2u);
    EXPECT_EQ(CountLogged(L"ZRI: Unknown exception"), 2u);
}

} // namespace
