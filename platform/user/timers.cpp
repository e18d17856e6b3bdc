#include "platform/user/timers.h"

#include <algorithm>

namespace User {

// Shorter periods would keep the loop permanently busy.
static constexpr std::chrono::milliseconds shortestPeriod{10};

void TimerList::Set(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure)
{
    Kill(window, id);
    StartPeriod({window, id, std::max(std::chrono::milliseconds(milliseconds), shortestPeriod), procedure});
}

void TimerList::StartPeriod(const Timer& timer)
{
    m_byId[{timer.window, timer.id}] = m_byTime.emplace(Clock::now() + timer.period, timer);
}

bool TimerList::Kill(HWND window, UINT_PTR id)
{
    const auto timer = m_byId.find({window, id});
    if (timer == m_byId.end())
        return false;
    m_byTime.erase(timer->second);
    m_byId.erase(timer);
    return true;
}

void TimerList::KillAll(HWND window)
{
    for (auto timer = m_byId.lower_bound({window, 0}); timer != m_byId.end() && timer->first.first == window;) {
        m_byTime.erase(timer->second);
        timer = m_byId.erase(timer);
    }
}

void TimerList::Clear()
{
    m_byId.clear();
    m_byTime.clear();
}

std::optional<TimerList::Timer> TimerList::Due(const Test& wanted, bool take)
{
    if (m_byTime.empty())
        return std::nullopt;
    const auto end = m_byTime.upper_bound(Clock::now());
    const auto first = std::find_if(m_byTime.begin(), end, [&](const auto& entry) { return wanted(entry.second); });
    if (first == end)
        return std::nullopt;
    const Timer found = first->second;
    if (take) {
        m_byTime.erase(first);
        StartPeriod(found);
    }
    return found;
}

std::optional<TimerList::Clock::time_point> TimerList::Next(const Test& wanted) const
{
    const auto next = std::ranges::find_if(m_byTime, [&](const auto& entry) { return wanted(entry.second); });
    return next == m_byTime.end() ? std::nullopt : std::optional(next->first);
}

} // namespace User
