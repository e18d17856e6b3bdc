#include "common/helpers/asyncaction.h"

#include "common/errorhandling/log.h"

#include <algorithm>
#include <system_error>

namespace {

using namespace std::chrono_literals;

// Longer delays would overflow the clock; the limit is too long to matter in practice.
std::chrono::seconds Bounded(std::chrono::seconds delay)
{
    constexpr std::chrono::seconds century = std::chrono::years(100);
    return std::clamp(delay, 0s, century);
}

} // namespace

AsyncAction::AsyncAction(std::chrono::seconds interval, std::chrono::seconds initialDelay, Action action)
    : m_action(std::move(action))
    , m_interval(Bounded(interval))
{
    try {
        m_worker = std::thread(&AsyncAction::WorkerLoop, this, Bounded(initialDelay));
    } catch (const std::system_error& error) {
        ThrowHR(HRESULT_FROM_WIN32(Win32FromErrno(error.code().value())));
    }
}

AsyncAction::AsyncAction(std::chrono::seconds interval, Action action)
    : AsyncAction(interval, interval, std::move(action))
{
}

AsyncAction::~AsyncAction()
{
    Stop();
    m_worker.join();
}

void AsyncAction::SetInterval(std::chrono::seconds interval)
{
    {
        std::lock_guard lock(m_mutex);
        if (m_interval == Bounded(interval))
            return;
        m_interval = Bounded(interval);
    }
    m_changed.notify_all();
}

std::chrono::milliseconds AsyncAction::GetInterval() const
{
    std::lock_guard lock(m_mutex);
    return m_interval;
}

void AsyncAction::Stop()
{
    {
        std::lock_guard lock(m_mutex);
        m_stopped = true;
    }
    m_changed.notify_all();
}

void AsyncAction::WorkerLoop(std::chrono::seconds initialDelay)
{
    TraceScope trace(DBG, L"AsyncAction thread");
    std::unique_lock lock(m_mutex);
    const Clock::time_point firstRun = Clock::now() + initialDelay;
    m_changed.wait_until(lock, firstRun, [this] { return m_stopped; });
    while (!m_stopped) {
        lock.unlock();
        Run();
        lock.lock();
        const Clock::time_point lastRun = Clock::now();
        const auto nextRun = [&] { return m_interval == 0ms ? Clock::time_point::max() : lastRun + m_interval; };
        while (!m_stopped && Clock::now() < nextRun())
            m_changed.wait_until(lock, nextRun());
    }
}

void AsyncAction::Run() noexcept
{
    try {
        TraceScope trace(DBG2, L"Executing AsyncAction");
        m_action(*this);
    } catch (...) {
        LogCurrentException(L"Executing AsyncAction");
    }
}
