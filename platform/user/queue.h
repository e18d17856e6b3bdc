#pragma once
// The message queue of one thread: messages sent by other threads, posted messages, the quit request, and timers.
//
// The queue outlives its thread while it is still referenced, and rejects all messages after the thread has exited.
// Input and painting are handled separately, by the thread alone (input.h, painting.h).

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

// A message sent from one thread to another. Its state is guarded by the lock of the sender's queue.
struct SentMessage {
    enum class State { Waiting, Replied, Undelivered };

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
    // Returns null if this process has no such thread. Creates the queue if a running thread has none yet.
    static std::shared_ptr<MessageQueue> Of(DWORD thread);

    DWORD Thread() const { return m_thread; }

    // Any thread. Returns false if the queue's thread has exited.
    bool Post(const MSG& message);
    bool Send(const SentMessagePtr& message);
    bool SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure);
    bool KillTimer(HWND window, UINT_PTR id);

    // For a destroyed window: kills its timers, fails pending sends, and passes posted messages to the undelivered
    // hook.
    void ForgetWindow(HWND window);
    // The same for all messages and timers, when the thread exits.
    void Close();

    // Only for the queue's own thread.
    void PostQuit(int exitCode);
    // Returns the number of arrivals so far. Anything that arrives while a loop searches for its message ends that
    // loop's next Rest, even if a nested loop has already seen the message and left it queued.
    uint64_t Arrivals();
    void NoteNews(); // counts an arrival that is stored outside the queue
    void RunSentMessages();
    bool TakePosted(const MessageFilter& filter, bool remove, MSG& message);
    bool TakeQuit(bool remove, MSG& message);
    bool TakeTimer(const MessageFilter& filter, bool remove, MSG& message);
    // Waits until there are more arrivals than those seen, or a wanted timer is due, or `until` is reached.
    void Rest(uint64_t seen, const MessageFilter& filter, MessagePump* pump,
              std::optional<TimerList::Clock::time_point> until);
    // Waits for the reply, and processes messages sent to this thread meanwhile. Returns false if undelivered.
    bool WaitForReply(SentMessage& message);

private:
    void Notify(std::unique_lock<std::mutex>& lock);
    void Finish(const SentMessagePtr& message, SentMessage::State state, LRESULT result);
    void Discard(const std::vector<MSG>& posted, const std::vector<SentMessagePtr>& sent);

    const DWORD m_thread;

    std::mutex m_lock; // guards the members below
    std::condition_variable m_changed;
    std::deque<MSG> m_posted;
    std::deque<SentMessagePtr> m_sent;
    TimerList m_timers;
    std::optional<int> m_exitCode;
    uint64_t m_arrivals = 0;
    bool m_closed = false;
    MessagePump* m_sleepingPump = nullptr; // set while the thread waits in the pump
};

} // namespace User
