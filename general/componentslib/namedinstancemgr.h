#pragma once
// Tracks the entered scopes and finds the named instances in them. It is the instance "Base.NamedInstancesMgr".
//
// Thread-safe. A component may call it while being created, shut down or released: the lock guards only the tables, and
// nothing is called or released while it is held.

#include "general/componentslib/componentmanagers.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class CActivatorsContainer;
class HVNodePtr;

class CNamedInstanceMgr : public CComponentObjectBase, public INamedInstanceMgr {
public:
    using InterfaceMap = Interfaces<INamedInstanceMgr>;

    // Afterwards no scope can be entered and no instance set or created.
    HRESULT Shutdown() override;
    HRESULT AddConfiguration(IHVNode* instances) override; // see CActivatorsContainer; `ScopeTag` names the scope
    HRESULT CreateContainer(const wchar_t* scopeTag, IInstancesContainer** container) override;
    HRESULT EnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard) override;
    HRESULT ExitScope(IComponentBase* guard) override;
    HRESULT GetScopeContainer(const wchar_t* scopeTag, IInstancesContainer** container) override;
    HRESULT SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance, uint32_t flags,
                             IComponentBase** previous) override;
    HRESULT GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out) override;

private:
    using ActivatorsPtr = std::shared_ptr<CActivatorsContainer>;

    // The data of a scope that a look-up needs.
    struct Scope {
        CComponentPtr<IInstancesContainer> container;
        ActivatorsPtr activators;
    };
    struct EnteredScope : Scope {
        std::wstring tag;
        IComponentBase* guard; // only compared; null while the scope is being left
    };

    void AddInstanceInfo(const HVNodePtr& declaration);
    ActivatorsPtr GetActivators(const std::wstring& scopeTag); // created on first use
    Scope FindScope(std::wstring_view tag) const;              // throws COMPONENTS_E_NO_CONTAINER
    CComponentPtr<IComponentBase> FindInEveryScope(const wchar_t* name, REFIID interfaceId) const;
    CComponentPtr<IComponentBase> FindOrActivate(const Scope& scope, const wchar_t* name, REFIID interfaceId) const;

    mutable std::mutex m_mutex;
    std::atomic<bool> m_shuttingDown{false};            // set under the lock: no scope is entered afterwards
    std::vector<EnteredScope> m_scopes;                 // in the order of entry; each tag once
    std::map<std::wstring, ActivatorsPtr> m_activators; // by scope tag
};
