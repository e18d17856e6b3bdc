#pragma once
// The components library as the program sees it: functions that need no component pointer to start from.
//
//     HRX hr = ComponentsLibInitialize(configuration, LoadDefaultConfiguration | SetAppRunning);
//     ...
//     ComponentsLibShutdown();
//
// Any thread may call them at any time. Outside of initialisation and shutdown they answer COMPONENTS_E_NOT_INITIALIZED
// and touch nothing. One thread initialises or shuts down at a time: a component that is made or ended by it must not
// wait for another thread that does either, and a subscriber must do neither while it is told that the application
// runs, for the shutdown waits for it. An exception that escapes a component here ends the process: nobody could know
// what state the library is in. componentlookup.h has the typed forms.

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

// S_FALSE when the library was initialised already: the call counts, and its configuration is ignored. Every success
// wants one ComponentsLibShutdown; the last one takes everything down. A component that it ends cannot initialise the
// library anew: COMPONENTS_E_SHUTTING_DOWN. The node is read during the call only: a node named "AppConfig" wraps the
// top nodes of a configuration, any other is one itself.
HRESULT ComponentsLibInitialize(IHVNode* configuration, uint32_t options);
void ComponentsLibShutdown();

HRESULT ComponentsLibCreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                           void** out);

// As INamedInstanceMgr has them.
HRESULT ComponentsLibCreateContainer(const wchar_t* scopeTag, IInstancesContainer** container);
HRESULT ComponentsLibEnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard);
HRESULT ComponentsLibSetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                      uint32_t flags, IComponentBase** previous);
HRESULT ComponentsLibGetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out);
