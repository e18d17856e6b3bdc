#include "general/componentslib/objectmodel/builtinmodule.h"

#include "common/components/dbgaliveobjectstracker.h"
#include "platform/neverdestroyed.h"

#include <new>

uint32_t CBuiltInComponentsModule::AddRef()
{
    return 0xFFFFFFFF;
}

uint32_t CBuiltInComponentsModule::Release()
{
    return 0xFFFFFFFF;
}

HRESULT CBuiltInComponentsModule::QueryInterface(REFIID id, void** out)
{
    if (!out)
        return E_INVALIDARG;
    if (id != IComponentBase::InterfaceId && id != IComponentsModule::InterfaceId)
        return E_NOINTERFACE;
    *out = static_cast<IComponentsModule*>(this);
    return S_OK;
}

HRESULT CBuiltInComponentsModule::Initialize()
{
    return S_OK;
}

HRESULT CBuiltInComponentsModule::Shutdown()
{
    CDbgAliveObjectsTracker::Dump();
    return S_OK;
}

uint32_t CBuiltInComponentsModule::Lock()
{
    return uint32_t(m_lockCount.fetch_add(1, std::memory_order_relaxed) + 1);
}

uint32_t CBuiltInComponentsModule::Unlock()
{
    return uint32_t(m_lockCount.fetch_sub(1, std::memory_order_release) - 1);
}

HRESULT CBuiltInComponentsModule::IsLocked(BOOL* out)
{
    if (!out)
        return E_POINTER;
    *out = m_lockCount.load(std::memory_order_acquire) != 0;
    return S_OK;
}

HRESULT CBuiltInComponentsModule::CreateInstance(REFGUID componentId, REFIID interfaceId, void** out)
{
    ComponentCreator create;
    {
        std::lock_guard lock(m_mutex);
        const auto found = m_components.find(componentId);
        if (found == m_components.end())
            return REGDB_E_CLASSNOTREG;
        create = found->second;
    }
    return create(interfaceId, out);
}

void CBuiltInComponentsModule::RegisterComponent(REFGUID componentId, ComponentCreator creator)
{
    std::lock_guard lock(m_mutex);
    m_components.emplace(componentId, std::move(creator));
}

void CBuiltInComponentsModule::UnregisterComponent(REFGUID componentId)
{
    std::lock_guard lock(m_mutex);
    m_components.erase(componentId);
}

CBuiltInComponentsModule& GetBuiltInModuleObject()
{
    // Never destroyed: components that outlive the static objects still unlock it.
    static NeverDestroyed<CBuiltInComponentsModule> module;
    return *module;
}

IComponentsModule* GetModuleObject()
{
    return &GetBuiltInModuleObject();
}

HRESULT GetComponentsModuleObject(IComponentsModule** out)
{
    return GetModuleObject()->QueryInterface(IComponentsModule::InterfaceId, reinterpret_cast<void**>(out));
}

ComponentRegistration::ComponentRegistration(REFGUID componentId, ComponentCreator creator) : m_componentId(componentId)
{
    GetBuiltInModuleObject().RegisterComponent(componentId, std::move(creator));
}

ComponentRegistration::~ComponentRegistration()
{
    GetBuiltInModuleObject().UnregisterComponent(m_componentId);
}
