#pragma once
// The message queue of one thread: what was sent by other threads, what was posted, the wish to quit, and timers.
//
// The queue outlives its thread for as long as somebody holds it; from the thread's end on it refuses everything. Input
// and painting are not here: they belong to the thread alone (input.h, painting.h).

#include "platform/user/timers.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

namespace User {

class MessagePump;
class MessageQueue;

// Which messages a loop asks for: a window with its children, and a range of numbers (0 to 0: all).
struct MessageFilter {
    HWND window = nullptr;
    UINT first = 0;
    UINT last = 0;

    bool TakesNumber(UINT message) const { return (!first && !last) || (message >= first && message <= last); }
    bool TakesWindow(HWND target) const;
    bool Takes(HWND target, UINT message) const { return TakesNumber(message) && TakesWindow(target); }
};

// A message on its way from one thread to another. Its state belongs to the sender's queue and is guarded by its lock.
struct SentMessage {
    enum class State { Waiting, Answered, Undelivered };

    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    std::shared_ptr<MessageQueue> sender;
    LRESULT result = 0;
    State state = State::Waiting;
};
using SentMessagePtr = std::shared_ptr<SentMessage>;

class MessageQueue : public std::enable_shared_from_this<MessageQueue> {
public:
    explicit MessageQueue(DWORD thread) : m_thread(thread) {}

    // The calling thread's own queue.
    static MessageQueue& Current();
    // Null when this process has no such thread. A thread that runs gets its queue here, before it asks for messages.
    static std::shared_ptr<MessageQueue> Of(DWORD thread);

    DWORD Thread() const { return m_thread; }

    // Any thread. FALSE: the thread has ended.
    bool Post(const MSG& message);
    bool Send(const SentMessagePtr& message);
    bool SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure);
    bool KillTimer(HWND window, UINT_PTR id);

    // The window is gone: its timers end, its senders are told, its posted messages go to the undelivered hook.
    void ForgetWindow(HWND window);
    // The thread is gone: the same for everything.
    void Close();

    // For the queue's own thread.
    void PostQuit(int exitCode);
    // How much has arrived so far. What comes while a loop looks for its message ends its next Rest, also when a loop
    // inside one of the handlers on the way has seen it and left it.
    uint64_t Arrivals();
    void NoteNews(); // something that the queue does not hold itself has arrived
    void RunSentMessages();
    bool TakePosted(const MessageFilter& filter, bool remove, MSG& message);
    bool TakeQuit(bool remove, MSG& message);
    bool TakeTimer(const MessageFilter& filter, bool remove, MSG& message);
    // Waits until there are more arrivals than those seen, or a wanted timer is due, or `until` is reached.
    void Rest(uint64_t seen, const MessageFilter& filter, MessagePump* pump,
              std::optional<TimerList::Clock::time_point> until);
    // Waits for the answer and runs what is sent to this thread meanwhile. FALSE: undelivered.
    bool WaitForAnswer(SentMessage& message);

private:
    void Notify(std::unique_lock<std::mutex>& lock);
    void Finish(const SentMessagePtr& message, SentMessage::State state, LRESULT result);
    void Discard(const std::vector<MSG>& posted, const std::vector<SentMessagePtr>& sent);

    const DWORD m_thread;

    std::mutex m_lock; // guards all that follows
    std::condition_variable m_changed;
    std::deque<MSG> m_posted;
    std::deque<SentMessagePtr> m_sent;
    TimerList m_timers;
    std::optional<int> m_exitCode;
    uint64_t m_arrivals = 0;
    bool m_closed = false;
    MessagePump* m_sleepingPump = nullptr; // set while the thread waits there
};

} // namespace User
