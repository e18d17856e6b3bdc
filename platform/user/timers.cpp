#include "platform/user/timers.h"

#include <algorithm>

namespace User {

namespace {

// Shorter periods would keep the loop from ever resting.
constexpr std::chrono::milliseconds shortestPeriod{10};

bool DueEarlier(const TimerList::Timer& left, const TimerList::Timer& right)
{
    return left.due < right.due;
}

} // namespace

std::vector<TimerList::Timer>::iterator TimerList::Find(HWND window, UINT_PTR id)
{
    return std::ranges::find_if(m_timers, [=](const Timer& timer) { return timer.window == window && timer.id == id; });
}

void TimerList::Set(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure)
{
    const auto period = std::max(std::chrono::milliseconds(milliseconds), shortestPeriod);
    const Timer timer = {window, id, period, procedure, Clock::now() + period};
    if (const auto running = Find(window, id); running != m_timers.end())
        *running = timer;
    else
        m_timers.push_back(timer);
}

bool TimerList::Kill(HWND window, UINT_PTR id)
{
    const auto timer = Find(window, id);
    if (timer == m_timers.end())
        return false;
    m_timers.erase(timer);
    return true;
}

void TimerList::KillAll(HWND window)
{
    std::erase_if(m_timers, [=](const Timer& timer) { return timer.window == window; });
}

std::optional<TimerList::Timer> TimerList::Due(const Test& wanted, bool take)
{
    if (m_timers.empty())
        return std::nullopt;
    const auto now = Clock::now();
    Timer* first = nullptr;
    for (Timer& timer : m_timers)
        if (timer.due <= now && (!first || DueEarlier(timer, *first)) && wanted(timer))
            first = &timer;
    if (!first)
        return std::nullopt;
    const Timer found = *first;
    if (take)
        first->due = now + first->period;
    return found;
}

std::optional<TimerList::Clock::time_point> TimerList::Next(const Test& wanted) const
{
    std::optional<Clock::time_point> next;
    for (const Timer& timer : m_timers)
        if ((!next || timer.due < *next) && wanted(timer))
            next = timer.due;
    return next;
}

} // namespace User
