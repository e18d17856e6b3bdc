#pragma once
// Initialises COM for the process when a configuration names this component. COM stays initialised, on the same thread,
// until the component is released.
//
// Attributes of its configuration: InitializeCOM (else nothing happens), DontSpawnThread (initialise the calling thread
// instead of one of its own), ConcurrencyMode, InitializeCOMSecurity, SecAuthnLevel, SecImpLevel, SecCapabilities.

#include "general/componentslib/objectmodel/componentobject.h"

#include <memory>

class CComInitializer : public CComponentObjectBase, public IConfigurable {
public:
    using InterfaceMap = Interfaces<IConfigurable>;

    CComInitializer();
    ~CComInitializer() override;

    HRESULT Configure(IHVNode* configuration) override; // a failure leaves an earlier configuration in place
    void FinalRelease();

private:
    class ApartmentThread;
    class ApartmentGuard;

    std::unique_ptr<ApartmentGuard> m_guard;
};
