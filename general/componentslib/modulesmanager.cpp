#include "general/componentslib/modulesmanager.h"

#include "common/helpers/guidtext.h"
#include "general/componentslib/componentscreationsink.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/objectmodel/tracedoperation.h"
#include "general/datalayer/nodedump.h"

#include <vector>

HRESULT CModulesManager::Shutdown()
{
    const TraceScope trace(DBG, L"CModulesManager::Shutdown");
    const std::lock_guard libraryLock(m_libraryMutex);
    decltype(m_components) components; // the libraries are unloaded after m_mutex is released
    decltype(m_modules) modules;
    const std::lock_guard lock(m_mutex);
    components.swap(m_components);
    modules.swap(m_modules);
    return S_OK;
}

HRESULT CModulesManager::AddConfiguration(IHVNode* modules)
{
    return TracedOperation(L"CModulesManager::AddConfiguration", [&] {
        LOG(DBG2, L" Config: " << HVNodeDump(modules));
        HVNodePtr(modules).ForEachChild([&](const HVNodePtr& module) {
            const TraceScope trace(DBG, L"Adding module");
            AddModuleInfo(std::make_shared<CModuleInfo>(module));
        });
    });
}

void CModulesManager::AddModuleInfo(const ModulePtr& module)
{
    const std::lock_guard libraryLock(m_libraryMutex);
    std::vector<ModulePtr> replaced; // their libraries are unloaded after m_mutex is released
    const std::lock_guard lock(m_mutex);
    if (module->IsForceExternalLoad())
        for (const GUID& id : module->GetComponentIds())
            replaced.push_back(std::exchange(m_components[id], module));
    for (const auto& [alias, id] : module->GetAliases())
        m_aliases[alias] = id;
    replaced.push_back(std::exchange(m_modules[module->GetModulePath()], module));
}

CModulesManager::LockedModule CModulesManager::GetComponentModule(REFGUID componentId)
{
    for (;;) {
        {
            const std::lock_guard lock(m_mutex);
            const auto found = m_components.find(componentId);
            if (found == m_components.end())
                return nullptr;
            if (IComponentsModule* const module = found->second->GetLoadedModule()) {
                module->Lock();
                return LockedModule(module);
            }
        }
        LoadComponentModule(componentId);
    }
}

void CModulesManager::LoadComponentModule(REFGUID componentId)
{
    const std::lock_guard libraryLock(m_libraryMutex);
    ModulePtr module;
    {
        const std::lock_guard lock(m_mutex);
        const auto found = m_components.find(componentId);
        if (found == m_components.end())
            return;
        module = found->second;
    }
    module->GetModuleHolder();
}

CComponentPtr<IComponentBase> CModulesManager::CreateInstanceInternal(REFGUID componentId, REFIID interfaceId,
                                                                      IHVNode* configuration)
{
    LOG(DBG2, L"compid=" << componentId);
    LOG(DBG3, L"iid=" << interfaceId);
    LOG(DBG3, L"config=" << HVNodeDump(configuration));
    const LockedModule library = GetComponentModule(componentId);
    IComponentsModule* const module = library ? library.get() : GetModuleObject();
    CComponentPtr<IComponentBase> instance;
    HRX hr = module->CreateInstance(componentId, interfaceId, reinterpret_cast<void**>(&instance));
    if (const CComponentPtr<ICreationSink> sink = GetCreationSinkSlot().Get()) {
        CComponentPtr<IComponentBase> replacement;
        hr = sink->OnPostCreation(componentId, interfaceId, library.get(), instance.Get(), &replacement);
        instance = std::move(replacement);
    }
    if (configuration) {
        CComponentPtr<IConfigurable> configurable;
        hr = instance.QueryInterface(configurable);
        hr = configurable->Configure(configuration);
    }
    return instance;
}

HRESULT CModulesManager::CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out)
{
    const TraceScope trace(DBG2, L"CModulesManager::CreateInstance");
    try {
        CheckPointerOrThrow(out);
        *out = CreateInstanceInternal(componentId, interfaceId, configuration).Detach();
        return S_OK;
    } catch (...) {
        return ReportFailedOperation(L"CreateInstance(" + GuidToString(componentId) + L")");
    }
}

HRESULT CModulesManager::CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                               void** out)
{
    const TraceScope trace(DBG2, L"CModulesManager::CreateInstanceByAlias");
    try {
        LOG(DBG2, L"alias=" << alias);
        CheckPointerOrThrow(alias);
        CheckPointerOrThrow(out);
        *out = CreateInstanceInternal(FindComponentId(alias), interfaceId, configuration).Detach();
        return S_OK;
    } catch (...) {
        return ReportFailedOperation(std::wstring(L"CreateInstanceByAlias(") + (alias ? alias : L"(null)") + L")");
    }
}

GUID CModulesManager::FindComponentId(const wchar_t* alias)
{
    {
        const std::lock_guard lock(m_mutex);
        const auto found = m_aliases.find(std::wstring_view(alias));
        if (found != m_aliases.end())
            return found->second;
    }
    GUID componentId;
    if (FAILED(StringToGuid(alias, componentId)))
        ThrowHR(COMPONENTS_E_UNKNOWN_ALIAS);
    return componentId;
}
