#pragma once
// The timers of one thread. Not locked: its message queue guards it.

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

    void Set(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure); // restarts one that runs
    bool Kill(HWND window, UINT_PTR id);
    void KillAll(HWND window);
    void Clear();

    // The one that has been due for longest, if any; `take` starts its next period.
    std::optional<Timer> Due(const Test& wanted, bool take);
    std::optional<Clock::time_point> Next(const Test& wanted) const;

private:
    using ByTime = std::multimap<Clock::time_point, Timer>; // the time when they are due

    void StartPeriod(const Timer& timer);

    ByTime m_byTime;
    std::map<std::pair<HWND, UINT_PTR>, ByTime::iterator> m_byId;
};

} // namespace User
