#pragma once
// Maps handles to objects. A handle is a small number that is never reused, so a stale one finds nothing. Thread-safe.

#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace QtLayer {

template <typename Object, typename Handle>
class HandleTable {
public:
    explicit HandleTable(uint32_t first) : m_next(first) {}

    Handle Add(std::shared_ptr<Object> object)
    {
        const std::lock_guard lock(m_mutex);
        m_objects.emplace(m_next, std::move(object));
        return reinterpret_cast<Handle>(uintptr_t(m_next++));
    }

    std::shared_ptr<Object> Find(Handle handle) const
    {
        const std::lock_guard lock(m_mutex);
        const auto found = m_objects.find(reinterpret_cast<uintptr_t>(handle));
        return found == m_objects.end() ? nullptr : found->second;
    }

    // Returns the object, so that the caller releases it outside the lock.
    std::shared_ptr<Object> Remove(Handle handle)
    {
        const std::lock_guard lock(m_mutex);
        const auto node = m_objects.extract(reinterpret_cast<uintptr_t>(handle));
        return node.empty() ? nullptr : std::move(node.mapped());
    }

private:
    mutable std::mutex m_mutex;
    std::unordered_map<uintptr_t, std::shared_ptr<Object>> m_objects;
    uintptr_t m_next;
};

} // namespace QtLayer
