#pragma once
// Turns a plain class into a component.
//
//     class CThing : public CComponentObjectBase, public IThing, public IShutdown {
//     public:
//         using InterfaceMap = Interfaces<IThing, IShutdown>; // in the order in which QueryInterface tries them
//         ...
//     };
//     static ComponentRegistration registration(ThingId, &CComponentObject<CThing>::CreateInstance);
//
// CThing implements the operations of its interfaces; reference counting, QueryInterface and creation come from
// CComponentObject. A class that others may reference weakly also derives from CWeakRefSourceImpl<CThing> and lists
// IWeakRefSource.

#include "common/components/dbgaliveobjectstracker.h"
#include "common/errorhandling/errortext.h"
#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentbase.h"
#include "general/componentslib/objectmodel/componentsmodule.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <string_view>
#include <vector>

template <class... Interface>
struct Interfaces {
    template <class Component>
    static void* Find([[maybe_unused]] Component* component, [[maybe_unused]] REFIID id)
    {
        void* found = nullptr;
        (void)((id == Interface::InterfaceId && (found = static_cast<Interface*>(component), true)) || ...);
        return found;
    }
};

class CComponentObjectBase : public IComponentBase {
public:
    // Returns false once the last reference has been released, so an object that is being destroyed is never revived.
    bool AddRefIfAlive()
    {
        int32_t count = m_useCount.load(std::memory_order_relaxed);
        while (count > 0)
            if (m_useCount.compare_exchange_weak(count, count + 1, std::memory_order_acq_rel))
                return true;
        return false;
    }

protected:
    CComponentObjectBase() = default;
    CComponentObjectBase(const CComponentObjectBase&) = delete;
    CComponentObjectBase& operator=(const CComponentObjectBase&) = delete;
    virtual ~CComponentObjectBase() = default;

    // A component may hide these. FinalConstruct runs before the object is shared, and its failure aborts the creation.
    // FinalRelease runs after the last reference is released, before the destructor.
    HRESULT FinalConstruct() { return S_OK; }
    void FinalRelease() {}

    // The reference count during destruction, chosen so that temporary references cannot destroy the object again.
    static constexpr int32_t Ending = INT32_MIN / 2;

    std::atomic<int32_t> m_useCount{1};
};

namespace Detail {

template <class T>
class CWeakRefObj;

template <class T>
struct ClassName {
    static std::string Get()
    {
        const std::string signature = __PRETTY_FUNCTION__; // "... [with T = Name; ...]"
        const size_t start = signature.find("T = ") + 4;
        std::string name = signature.substr(start, signature.find_first_of(";]", start) - start);
        constexpr std::string_view unnamed = "{anonymous}";
        if (const size_t place = name.find(unnamed); place != std::string::npos)
            name.replace(place, unnamed.size(), "`anonymous namespace'");
        return name;
    }
};

template <class T>
struct ClassName<CWeakRefObj<T>> {
    static std::string Get() { return "Detail::CWeakRefObj<class " + ClassName<T>::Get() + "> "; }
};

} // namespace Detail

// The factory that a module calls. It is a base class, so that a component may have an operation of the same name.
template <class Object>
class MODULE_LOCAL ComponentFactory {
public:
    // Converts exceptions from the constructor to an HRESULT.
    static HRESULT CreateInstance(REFIID id, void** out)
    {
        try {
            HRESULT result = S_OK;
            Object* object = Object::Create(result);
            if (!object)
                return result;
            result = object->InternalQueryInterface(id, out);
            if (FAILED(result))
                object->Release();
            return result;
        } catch (...) {
            return ReportCurrentException();
        }
    }
};

// Keeps the module from being unloaded.
class MODULE_LOCAL ModuleLock {
protected:
    ModuleLock() { GetModuleObject()->Lock(); }
    ~ModuleLock() { GetModuleObject()->Unlock(); }
    ModuleLock(const ModuleLock&) = delete;
    ModuleLock& operator=(const ModuleLock&) = delete;
};

// Each module counts the components that its own code has created, even if another module has the same class. The lock
// is the first base and so is destroyed last, because the other destructors are module code too.
template <class T>
class MODULE_LOCAL CComponentObject final : ModuleLock, public T, public ComponentFactory<CComponentObject<T>> {
public:
    template <class... Arguments>
    explicit CComponentObject(Arguments&&... arguments) : T(std::forward<Arguments>(arguments)...)
    {
        if (CDbgAliveObjectsTracker::IsEnabled())
            CDbgAliveObjectsTracker::AddObject(this, "CComponentObject<class " + Detail::ClassName<T>::Get() +
                                                         ">::CComponentObject");
    }

    ~CComponentObject() override
    {
        if (CDbgAliveObjectsTracker::IsEnabled())
            CDbgAliveObjectsTracker::RemoveObject(this);
    }

    uint32_t AddRef() override { return uint32_t(this->m_useCount.fetch_add(1, std::memory_order_relaxed) + 1); }

    uint32_t Release() override
    {
        const int32_t count = this->m_useCount.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (count == 0) {
            this->m_useCount = T::Ending;
            this->FinalRelease();
            delete this;
        }
        return uint32_t(count);
    }

