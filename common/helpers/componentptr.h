#pragma once
// A smart pointer to a component interface. It owns one reference unless it is empty. A pointer object is not
// thread-safe, but the component may be shared between threads.

#include "platform/errors.h"

#include <cstring>
#include <utility>

template <class Interface>
class CComponentPtr {
public:
    CComponentPtr() = default;
    CComponentPtr(std::nullptr_t) {}
    // With `attach` the pointer takes over a reference that the caller owns already.
    CComponentPtr(Interface* component, bool attach = false) : m_component(component)
    {
        if (m_component && !attach)
            m_component->AddRef();
    }
    CComponentPtr(const CComponentPtr& other) : CComponentPtr(other.m_component) {}
    CComponentPtr(CComponentPtr&& other) noexcept : m_component(std::exchange(other.m_component, nullptr)) {}
    ~CComponentPtr()
    {
        if (m_component)
            m_component->Release();
    }

    CComponentPtr& operator=(const CComponentPtr& other)
    {
        CComponentPtr(other).Swap(*this);
        return *this;
    }
    CComponentPtr& operator=(CComponentPtr&& other) noexcept
    {
        CComponentPtr(std::move(other)).Swap(*this);
        return *this;
    }
    CComponentPtr& operator=(Interface* component)
    {
        Reset(component);
        return *this;
    }

    // Adds the new reference before releasing the old one, because the old component may be keeping the new one alive.
    void Reset(Interface* component = nullptr)
    {
        if (component != m_component)
            CComponentPtr(component).Swap(*this);
    }
    void Swap(CComponentPtr& other) noexcept { std::swap(m_component, other.m_component); }
    // Passes ownership of the reference to the caller.
    [[nodiscard]] Interface* Detach() { return std::exchange(m_component, nullptr); }

    explicit operator bool() const { return m_component != nullptr; }
    Interface* Get() const { return m_component; }
    Interface* operator->() const { return m_component; }
    Interface& operator*() const { return *m_component; }
    bool operator==(const CComponentPtr& other) const { return m_component == other.m_component; }

    // For output arguments: releases the reference and returns the address of the empty pointer.
    Interface** operator&()
    {
        Reset();
        return &m_component;
    }

    // The out pointer changes only on success.
    template <class Other>
    HRESULT QueryInterface(CComponentPtr<Other>& out, REFIID id = Other::InterfaceId) const
    {
        if (!m_component)
            return E_POINTER;
        CComponentPtr<Other> found;
        const HRESULT result = m_component->QueryInterface(id, reinterpret_cast<void**>(&found));
        if (SUCCEEDED(result))
            out = std::move(found);
        return result;
    }

private:
    Interface* m_component = nullptr;
};

// Orders GUIDs by their bytes in memory. Used by every map with GUID keys.
struct GuidLess {
    bool operator()(REFGUID left, REFGUID right) const { return std::memcmp(&left, &right, sizeof(GUID)) < 0; }
};
