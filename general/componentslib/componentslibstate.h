#pragma once
// The initialisation count of the components library, and its components manager. The program accesses them through
// componentslib.h.

#include "common/helpers/componentptr.h"
#include "general/componentslib/componentmanagers.h"

#include <mutex>

class CComponentsLibState {
public:
    // Serialised: other callers wait until initialisation or shutdown has finished.
    HRESULT Initialize(IHVNode* configuration, uint32_t options);
    void Shutdown();

    // Both return null while the library is not initialised. The managers are available before the configuration is
    // loaded, and during their shutdown.
    CComponentPtr<IComponentsMgr> GetComponentsMgr() const;
    CComponentPtr<INamedInstanceMgr> GetNamedInstanceMgr() const;

private:
    CComponentPtr<IComponentsMgr> CreateComponentsMgr(uint32_t options);
    void SetComponentsMgr(CComponentPtr<IComponentsMgr> manager, CComponentPtr<INamedInstanceMgr> namedInstanceMgr);
    void RunPostInitSteps(IComponentsMgr& manager, IHVNode* configuration, uint32_t options);

    std::recursive_mutex m_initializationMutex; // held during initialisation and shutdown
    int32_t m_initCounter = 0;

    mutable std::mutex m_managerMutex;
    CComponentPtr<IComponentsMgr> m_componentsMgr;
    CComponentPtr<INamedInstanceMgr> m_namedInstanceMgr; // created by m_componentsMgr
};
