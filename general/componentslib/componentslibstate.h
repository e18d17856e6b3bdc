#pragma once
// Whether the components library is initialised, by how many, and its one components manager. componentslib.h has the
// functions through which the program reaches it.

#include "common/helpers/componentptr.h"
#include "general/componentslib/componentmanagers.h"

#include <mutex>

class CComponentsLibState {
public:
    // One at a time; others wait until the library is up, or down.
    HRESULT Initialize(IHVNode* configuration, uint32_t options);
    void Shutdown();

    // Both are empty while the library is not initialised. They can be had before the configuration is loaded and while
    // they shut down.
    CComponentPtr<IComponentsMgr> GetComponentsMgr() const;
    CComponentPtr<INamedInstanceMgr> GetNamedInstanceMgr() const;

private:
    CComponentPtr<IComponentsMgr> CreateComponentsMgr(uint32_t options);
    void SetComponentsMgr(CComponentPtr<IComponentsMgr> manager, CComponentPtr<INamedInstanceMgr> namedInstanceMgr);
    void RunPostInitSteps(IComponentsMgr& manager, IHVNode* configuration, uint32_t options);

    std::recursive_mutex m_initializationMutex; // held while the library goes up or down
    int32_t m_initCounter = 0;

    mutable std::mutex m_managerMutex;
    CComponentPtr<IComponentsMgr> m_componentsMgr;
    CComponentPtr<INamedInstanceMgr> m_namedInstanceMgr; // the one that the other made
};
