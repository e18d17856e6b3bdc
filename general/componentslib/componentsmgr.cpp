#include "general/componentslib/componentsmgr.h"

#include "common/datalayer/storagedataloader.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "general/componentslib/appexecutionmgr.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/configurationnodes.h"
#include "general/componentslib/namedinstancemgr.h"
#include "general/componentslib/objectmodel/tracedoperation.h"
#include "general/datalayer/nodedump.h"
#include "general/datalayer/storagefactory.h"

HRESULT CComponentsMgr::FinalConstruct()
{
    return TracedOperation(L"CComponentsMgr::FinalConstruct", [this] {
        m_modulesManager = CreateComponent<IModulesManager, CModulesManager>();
        m_namedInstanceMgr = CreateComponent<INamedInstanceMgr, CNamedInstanceMgr>();
        const CComponentPtr<IHVStorage> storage = CreateStorageByType(MemoryStorageType);

        CComponentPtr<IInstancesContainer> base;
        HRX hr = m_namedInstanceMgr->CreateContainer(L"Base", &base);
        const auto add = [&](const wchar_t* name, IComponentBase* instance, uint32_t flags) {
            HRX added = base->SetNamedInstance(name, instance, flags, nullptr);
        };
        add(L"Base.AppConfigStorage", storage.Get(), IInstancesContainer::Strong);
        add(L"Base.ModulesMgr", m_modulesManager.Get(), IInstancesContainer::Strong);
        add(L"Base.NamedInstancesMgr", m_namedInstanceMgr.Get(), IInstancesContainer::Strong);
        hr = m_namedInstanceMgr->EnterScope(base.Get(), 0, &m_baseScopeGuard);
        add(L"Base.AppExecutionMgr", CreateComponent<IAppExecutionControl, CAppExecutionMgr>().Get(),
            IInstancesContainer::Strong);
        add(L"Base.ComponentsMgr", static_cast<IComponentsMgr*>(this), IInstancesContainer::Weak);
    });
}

HRESULT CComponentsMgr::Shutdown()
{
    const TraceScope trace(DBG, L"CComponentsMgr::Shutdown");
    CComponentPtr<IAppExecutionControl> application;
    GetNamedInstance(L"Base.AppExecutionMgr", nullptr, IAppExecutionControl::InterfaceId,
                     reinterpret_cast<void**>(&application));
    if (application)
        application->AppStop();
    application.Reset();
    m_namedInstanceMgr->Shutdown();
    m_baseScopeGuard.Reset();
    m_modulesManager->Shutdown();
    return S_OK;
}

HRESULT CComponentsMgr::LoadConfiguration(IHVNode* configuration)
{
    return TracedOperation(L"CComponentsMgr::LoadConfiguration", [&] {
        LOG(DBG3, L"config=" << HVNodeDump(configuration));
        CComponentPtr<IHVStorage> storage;
        HRX hr = GetNamedInstance(L"Base.AppConfigStorage", nullptr, IHVStorage::InterfaceId,
                                  reinterpret_cast<void**>(&storage));
        LoadIntoStorage(configuration, storage.Get());

        // Pass everything stored so far to both managers; it replaces their earlier entries.
        const auto findRegistered = [&](const wchar_t* name) {
            return RetrieveNodeByPathFromStorage(storage.Get(), JoinNodePaths(L"ComponentsRegistry", name), false);
        };
        const HVNodePtr modules = findRegistered(L"Modules");
        const HVNodePtr instances = findRegistered(L"Instances");
        if (modules)
            hr = m_modulesManager->AddConfiguration(modules.Get());
        if (instances)
            hr = m_namedInstanceMgr->AddConfiguration(instances.Get());
    });
}

void CComponentsMgr::LoadIntoStorage(const HVNodePtr& configuration, IHVStorage* storage) const
{
    const bool resourcesOnly = m_options & ConfigurationFromResourcesOnly;
    CStorageDataLoader loader(storage, resourcesOnly ? uint32_t(SkipFiles) : 0);
    if (!configuration)
        loader.LoadFromFile(GetDefaultHVConfigFile());
    else if (configuration.GetName() == L"AppConfig")
        loader.LoadNodeChildren(configuration, L"\\");
    else
        loader.LoadNode(configuration);
}

HRESULT CComponentsMgr::CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out)
{
    return m_modulesManager->CreateInstance(componentId, configuration, interfaceId, out);
}

HRESULT CComponentsMgr::CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                              void** out)
{
    return m_modulesManager->CreateInstanceByAlias(alias, configuration, interfaceId, out);
}

HRESULT CComponentsMgr::SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                         uint32_t flags, IComponentBase** previous)
{
    return m_namedInstanceMgr->SetNamedInstance(name, scopeTag, instance, flags, previous);
}

HRESULT CComponentsMgr::GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out)
{
    return m_namedInstanceMgr->GetNamedInstance(name, scopeTag, interfaceId, out);
}

std::wstring GetDefaultHVConfigFile()
{
    const TraceScope trace(DBG, L"`anonymous-namespace'::GetDefaultHVConfigFile");
    for (const HMODULE module : {GetProgramModule(), GetCurrentModule()}) {
        for (const std::wstring& path :
             {GetModulePath(module) + L".hvconf", GetModuleFolder(module) + L"Default.hvconf"}) {
            LOG(DBG, L"Looking at: " << path);
            if (FileExists(path)) {
                LOG(DBG, L"found");
                return path;
            }
        }
    }
    ThrowHR(HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
}
