#pragma once
// Per-thread caches of fonts, images and documents, keyed by text.
//
//     ThreadCache<Document> cache; // opens a scope on the thread's cache of documents
//     Document* document = cache.find(path);
//     if (!document)
//         document = &cache.insert(path, load(path));
//
// A thread has one cache for each type of value. It lives while a scope is open; scopes nest, and the last one to close
// destroys all values. Threads share nothing, so nothing is locked.

#include <memory>
#include <string>
#include <unordered_map>

namespace ZRILibrary {

// Makes `clear` part of clear_thread_caches on the calling thread. Enrolling a function again has no effect.
void enrol_thread_cache(void (*clear)());
// Destroys the values of all caches of the calling thread, even while scopes are open.
void clear_thread_caches();

template <typename Value>
class ThreadCache {
public:
    ThreadCache() : m_table(open_table()) {}
    // There is no move: a scope stays open until it is destroyed.
    ThreadCache(const ThreadCache&) = default;
    ThreadCache& operator=(const ThreadCache&) = default;

    // Returns null on a miss. A value stays at its address until it is removed.
    Value* find(const std::wstring& key) const
    {
        const auto entry = m_table->find(key);
        return entry == m_table->end() ? nullptr : &entry->second;
    }

    // Replaces the value that the key may have.
    Value& insert(const std::wstring& key, Value value) const
    {
        return m_table->insert_or_assign(key, std::move(value)).first->second;
    }

    // In both, the values leave the table before they are destroyed: their destructors may use the cache.
    bool remove(const std::wstring& key) const { return !m_table->extract(key).empty(); }
    void clear() const { Table().swap(*m_table); }

private:
    using Table = std::unordered_map<std::wstring, Value>;

    static std::shared_ptr<Table> open_table()
    {
        thread_local std::weak_ptr<Table> current;
        std::shared_ptr<Table> table = current.lock();
        if (!table) {
            current = table = std::make_shared<Table>();
            enrol_thread_cache([] { ThreadCache().clear(); });
        }
        return table;
    }

    std::shared_ptr<Table> m_table;
};

} // namespace ZRILibrary
