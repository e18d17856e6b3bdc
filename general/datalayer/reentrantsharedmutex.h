#pragma once
// A readers-writer mutex for std::lock_guard and std::shared_lock. The writing thread may lock again, for writing or
// reading, without deadlock. A reader must not lock again.

#include <atomic>
#include <mutex>
#include <shared_mutex>
#include <thread>

class ReentrantSharedMutex {
public:
    void lock()
    {
        if (!IsOwner()) {
            std::lock_guard turn(m_turn);
            m_mutex.lock();
            m_owner = std::this_thread::get_id();
        }
        ++m_depth;
    }

    void unlock()
    {
        if (--m_depth != 0)
            return;
        m_owner = std::thread::id();
        m_mutex.unlock();
    }

    void lock_shared()
    {
        if (IsOwner())
            return;
        std::lock_guard turn(m_turn);
        m_mutex.lock_shared();
    }

    void unlock_shared()
    {
        if (!IsOwner())
            m_mutex.unlock_shared();
    }

private:
    bool IsOwner() const { return m_owner == std::this_thread::get_id(); }

    std::mutex m_turn; // readers queue here behind a waiting writer, so they cannot starve it
    std::shared_mutex m_mutex;
    std::atomic<std::thread::id> m_owner{};
    int m_depth = 0; // recursion depth of the writer
};
