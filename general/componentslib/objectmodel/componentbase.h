#pragma once
// The basic component interfaces.
//
// A component is accessed only through interfaces, each identified by a GUID. It is destroyed when its last reference
// is released; all its interfaces share one reference count. The order of the operations is a binary contract with
// separately built modules.

#include "platform/errors.h"

class IHVNode;

class IComponentBase {
public:
    static constexpr GUID InterfaceId = "{51C3FBA2-85FE-436B-A0FF-1C61A5C0C585}"_guid;

    virtual uint32_t AddRef() = 0;  // returns the new count
    virtual uint32_t Release() = 0; // returns the new count
    // Leaves `out` unchanged when it returns E_NOINTERFACE.
    virtual HRESULT QueryInterface(REFIID id, void** out) = 0;

protected:
    ~IComponentBase() = default;
};

// Required of every component that is created with a configuration node. The node is valid only during the call.
class IConfigurable : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{9FD0681A-A35D-48EF-A226-DE3846E19D38}"_guid;

    virtual HRESULT Configure(IHVNode* configuration) = 0;

protected:
    ~IConfigurable() = default;
};

// Called on every instance that implements it when its container shuts down.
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
    // Called once during the target's destruction, on the thread that released it, with the weak reference's lock held.
    // Do not wait here for a thread that may be using that weak reference.
    virtual HRESULT OnTargetReleased(IWeakReference* reference) = 0;

protected:
    ~IWeakReferenceListener() = default;
};

class IWeakReference : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{B114EFFB-7880-43B8-9A2A-40BE1DD57D5E}"_guid;

    // Returns S_FALSE and null once the target is destroyed. The caller must not hold a lock that its own listener
    // takes.
    virtual HRESULT Resolve(REFIID id, void** out) = 0;
    virtual HRESULT AddReleaseListener(IWeakReferenceListener* listener) = 0; // adds no reference; may be added twice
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
