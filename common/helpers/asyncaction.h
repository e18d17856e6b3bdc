#pragma once
// Runs one action on a thread of its own: once after an initial delay, and again whenever the interval has passed since
// the end of the last run.
//
// The action gets the AsyncAction and may change the interval, and so decide on its own next run; 0 means none until
// somebody sets another. What it throws is logged and changes nothing. Any thread may call the operations, but the
// action itself must not destroy its AsyncAction.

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

    // Counts from the end of the last run: an interval that has passed already starts the next one at once.
    void SetInterval(std::chrono::seconds interval);
    std::chrono::milliseconds GetInterval() const;
    void Stop(); // no further run; one in progress goes on

private:
    using Clock = std::chrono::steady_clock;

    void WorkerLoop(std::chrono::seconds initialDelay);
    void Run() noexcept;

    const Action m_action;
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::chrono::milliseconds m_interval;
    bool m_stopped = false;
    std::thread m_worker; // the last member: it uses all others
};
