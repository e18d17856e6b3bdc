#pragma once
// The program's entry points to the components library: free functions that need no component pointer.
//
//     HRX hr = ComponentsLibInitialize(configuration, LoadDefaultConfiguration | SetAppRunning);
//     ...
//     ComponentsLibShutdown();
//
// The functions are thread-safe. Before initialisation and after shutdown they return COMPONENTS_E_NOT_INITIALIZED and
// change nothing. Only one thread initialises or shuts down at a time. To avoid a deadlock, a component that is created
// or destroyed during either must not wait for another thread that does either, and a subscriber must do neither while
// it is notified of Running. An exception that escapes a component becomes the call's result: E_FAIL, except that an
// HRX keeps its own code and std::bad_alloc becomes E_OUTOFMEMORY. Typed look-ups are in componentlookup.h.

#include "general/componentslib/componentmanagers.h"

constexpr HRESULT COMPONENTS_E_NOT_INITIALIZED = MakeResult(0x80040401);
constexpr HRESULT COMPONENTS_E_NO_CONTAINER = MakeResult(0x80040402);  // the scope has not been entered
constexpr HRESULT COMPONENTS_E_SCOPE_ENTERED = MakeResult(0x80040403); // the scope has a container already
constexpr HRESULT COMPONENTS_E_ALREADY_INITIALIZED = MakeResult(0x80040404);
constexpr HRESULT COMPONENTS_E_UNKNOWN_ALIAS = MakeResult(0x80040405);
constexpr HRESULT COMPONENTS_E_START_FAILED = MakeResult(0x80040406); // some instances could not be activated
constexpr HRESULT COMPONENTS_E_SHUTTING_DOWN = MakeResult(0x80047F03);

enum ComponentsLibOptions : uint32_t {
    OnlyIncrementUsageCounter = 0x1, // fails instead of initialising
    LoadDefaultConfiguration = 0x2,  // also without a configuration node
    SetAppRunning = 0x4,             // the application is running when the call returns
    FailIfAlreadyInitialized = 0x8,
    ConfigurationFromResourcesOnly = 0x10,
};

// Returns S_FALSE if the library was already initialised: the call is counted, and its configuration is ignored. Each
// successful call needs one ComponentsLibShutdown; the last of these shuts the library down. A component that tries to
// initialise the library during that shutdown gets COMPONENTS_E_SHUTTING_DOWN. The node is read only during the call. A
// node named "AppConfig" contains the top nodes of a configuration; any other node is itself a top node.
HRESULT ComponentsLibInitialize(IHVNode* configuration, uint32_t options);
void ComponentsLibShutdown();

HRESULT ComponentsLibCreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                           void** out);

// See INamedInstanceMgr.
HRESULT ComponentsLibCreateContainer(const wchar_t* scopeTag, IInstancesContainer** container);
HRESULT ComponentsLibEnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard);
HRESULT ComponentsLibSetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                      uint32_t flags, IComponentBase** previous);
HRESULT ComponentsLibGetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out);
