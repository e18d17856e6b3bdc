#include "common/zri/loader/control_providers.h"

#include <algorithm>
#include <vector>

namespace ZRILibrary {

void ZriProviderList::add(ProviderPtr provider)
{
    const std::lock_guard lock(m_mutex);
    if (provider)
        m_providers.push_front(std::move(provider));
}

void ZriProviderList::append(ProviderPtr provider)
{
    const std::lock_guard lock(m_mutex);
    if (provider)
        m_providers.push_back(std::move(provider));
}

void ZriProviderList::remove(const ProviderPtr& provider)
{
    const std::lock_guard lock(m_mutex);
    if (const auto entry = std::ranges::find(m_providers, provider); entry != m_providers.end())
        m_providers.erase(entry);
}

ControlPtr ZriProviderList::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    std::unique_lock lock(m_mutex);
    const std::vector<ProviderPtr> providers(m_providers.begin(), m_providers.end());
    lock.unlock();

    for (const ProviderPtr& provider : providers) {
        if (ControlPtr control = provider->create_child_control(type, node))
            return control;
    }
    return nullptr;
}

} // namespace ZRILibrary
