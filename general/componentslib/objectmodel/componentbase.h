#pragma once
// The interfaces that every component may offer.
//
// A component is reached only through interfaces that a GUID identifies, and lives as long as somebody holds a
// reference; all its interfaces share one count. The order of the operations is a binary contract with separately built
// modules.

#include "platform/errors.h"

class IHVNode;

class IComponentBase {
public:
    static constexpr GUID InterfaceId = "{51C3FBA2-85FE-436B-A0FF-1C61A5C0C585}"_guid;

    virtual uint32_t AddRef() = 0;  // the count afterwards
    virtual uint32_t Release() = 0; // the count afterwards
    // E_NOINTERFACE leaves `out` as it was.
    virtual HRESULT QueryInterface(REFIID id, void** out) = 0;

protected:
    ~IComponentBase() = default;
};

// Asked of every component that is created with a configuration node. The node is valid for the call only.
class IConfigurable : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{9FD0681A-A35D-48EF-A226-DE3846E19D38}"_guid;

    virtual HRESULT Configure(IHVNode* configuration) = 0;

protected:
    ~IConfigurable() = default;
};

// Asked of every instance when its container shuts down.
class IShutdown : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{45622F80-2F68-4571-BCBC-70651601771B}"_guid;

    virtual HRESULT Shutdown() = 0;

protected:
    ~IShutdown() = default;
};

class IWeakReference;

class IWeakReferenceListener : public IComponentBase {
public:
    // Called once as the target dies, on the thread that released it, while the weak reference holds its own lock: do
    // not wait here for anybody who may be asking that weak reference.
    virtual HRESULT OnTargetReleased(IWeakReference* reference) = 0;

protected:
    ~IWeakReferenceListener() = default;
};

class IWeakReference : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{B114EFFB-7880-43B8-9A2A-40BE1DD57D5E}"_guid;

    // S_FALSE and null once the target is gone. A caller that also listens must not hold the lock its listener takes.
    virtual HRESULT Resolve(REFIID id, void** out) = 0;
    virtual HRESULT AddReleaseListener(IWeakReferenceListener* listener) = 0;    // not counted; may be added twice
    virtual HRESULT RemoveReleaseListener(IWeakReferenceListener* listener) = 0; // removes every entry

protected:
    ~IWeakReference() = default;
};

class IWeakRefSource : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{A85AE290-89EE-46E0-9395-3AAB22F29105}"_guid;

    virtual HRESULT GetWeakReference(IWeakReference** out) = 0;

protected:
    ~IWeakRefSource() = default;
};
