#include "common/zri/zri_signals_component_proxy.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/componentlookup.h"
#include "general/componentslib/objectmodel/componentobject.h"
#include "platform/neverdestroyed.h"

#include <atomic>
#include <mutex>

namespace {

// The components hold no state themselves. Objects that use signals may outlive them, so the shared objects that they
// return are never destroyed.
template <class T>
T* GetProcessObject()
{
    static NeverDestroyed<T> object;
    return object.Get();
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

namespace {

// Looks up its instance on demand, and again after that instance was destroyed. An instance that is not configured is
// looked up only once.
template <class Interface>
class ComponentProxy final : public IWeakReferenceListener {
public:
    using Shared = typename Interface::Shared;

    explicit ComponentProxy(const wchar_t* name) : m_name(name) {}

    Shared* Get()
    {
        if (Shared* const shared = m_shared.load(std::memory_order_acquire))
            return shared;
        return m_absent ? nullptr : Acquire();
    }

    // Not reference-counted: it lives until the process exits.
    uint32_t AddRef() override { return 0; }
    uint32_t Release() override { return 0; }
    HRESULT QueryInterface(REFIID, void**) override { return E_NOINTERFACE; }

    HRESULT OnTargetReleased(IWeakReference* reference) override
    {
        CComponentPtr<IWeakReference> released;
        {
            std::lock_guard lock(m_mutex);
            if (m_reference.Get() != reference)
                return S_OK;
            m_shared = nullptr;
            released.Swap(m_reference);
        }
        LOG(DBG, L"ZRI: " << m_name << L" ref released (" << static_cast<const void*>(reference) << L")");
        return S_OK;
    }

private:
    // The lock is never held while a component is called. A local reference keeps the instance alive meanwhile.
    Shared* Acquire()
    {
        try {
            const auto instance = GetNamedInstanceOrNull<Interface>(m_name, L"Base");
            if (!instance) {
                m_absent = true;
                return nullptr;
            }
            const CComponentPtr<IWeakReference> reference = QueryWeakReference(instance.Get());
            Shared* const shared = instance->GetShared();
            {
                std::lock_guard lock(m_mutex);
                if (m_reference)
                    return shared; // another thread was faster
                m_reference = reference;
                m_shared = shared;
            }
            HRX hr = reference->AddReleaseListener(this);
            LOG(DBG, L"ZRI: " << m_name << L" ref acquired (" << static_cast<const void*>(instance.Get()) << L")");
            return shared;
        } catch (const HRX& error) {
            LOG(ERR, L"ZRI: " << m_name << L" ref acquire failed (" << error << L")");
            return nullptr;
        }
    }

    const wchar_t* const m_name;
    std::atomic<Shared*> m_shared{nullptr};
    std::atomic<bool> m_absent{false};
    std::mutex m_mutex;
    CComponentPtr<IWeakReference> m_reference; // of the instance that m_shared came from
};

} // namespace

SignalSlotHolder* signal_slot_holder()
{
    static NeverDestroyed<ComponentProxy<ISignalSlotHolder>> proxy(L"SignalSlots.Holder");
    return proxy->Get();
}

SignalGraph* signal_graph()
{
    static NeverDestroyed<ComponentProxy<ISignalGraph>> proxy(L"SignalSlots.SignalGraph");
    return proxy->Get();
}
