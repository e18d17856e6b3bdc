#include "general/componentslib/activatorscontainer.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/componentlookup.h"
#include "general/componentslib/configurationnodes.h"
#include "general/componentslib/instanceactivators.h"
#include "general/datalayer/hvstorage.h"
#include "general/datalayer/nodedump.h"

namespace {

// Returns a copy, so that later changes to the declaration do not affect the instances.
HVNodePtr ReadConfiguration(const HVNodePtr& declaration)
{
    if (const HVNodePtr configuration = declaration.GetChild(L"Configuration"))
        return configuration.Clone();
    std::wstring path;
    if (!declaration.TryGetStringAttribute(L"ConfigurationPath", path))
        return {};
    return RetrieveNodeByPathFromStorage(GetNamedInstanceAs<IHVStorage>(L"Base.AppConfigStorage").Get(), path, true);
}

} // namespace

void CActivatorsContainer::AddInstanceInfo(const HVNodePtr& declaration)
{
    const TraceScope trace(DBG, L"CActivatorsContainer::AddInstanceInfo");
    const std::wstring name = declaration.GetName();
    const std::wstring component = declaration.GetStringAttribute(L"Component");
    LOG(DBG, L"InstanceName=" << name << L"  Component=" << component);
    const HVNodePtr configuration = ReadConfiguration(declaration);
    LOG(DBG, L"Config(top node)=" << HVNodeDump(configuration, false));
    const std::wstring activation = declaration.GetStringAttributeOrDefault(L"Activation", L"Instant");
    LOG(DBG, L"Activation=" << activation);

    const bool instant = activation == L"Instant";
    ActivatorPtr activator;
    if (activation == L"Transient")
        activator = std::make_shared<CTransientActivator>(component, configuration);
    else if (instant || activation == L"Deferred")
        activator = std::make_shared<CPermanentActivator>(name, component, configuration, IInstancesContainer::Strong);
    else if (activation == L"DeferredWeak")
        activator = std::make_shared<CPermanentActivator>(name, component, configuration, IInstancesContainer::Weak);
    else
        ThrowHR(E_INVALIDARG);
    Store(name, std::move(activator), instant);
}

void CActivatorsContainer::Store(const std::wstring& instanceName, ActivatorPtr activator, bool instant)
{
    const std::lock_guard lock(m_mutex);
    if (instant)
        m_instantActivators.push_back(activator);
    activator.swap(m_activators[instanceName]); // the old one is released after the lock, with the parameter
    std::erase(m_instantActivators, activator);
}

void CActivatorsContainer::ProcessAutoActivate(IInstancesContainer& container)
{
    const TraceScope trace(DBG, L"CActivatorsContainer::ProcessAutoActivate");
    std::vector<ActivatorPtr> activators;
    {
        const std::lock_guard lock(m_mutex);
        activators = m_instantActivators;
    }
    for (const ActivatorPtr& activator : activators)
        activator->Activate(container, IComponentBase::InterfaceId);
}

std::shared_ptr<IInstanceActivator> CActivatorsContainer::GetActivator(std::wstring_view instanceName) const
{
    LOG(DBG2, L"InstanceName=" << instanceName);
    const std::lock_guard lock(m_mutex);
    const auto found = m_activators.find(instanceName);
    return found == m_activators.end() ? nullptr : found->second;
}
