#include "common/helpers/asyncaction.h"

#include "common/errorhandling/results.h"
#include "tests/foundation/loglines.h"

#include <gtest/gtest.h>

#include <atomic>
#include <memory>

namespace {

using namespace std::chrono_literals;

class RunCounter {
public:
    void Add()
    {
        std::lock_guard lock(m_mutex);
        ++m_runs;
        m_changed.notify_all();
    }
    // Returns false on time-out.
    bool WaitFor(int runs, std::chrono::milliseconds time = 10s)
    {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, time, [&] { return m_runs >= runs; });
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    int m_runs = 0;
};

TEST(AsyncAction, RunsOnceAndAgainWhenAnIntervalIsSet)
{
    RunCounter runs;
    AsyncAction action(0s, [&](AsyncAction&) { runs.Add(); });
    ASSERT_TRUE(runs.WaitFor(1));
    EXPECT_FALSE(runs.WaitFor(2, 50ms));
    action.SetInterval(1s);
    EXPECT_EQ(action.GetInterval(), 1000ms);
    EXPECT_TRUE(runs.WaitFor(2));
    action.SetInterval(1h);
    action.SetInterval(0s);
    EXPECT_FALSE(runs.WaitFor(3, 1100ms));
}

TEST(AsyncAction, FailuresAreLoggedAndChangeNothing)
{
    const LogLines log;
    RunCounter runs;
    const AsyncAction action(1s, 0s, [&](AsyncAction& self) {
        EXPECT_EQ(self.GetInterval(), 1s);
        runs.Add();
        if (!runs.WaitFor(2, 0ms))
            ThrowHR(E_ACCESSDENIED);
        throw std::runtime_error("broken");
    });
    ASSERT_TRUE(runs.WaitFor(3));
    const std::vector<std::wstring> failures = log.Find(L"Executing AsyncAction failed: ");
    ASSERT_GE(failures.size(), 2u);
    EXPECT_NE(failures[0].find(L"0x80070005"), std::wstring::npos);
    EXPECT_NE(failures[1].find(L"broken"), std::wstring::npos);
}

TEST(AsyncAction, EndsWhileWaitingAndAfterARun)
{
    std::atomic<int> runs{0};
    for (const std::chrono::seconds delay : {std::chrono::seconds::max(), 3600s})
        AsyncAction(0s, delay, [&](AsyncAction&) { ++runs; });
    EXPECT_EQ(runs, 0);

    RunCounter started;
    auto action = std::make_unique<AsyncAction>(0s, [&](AsyncAction& self) {
        self.SetInterval(1s);
        started.Add();
        std::this_thread::sleep_for(50ms);
        ++runs;
    });
    ASSERT_TRUE(started.WaitFor(1));
    action.reset();
    EXPECT_EQ(runs, 1);
}

} // namespace
