#pragma once
// The timers of one thread. Guarded by the lock of its message queue.

#include "platform/windowtypes.h"

#include <chrono>
#include <functional>
#include <map>
#include <optional>

namespace User {

class TimerList {
public:
    using Clock = std::chrono::steady_clock;

    struct Timer {
        HWND window;
        UINT_PTR id;
        std::chrono::milliseconds period;
        TIMERPROC procedure;
    };
    using Test = std::function<bool(const Timer& timer)>;

    void Set(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure); // restarts an existing timer
    bool Kill(HWND window, UINT_PTR id);
    void KillAll(HWND window);
    void Clear();

    // Returns the timer that has been due longest, if any. With `take`, starts its next period.
    std::optional<Timer> Due(const Test& wanted, bool take);
    std::optional<Clock::time_point> Next(const Test& wanted) const;

private:
    using ByTime = std::multimap<Clock::time_point, Timer>; // keyed by due time

    void StartPeriod(const Timer& timer);

    ByTime m_byTime;
    std::map<std::pair<HWND, UINT_PTR>, ByTime::iterator> m_byId;
};

} // namespace User
