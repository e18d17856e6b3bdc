#pragma once
// Creates components by id or by alias, from the program itself or from the module libraries of the configuration. It
// is the instance "Base.ModulesMgr".

#include "general/componentslib/moduleinfo.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

class IModulesManager : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{09D9EC6D-27DD-422F-B96F-9B33A7DFA3F8}"_guid;

    // Shuts down and unloads the libraries. Built-in components can still be created afterwards.
    virtual HRESULT Shutdown() = 0;
    // Adds the node "Modules". Its entries replace existing entries for the same module, component or alias.
    virtual HRESULT AddConfiguration(IHVNode* modules) = 0;
    // The configuration may be null. A component that is given one must implement IConfigurable.
    virtual HRESULT CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out) = 0;
    virtual HRESULT CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                          void** out) = 0; // the text of a component id is an alias too

protected:
    ~IModulesManager() = default;
};

// Thread-safe. A library may call it during its own initialisation or shutdown, but must not request its own components
// then, nor wait for a thread that needs a library that is not loaded yet: libraries are loaded and unloaded one at a
// time.
class CModulesManager : public CComponentObjectBase, public IModulesManager {
public:
    using InterfaceMap = Interfaces<IModulesManager>;

    HRESULT Shutdown() override;
    HRESULT AddConfiguration(IHVNode* modules) override;
    HRESULT CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out) override;
    HRESULT CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                  void** out) override;

private:
    using ModulePtr = std::shared_ptr<CModuleInfo>;

    // A locked module is never unloaded.
    struct UnlockModule {
        void operator()(IComponentsModule* module) const { module->Unlock(); }
    };
    using LockedModule = std::unique_ptr<IComponentsModule, UnlockModule>;

    void AddModuleInfo(const ModulePtr& module);
    LockedModule GetComponentModule(REFGUID componentId); // null for a component of the program
    void LoadComponentModule(REFGUID componentId);
    GUID FindComponentId(const wchar_t* alias);
    CComponentPtr<IComponentBase> CreateInstanceInternal(REFGUID componentId, REFIID interfaceId,
                                                         IHVNode* configuration);

    std::recursive_mutex m_libraryMutex;              // held while loading and unloading; lock it before m_mutex
    std::mutex m_mutex;                               // guards the tables
    std::map<GUID, ModulePtr, GuidLess> m_components; // components that need a library
    std::map<std::wstring, GUID, std::less<>> m_aliases;
    std::map<std::wstring, ModulePtr> m_modules; // by path
};
