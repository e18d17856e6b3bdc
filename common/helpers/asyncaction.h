#pragma once
// Runs one action on a thread of its own: once after an initial delay, and again whenever the interval has passed since
// the end of the last run.
//
// The action receives the AsyncAction and may change the interval to schedule its next run; 0 suspends the runs until
// another interval is set. Exceptions from the action are logged and otherwise ignored. All methods are thread-safe,
// but the action must not destroy its own AsyncAction.

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class AsyncAction {
public:
    using Action = std::function<void(AsyncAction&)>;

    // Throws an HRX when the thread cannot be started.
    AsyncAction(std::chrono::seconds interval, std::chrono::seconds initialDelay, Action action);
    AsyncAction(std::chrono::seconds interval, Action action); // the first run comes after one interval
    ~AsyncAction();                                            // waits for a run in progress
    AsyncAction(const AsyncAction&) = delete;
    AsyncAction& operator=(const AsyncAction&) = delete;

    // The interval counts from the end of the last run. If it has already elapsed, the next run starts immediately.
    void SetInterval(std::chrono::seconds interval);
    std::chrono::milliseconds GetInterval() const;
    void Stop(); // prevents further runs; a run in progress continues

private:
    using Clock = std::chrono::steady_clock;

    void WorkerLoop(std::chrono::seconds initialDelay);
    void Run() noexcept;

    const Action m_action;
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::chrono::milliseconds m_interval;
    bool m_stopped = false;
    std::thread m_worker; // must be last: the thread uses all other members
};
