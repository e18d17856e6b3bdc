#include "platform/user/queue.h"

#include "platform/neverdestroyed.h"
#include "platform/process.h"
#include "platform/user/dispatch.h"
#include "platform/user/host.h"
#include "platform/user/windowtable.h"

#include <algorithm>
#include <filesystem>
#include <thread>
#include <unordered_map>
#include <utility>

namespace User {

namespace {

bool IsOwnRunningThread(DWORD thread)
{
    std::error_code ignored;
    return std::filesystem::exists("/proc/self/task/" + std::to_string(thread), ignored);
}

class QueueRegistry {
public:
    std::shared_ptr<MessageQueue> OfCaller()
    {
        const std::lock_guard lock(m_lock);
        return MakeIfNone(GetCurrentThreadId());
    }

    std::shared_ptr<MessageQueue> Of(DWORD thread)
    {
        const std::lock_guard lock(m_lock);
        if (const auto found = m_queues.find(thread); found != m_queues.end())
            return found->second;
        ForgetEnded();
        return !m_ended.contains(thread) && IsOwnRunningThread(thread) ? MakeIfNone(thread) : nullptr;
    }

    void Close(DWORD thread)
    {
        const std::lock_guard lock(m_lock);
        m_queues.erase(thread);
        ForgetEnded();
        m_ended[thread] = Clock::now();
    }

private:
    using Clock = std::chrono::steady_clock;

    const std::shared_ptr<MessageQueue>& MakeIfNone(DWORD thread)
    {
        std::shared_ptr<MessageQueue>& queue = m_queues[thread];
        if (!queue)
            queue = std::make_shared<MessageQueue>(thread);
        return queue;
    }

    // The kernel lists a thread for a moment after it was joined. Forget it later, because its id may be reused.
    void ForgetEnded()
    {
        std::erase_if(m_ended,
                      [now = Clock::now()](const auto& ended) { return now - ended.second > std::chrono::seconds(1); });
    }

    std::mutex m_lock;
    std::unordered_map<DWORD, std::shared_ptr<MessageQueue>> m_queues;
    std::unordered_map<DWORD, Clock::time_point> m_ended;
};

// Never destroyed: the main thread's queue is closed very late during process exit.
QueueRegistry& Registry()
{
    static NeverDestroyed<QueueRegistry> registry;
    return *registry;
}

std::shared_ptr<MessageQueue> MakeClosedQueue()
{
    const auto queue = std::make_shared<MessageQueue>(0);
    queue->Close();
    return queue;
}

} // namespace

bool MessageFilter::TakesWindow(HWND target) const
{
    return !window || target == window || IsChild(window, target);
}

MessageQueue& MessageQueue::Current()
{
    // Destructors that run after thread exit may still post and send; they get a closed queue.
    static NeverDestroyed<const std::shared_ptr<MessageQueue>> ended(MakeClosedQueue());
    thread_local MessageQueue* current = nullptr; // a plain pointer can be read while thread objects are torn down
    struct ThreadEnd {
        std::shared_ptr<MessageQueue> queue;
        ~ThreadEnd()
        {
            AbandonWindows(*queue);
            Registry().Close(queue->Thread());
            queue->Close();
            current = ended->get();
        }
    };

    if (!current) {
        thread_local const ThreadEnd end{Registry().OfCaller()};
        current = end.queue.get();
    }
    return *current;
}

std::shared_ptr<MessageQueue> MessageQueue::Of(DWORD thread)
{
    return Registry().Of(thread);
}

// Wakes the thread, wherever it waits. Releases the lock, because the pump is external code.
void MessageQueue::Notify(std::unique_lock<std::mutex>& lock)
{
    ++m_arrivals;
    MessagePump* const pump = std::exchange(m_sleepingPump, nullptr);
    lock.unlock();
    m_changed.notify_all();
    if (pump)
        pump->Wake();
}

bool MessageQueue::Post(const MSG& message)
{
    std::unique_lock lock(m_lock);
    if (m_closed)
        return false;
    m_posted.push_back(message);
    Notify(lock);
    return true;
}

bool MessageQueue::Send(const SentMessagePtr& message)
{
    std::unique_lock lock(m_lock);
    if (m_closed)
        return false;
    m_sent.push_back(message);
    Notify(lock);
    return true;
}

bool MessageQueue::SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure)
{
    std::unique_lock lock(m_lock);
    if (m_closed)
        return false;
    m_timers.Set(window, id, milliseconds, procedure);
    Notify(lock);
    return true;
}

bool MessageQueue::KillTimer(HWND window, UINT_PTR id)
{
    const std::lock_guard lock(m_lock);
    return m_timers.Kill(window, id);
}

void MessageQueue::PostQuit(int exitCode)
{
    std::unique_lock lock(m_lock);
    m_exitCode = exitCode;
    Notify(lock);
}

void MessageQueue::ForgetWindow(HWND window)
{
    std::vector<MSG> posted;
    std::vector<SentMessagePtr> sent;
    {
        const std::lock_guard lock(m_lock);
        m_timers.KillAll(window);
        std::erase_if(m_posted, [&](const MSG& message) {
            if (message.hwnd != window)
                return false;
            posted.push_back(message);
            return true;
        });
        std::erase_if(m_sent, [&](const SentMessagePtr& message) {
            if (message->window != window)
                return false;
            sent.push_back(message);
            return true;
        });
    }
    Discard(posted, sent);
}

