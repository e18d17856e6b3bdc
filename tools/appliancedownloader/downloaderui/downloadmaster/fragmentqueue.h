#pragma once
// Hands the fragments of a download to its workers, first in, first out. Thread-safe.

#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

template <class Item>
class CBlockingQueue {
public:
    // Accepted after Close too: a worker may have to put its item back.
    void Push(Item item)
    {
        {
            std::lock_guard lock(m_mutex);
            m_items.push_back(std::move(item));
        }
        m_changed.notify_one();
    }

    // The same, for an item that must be the next one out.
    void PushFront(Item item)
    {
        {
            std::lock_guard lock(m_mutex);
            m_items.push_front(std::move(item));
        }
        m_changed.notify_one();
    }

    // Waits while the queue is open and empty. Returns false, with `item` unchanged, when it is closed and empty.
    bool Pop(Item& item)
    {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [this] { return !m_items.empty() || m_closed; });
        if (m_items.empty())
            return false;
        Item front = std::move(m_items.front());
        m_items.pop_front();
        lock.unlock();
        item = std::move(front); // may destroy what `item` held
        return true;
    }

    // From now on Pop does not wait. A closed queue cannot be reopened.
    void Close()
    {
        {
            std::lock_guard lock(m_mutex);
            m_closed = true;
        }
        m_changed.notify_all();
    }

    void Clear()
    {
        std::deque<Item> dropped; // destroyed outside the lock
        std::lock_guard lock(m_mutex);
        dropped.swap(m_items);
    }

    size_t GetSize() const
    {
        std::lock_guard lock(m_mutex);
        return m_items.size();
    }

private:
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<Item> m_items;
    bool m_closed = false;
};
