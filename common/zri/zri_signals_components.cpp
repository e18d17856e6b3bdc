// The components behind the shared slot holder and signal graph. They hold no state of their own: an object that takes
// part in signals may outlive the component, so what the component gives out lives as long as the process.

#include "common/errorhandling/errorhandling.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "general/componentslib/componentobject.h"

namespace {

template <class T>
T* GetProcessObject()
{
    static T* const object = new T;
    return object;
}

} // namespace

class CSignalSlotHolderComponent : public CComponentObjectBase,
                                   public ISignalSlotHolder,
                                   public CWeakRefSourceImpl<CSignalSlotHolderComponent> {
public:
    using InterfaceMap = Interfaces<ISignalSlotHolder, IWeakRefSource>;

    ~CSignalSlotHolderComponent() override
    {
        if (!GetShared()->is_empty())
            LOG(WARN, L"ZRI: dangling signals");
    }

    SignalSlotHolder* GetShared() override { return GetProcessObject<SignalSlotHolder>(); }
};

class CSignalGraphComponent : public CComponentObjectBase,
                              public ISignalGraph,
                              public CWeakRefSourceImpl<CSignalGraphComponent> {
public:
    using InterfaceMap = Interfaces<ISignalGraph, IWeakRefSource>;

    SignalGraph* GetShared() override { return GetProcessObject<SignalGraph>(); }
};

static const ComponentRegistration holderRegistration(SignalSlotHolderComponentId,
                                                      &CComponentObject<CSignalSlotHolderComponent>::CreateInstance);
static const ComponentRegistration graphRegistration(SignalGraphComponentId,
                                                     &CComponentObject<CSignalGraphComponent>::CreateInstance);