void MessageQueue::Close()
{
    std::vector<MSG> posted;
    std::vector<SentMessagePtr> sent;
    {
        const std::lock_guard lock(m_lock);
        m_closed = true;
        m_timers.Clear();
        posted.assign(m_posted.begin(), m_posted.end());
        sent.assign(m_sent.begin(), m_sent.end());
        m_posted.clear();
        m_sent.clear();
    }
    Discard(posted, sent);
}

void MessageQueue::Discard(const std::vector<MSG>& posted, const std::vector<SentMessagePtr>& sent)
{
    for (const SentMessagePtr& message : sent)
        Finish(message, SentMessage::State::Undelivered, 0);
    for (const MSG& message : posted)
        ReleaseUndelivered(message);
}

void MessageQueue::Finish(const SentMessagePtr& message, SentMessage::State state, LRESULT result)
{
    MessageQueue& sender = *message->sender;
    {
        const std::lock_guard lock(sender.m_lock);
        message->result = result;
        message->state = state;
    }
    sender.m_changed.notify_all();
}

uint64_t MessageQueue::Arrivals()
{
    const std::lock_guard lock(m_lock);
    return m_arrivals;
}

void MessageQueue::NoteNews()
{
    const std::lock_guard lock(m_lock);
    ++m_arrivals;
}

void MessageQueue::RunSentMessages()
{
    for (;;) {
        SentMessagePtr message;
        {
            const std::lock_guard lock(m_lock);
            if (m_sent.empty())
                return;
            message = std::move(m_sent.front());
            m_sent.pop_front();
        }
        LRESULT result = 0;
        const bool delivered = CallWindow(message->window, message->message, message->wParam, message->lParam, result);
        Finish(message, delivered ? SentMessage::State::Replied : SentMessage::State::Undelivered, result);
    }
}

bool MessageQueue::WaitForReply(SentMessage& message)
{
    // Spin briefly: most replies arrive faster than a sleeping thread can be woken.
    const auto sleepAt = std::chrono::steady_clock::now() + std::chrono::microseconds(50);
    for (;;) {
        {
            std::unique_lock lock(m_lock);
            const auto arrived = [&] { return message.state != SentMessage::State::Waiting || !m_sent.empty(); };
            while (!arrived() && std::chrono::steady_clock::now() < sleepAt) {
                lock.unlock();
                std::this_thread::yield();
                lock.lock();
            }
            m_changed.wait(lock, arrived);
            if (message.state != SentMessage::State::Waiting)
                return message.state == SentMessage::State::Replied;
        }
        RunSentMessages();
    }
}

bool MessageQueue::TakePosted(const MessageFilter& filter, bool remove, MSG& message)
{
    const std::lock_guard lock(m_lock);
    const auto found = std::ranges::find_if(
        m_posted, [&filter](const MSG& posted) { return filter.Takes(posted.hwnd, posted.message); });
    if (found == m_posted.end())
        return false;
    message = *found;
    if (remove)
        m_posted.erase(found);
    return true;
}

bool MessageQueue::TakeQuit(bool remove, MSG& message)
{
    const std::lock_guard lock(m_lock);
    if (!m_exitCode)
        return false;
    message = {nullptr, WM_QUIT, WPARAM(*m_exitCode), 0, 0, {}};
    if (remove)
        m_exitCode.reset();
    return true;
}

bool MessageQueue::TakeTimer(const MessageFilter& filter, bool remove, MSG& message)
{
    if (!filter.TakesNumber(WM_TIMER))
        return false;
    const std::lock_guard lock(m_lock);
    const auto timer =
        m_timers.Due([&filter](const TimerList::Timer& due) { return filter.TakesWindow(due.window); }, remove);
    if (!timer)
        return false;
    message = {timer->window, WM_TIMER, timer->id, reinterpret_cast<LPARAM>(timer->procedure), 0, {}};
    return true;
}

void MessageQueue::Rest(uint64_t seen, const MessageFilter& filter, MessagePump* pump,
                        std::optional<TimerList::Clock::time_point> until)
{
    std::unique_lock lock(m_lock);
    if (m_arrivals != seen)
        return;
    if (filter.TakesNumber(WM_TIMER)) {
        const auto next =
            m_timers.Next([&filter](const TimerList::Timer& timer) { return filter.TakesWindow(timer.window); });
        if (next && (!until || *next < *until))
            until = next;
    }
    if (!pump) {
        const auto arrived = [&] { return m_arrivals != seen; };
        if (until)
            m_changed.wait_until(lock, *until, arrived);
        else
            m_changed.wait(lock, arrived);
        return;
    }
    m_sleepingPump = pump;
    lock.unlock();
    int milliseconds = -1;
    if (until) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(*until - TimerList::Clock::now()).count();
        milliseconds = int(std::max<int64_t>(left, 0));
    }
    pump->Wait(milliseconds);
    lock.lock();
    m_sleepingPump = nullptr;
}

} // namespace User
