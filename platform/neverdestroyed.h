#pragma once
// A static object that is constructed on first use and never destroyed, so that other threads and the destructors of
// other static objects can still use it after main has returned.
//
//     static NeverDestroyed<WindowTable> table;
//     return *table;

#include <cstddef>
#include <new>
#include <utility>

template <class T>
class NeverDestroyed {
public:
    template <class... Arguments>
    explicit NeverDestroyed(Arguments&&... arguments)
        : m_object(new(m_storage) T(std::forward<Arguments>(arguments)...))
    {
    }
    NeverDestroyed(const NeverDestroyed&) = delete;
    NeverDestroyed& operator=(const NeverDestroyed&) = delete;

    T& operator*() const { return *m_object; }
    T* operator->() const { return m_object; }
    T* Get() const { return m_object; }

private:
    alignas(T) std::byte m_storage[sizeof(T)];
    T* const m_object;
};