    HRESULT QueryInterface(REFIID id, void** out) override
    {
        const HRESULT result = InternalQueryInterface(id, out);
        if (SUCCEEDED(result))
            AddRef();
        return result;
    }

    // Like QueryInterface, but adds no reference.
    HRESULT InternalQueryInterface(REFIID id, void** out)
    {
        if (!out)
            return E_INVALIDARG;
        void* found = id == IComponentBase::InterfaceId
                          ? static_cast<IComponentBase*>(static_cast<CComponentObjectBase*>(this))
                          : T::InterfaceMap::Find(static_cast<T*>(this), id);
        if (!found)
            return E_NOINTERFACE;
        *out = found;
        return S_OK;
    }

    // Creates an object; the caller owns its first reference. Returns null and sets `result` if FinalConstruct fails.
    template <class... Arguments>
    static CComponentObject* Create(HRESULT& result, Arguments&&... arguments)
    {
        std::unique_ptr<CComponentObject, EndUnfinished> object(
            new CComponentObject(std::forward<Arguments>(arguments)...));
        result = object->FinalConstruct();
        return SUCCEEDED(result) ? object.release() : nullptr;
    }

private:
    // FinalConstruct may have shared a weak reference. If that was resolved, the last Release destroys the object
    // later.
    struct EndUnfinished {
        void operator()(CComponentObject* object) const
        {
            int32_t onlyReference = 1;
            if (object->m_useCount.compare_exchange_strong(onlyReference, T::Ending))
                delete object;
            else
                object->Release();
        }
    };
};

// Creates a component of a known class. Throws HRX if the construction fails.
template <class Interface, class Component, class... Arguments>
MODULE_LOCAL CComponentPtr<Interface> CreateComponent(Arguments&&... arguments)
{
    HRESULT result = S_OK;
    CComponentPtr<Interface> component(
        CComponentObject<Component>::Create(result, std::forward<Arguments>(arguments)...), true);
    HRX hr = result;
    return component;
}

namespace Detail {

// A weak reference outlives its target while it is referenced. The target's destructor detaches it.
template <class T>
class CWeakRefObj : public CComponentObjectBase, public IWeakReference {
public:
    using InterfaceMap = Interfaces<IWeakReference>;

    explicit CWeakRefObj(CComponentObjectBase* target) : m_target(target) {}

    HRESULT Resolve(REFIID id, void** out) override
    {
        if (!out)
            return E_INVALIDARG;
        CComponentPtr<CComponentObjectBase> target; // released after the lock
        {
            std::lock_guard lock(m_mutex);
            if (m_target && m_target->AddRefIfAlive())
                target = {m_target, true};
        }
        if (target)
            return target->QueryInterface(id, out);
        *out = nullptr;
        return S_FALSE;
    }

    HRESULT AddReleaseListener(IWeakReferenceListener* listener) override
    {
        std::lock_guard lock(m_mutex);
        m_listeners.push_back(listener);
        return S_OK;
    }

    HRESULT RemoveReleaseListener(IWeakReferenceListener* listener) override
    {
        std::lock_guard lock(m_mutex);
        std::erase(m_listeners, listener);
        return S_OK;
    }

    // The listeners are called with the lock held, so a listener is never called after its removal.
    void Detach()
    {
        std::lock_guard lock(m_mutex);
        if (!m_target)
            return;
        const std::vector<IWeakReferenceListener*> listeners = m_listeners;
        for (IWeakReferenceListener* listener : listeners)
            if (std::ranges::find(m_listeners, listener) != m_listeners.end()) // a listener may remove another
                listener->OnTargetReleased(this);
        m_target = nullptr;
    }

private:
    std::recursive_mutex m_mutex;
    CComponentObjectBase* m_target;
    std::vector<IWeakReferenceListener*> m_listeners;
};

} // namespace Detail

template <class T>
class CWeakRefSourceImpl : public IWeakRefSource {
public:
    HRESULT GetWeakReference(IWeakReference** out) override
    {
        if (!out)
            return E_POINTER;
        Detail::CWeakRefObj<T>* reference = m_reference.load(std::memory_order_acquire);
        if (!reference) {
            auto* created = new (std::nothrow) CComponentObject<Detail::CWeakRefObj<T>>(static_cast<T*>(this));
            if (!created)
                return E_OUTOFMEMORY;
            if (m_reference.compare_exchange_strong(reference, created, std::memory_order_acq_rel))
                reference = created;
            else
                created->Release();
        }
        *out = reference;
        (*out)->AddRef();
        return S_OK;
    }

protected:
    CWeakRefSourceImpl() = default;
    ~CWeakRefSourceImpl()
    {
        if (Detail::CWeakRefObj<T>* reference = m_reference.load(std::memory_order_acquire)) {
            reference->Detach();
            static_cast<IWeakReference*>(reference)->Release();
        }
    }

private:
    std::atomic<Detail::CWeakRefObj<T>*> m_reference{nullptr};
};
