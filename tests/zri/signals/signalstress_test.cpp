// Everything at once: threads raise signals in every way while objects are created and destroyed, connections change,
// and the application quits and starts again. SIGNAL_STRESS_SECONDS makes it last longer.

#include "common/zri/zri_async.h"
#include "platform/process.h"
#include "tests/zri/signals/applicationfixture.h"

#include <atomic>
#include <cstdlib>
#include <future>
#include <optional>
#include <thread>

namespace {

using zri::signals::emit_signal;
using zri::signals::post_signal;

constexpr LONG Counted = 7;

// Every call has a unique number. None may arrive twice, and none that was reported as delivered may be lost.
class CallBook {
public:
    int32_t Open() { return int32_t(m_next++); }
    bool HasRoom() const { return m_next + 100 < m_calls.size(); }
    void Note(int32_t number) { ++m_calls[size_t(number)]; }
    int Count(int32_t number) const { return m_calls[size_t(number)]; }
    bool HasDoubles() const
    {
        return std::ranges::any_of(m_calls, [](const std::atomic<uint8_t>& calls) { return calls > 1; });
    }
    size_t Size() const { return m_next; }

private:
    std::vector<std::atomic<uint8_t>> m_calls = std::vector<std::atomic<uint8_t>>(1 << 24);
    std::atomic<size_t> m_next = 0;
};

struct Shared {
    CallBook book;
    std::atomic<int> lateCalls = 0;      // on destroyed objects
    std::atomic<int> misplacedCalls = 0; // off the UI thread
    std::atomic<int> wrongResults = 0;
};
Shared* shared = nullptr;

class Target {
public:
    ~Target() { m_alive = false; }

    LONG Count(int32_t number)
    {
        shared->lateCalls += !m_alive;
        shared->misplacedCalls += GetCurrentThreadId() != m_thread;
        shared->book.Note(number);
        return Counted;
    }

private:
    const DWORD m_thread = GetCurrentThreadId();
    bool m_alive = true;
    SignalObject m_signalObject{this, L"StressTarget"};
};

const ClassSlots<Target> targetSlots{L"StressTarget", make_slot<&Target::Count>(L"count")};

// Returns when the function has run or was dropped. Without it, posted signals would pile up.
void WaitForCall(ZRILibrary::AsyncTaskMode mode, const std::function<void()>& function)
{
    auto end = std::make_shared<std::promise<void>>();
    const std::future<void> ended = end->get_future();
    ZRILibrary::AsyncTask(mode, 0, [function, end = std::move(end)] {
        function();
        end->set_value();
    }).start();
    ended.wait();
}

void RaiseSignals(Target* target, Target* transient, const std::atomic<bool>& stop)
{
    CallBook& book = shared->book;
    for (unsigned round = 0; !stop && book.HasRoom(); ++round) {
        Target* const receiver = round % 3 ? target : transient;
        const int32_t number = book.Open();
        switch (round % 5) {
        case 0:
            post_signal(receiver, L"count", number);
            break;
        case 1:
            SignalBatch(receiver, L"count").add_param(number).post_with_time_out(1);
            break;
        case 2:
            WaitForCall(round % 2 ? ZRILibrary::OnUiThread : ZRILibrary::OnWorkerThread,
                        [=] { emit_signal(target, L"count", number); });
            break;
        default:
            const LONG result = emit_signal(receiver, L"go", number);
            shared->wrongResults += (result == Counted) != (book.Count(number) == 1);
        }
    }
}

TEST_F(Signals, SurviveTheApplicationsEndAndEverythingElse)
{
    using Clock = std::chrono::steady_clock;
    const char* const seconds = getenv("SIGNAL_STRESS_SECONDS");
    const Clock::time_point end = Clock::now() + std::chrono::seconds(seconds ? atoi(seconds) : 1);
    const auto state = std::make_unique<Shared>();
    shared = state.get();

    ZRILibrary::ZriApplication& application = ZRILibrary::get_application();
    application.app_start(true);
    Target target;
    std::optional<Target> transient(std::in_place);
    std::atomic<bool> stop = false;
    std::atomic<int> running = 4;
    std::vector<std::thread> threads;
    for (int i = running; i > 0; --i)
        threads.emplace_back([&, other = &*transient] {
            RaiseSignals(&target, other, stop);
            --running;
        });

    const Clock::time_point latest = end + std::chrono::minutes(1); // allow for a loaded machine
    for (int round = 1; Clock::now() < end || (state->book.Size() <= 100 && Clock::now() < latest); ++round) {
        transient.emplace();
        ZRILibrary::connect_signal(&target, L"go", &target, L"count");
        ZRILibrary::connect_signal(&*transient, L"go", round % 2 ? &target : &*transient, L"count");
        MessageWindow::RunPending();
        if (round % 16 == 0) {
            application.app_quit();
            application.app_start(true);
        }
    }
    stop = true;
    while (running)
        MessageWindow::RunPending();
    for (std::thread& thread : threads)
        thread.join();
    application.app_quit();
    EXPECT_EQ(state->lateCalls, 0);
    EXPECT_EQ(state->misplacedCalls, 0);
    EXPECT_EQ(state->wrongResults, 0);
    EXPECT_FALSE(state->book.HasDoubles());
    EXPECT_GT(state->book.Size(), 100u);
}

} // namespace
