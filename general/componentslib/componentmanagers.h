#pragma once
// The interfaces through which the managers of the components library, and everybody else, reach one another.
//
// Any thread may call any operation. The order of the operations is a binary contract with other modules. A component
// that is given out carries a reference for the caller. Required pointers that are null give E_POINTER.

#include "general/componentslib/objectmodel/componentbase.h"

// A container holds the named instances of one scope. Names that differ in case are two names.
class IInstancesContainer : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{AD8A06C8-ABBE-42FF-A6F3-3F3123DEEE75}"_guid;

    enum Flags : uint32_t { Strong = 0, Weak = 1 };

    // Shuts the instances down, the oldest first, and releases them, the newest first.
    virtual HRESULT Shutdown() = 0;
    virtual HRESULT GetScopeTag(const wchar_t** tag) = 0; // lives as long as the container
    // A null instance removes the name. `previous` may be null.
    virtual HRESULT SetNamedInstance(const wchar_t* name, IComponentBase* instance, uint32_t flags,
                                     IComponentBase** previous) = 0;
    // ERROR_NOT_FOUND as an HRESULT, with `out` as it was, when there is no such instance any more or yet.
    virtual HRESULT GetNamedInstance(const wchar_t* name, REFIID interfaceId, void** out) = 0;
    virtual HRESULT IsShuttingDown(BOOL* out) = 0;

protected:
    ~IInstancesContainer() = default;
};

// Knows which container is active for which scope, and how the configured instances come into being. A null scope tag
// means "Global", except where an instance is looked for: there it means every entered scope, the newest first.
class INamedInstanceMgr : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{60CC7B4C-1FF7-4C80-9C97-D4DFBE3AA1B0}"_guid;

    virtual HRESULT Shutdown() = 0;                           // leaves every scope, the newest first
    virtual HRESULT AddConfiguration(IHVNode* instances) = 0; // the node "Instances", or one instance's
    virtual HRESULT CreateContainer(const wchar_t* scopeTag, IInstancesContainer** container) = 0;
    // The scope is left when the guard's last reference goes. Scopes of a single thread do not exist: pass 0.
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
    // A component that gets a configuration (it may be null) must be IConfigurable.
    virtual HRESULT CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out) = 0;
    virtual HRESULT CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                          void** out) = 0;
    // As INamedInstanceMgr has them.
    virtual HRESULT SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                     uint32_t flags, IComponentBase** previous) = 0;
    virtual HRESULT GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out) = 0;

protected:
    ~IComponentsMgr() = default;
};
