#pragma once
// The interfaces of the components library's managers.
//
// All operations are thread-safe. Their order is a binary contract with other modules. The caller owns a reference to
// each returned component. A null required pointer fails with E_POINTER.

#include "general/componentslib/objectmodel/componentbase.h"

// A container holds the named instances of one scope. Names are case-sensitive.
class IInstancesContainer : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{AD8A06C8-ABBE-42FF-A6F3-3F3123DEEE75}"_guid;

    enum Flags : uint32_t { Strong = 0, Weak = 1 };

    // Shuts the instances down, the oldest first, and releases them, the newest first.
    virtual HRESULT Shutdown() = 0;
    virtual HRESULT GetScopeTag(const wchar_t** tag) = 0; // valid while the container lives
    // A null instance removes the name. `previous` may be null.
    virtual HRESULT SetNamedInstance(const wchar_t* name, IComponentBase* instance, uint32_t flags,
                                     IComponentBase** previous) = 0;
    // Returns ERROR_NOT_FOUND as an HRESULT and leaves `out` unchanged if the instance does not exist.
    virtual HRESULT GetNamedInstance(const wchar_t* name, REFIID interfaceId, void** out) = 0;
    virtual HRESULT IsShuttingDown(BOOL* out) = 0;

protected:
    ~IInstancesContainer() = default;
};

// Tracks the active container of each scope, and creates the configured instances. A null scope tag means "Global",
// except in look-ups, where it means every entered scope, the newest first.
class INamedInstanceMgr : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{60CC7B4C-1FF7-4C80-9C97-D4DFBE3AA1B0}"_guid;

    virtual HRESULT Shutdown() = 0;                           // leaves every scope, the newest first
    virtual HRESULT AddConfiguration(IHVNode* instances) = 0; // the node "Instances", or one instance's node
    virtual HRESULT CreateContainer(const wchar_t* scopeTag, IInstancesContainer** container) = 0;
    // The scope is left when the guard's last reference is released. Per-thread scopes are not supported: pass 0.
    virtual HRESULT EnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard) = 0;
    virtual HRESULT ExitScope(IComponentBase* guard) = 0; // S_FALSE when the scope has been left already
    virtual HRESULT GetScopeContainer(const wchar_t* scopeTag, IInstancesContainer** container) = 0;
    virtual HRESULT SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                     uint32_t flags, IComponentBase** previous) = 0;
    virtual HRESULT GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out) = 0;

protected:
    ~INamedInstanceMgr() = default;
};

class IComponentsMgr : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{D3F582FD-3A73-4848-B1B0-AAEA50483310}"_guid;

    virtual HRESULT Shutdown() = 0;
    virtual HRESULT LoadConfiguration(IHVNode* configuration) = 0; // null: the default configuration file
    // The configuration may be null. A component that is given one must implement IConfigurable.
    virtual HRESULT CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out) = 0;
    virtual HRESULT CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                          void** out) = 0;
    // See INamedInstanceMgr.
    virtual HRESULT SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                     uint32_t flags, IComponentBase** previous) = 0;
    virtual HRESULT GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out) = 0;

protected:
    ~IComponentsMgr() = default;
};
