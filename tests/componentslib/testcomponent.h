#pragma once
// A small component that the tests of this folder create, hold and release.

#include "general/componentslib/objectmodel/componentobject.h"

class ICounter : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{0B5F6E2A-6E0B-4E0A-9C8B-6F0C6C3E1A01}"_guid;

    virtual int Next() = 0;

protected:
    ~ICounter() = default;
};

class CCounter : public CComponentObjectBase, public ICounter, public IShutdown, public CWeakRefSourceImpl<CCounter> {
public:
    using InterfaceMap = Interfaces<ICounter, IShutdown, IWeakRefSource>;

    CCounter() { ++alive; }
    ~CCounter() override { --alive; }

    HRESULT FinalConstruct() { return constructResult; }
    int Next() override { return ++m_value; }
    HRESULT Shutdown() override { return S_OK; }

    static inline std::atomic<int> alive{0};
    static inline HRESULT constructResult = S_OK;

private:
    std::atomic<int> m_value{0};
};

template <class Interface, class Component = CCounter>
CComponentPtr<Interface> Make()
{
    CComponentPtr<Interface> component;
    HRX hr = CComponentObject<Component>::CreateInstance(Interface::InterfaceId, reinterpret_cast<void**>(&component));
    return component;
}
