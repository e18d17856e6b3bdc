#include "common/zri/loader/load_context.h"

#include "common/helpers/strings.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/items/item_list.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

void* enclosing_owner(const ZriLoadContext& context, size_t levels)
{
    const std::vector<void*>& owners = context.ownerAddresses;
    if (levels < owners.size())
        return owners[owners.size() - 1 - levels];
    return context.page ? context.page : context.mainWindow;
}

void* find_item_or_control(const ZriLoadContext& context, std::wstring_view path)
{
    if (path.starts_with(L'\\'))
        path.remove_prefix(1);
    for (const ControlWeakPtr& reference : context.owners) {
        const ControlPtr owner = reference.lock();
        if (const ItemPtr item = owner ? hosted::get_items(*owner)->find_by_path(path) : nullptr)
            return item->window_control ? static_cast<void*>(item->window_control.get()) : item.get();
    }
    return nullptr;
}

} // namespace

LoaderControlScope::LoaderControlScope(ZriLoadContext& context, const ControlPtr& control, bool announce)
    : m_context(context)
{
    if (!control)
        return;
    m_pushedAddress = context.ownerAddresses.empty() || context.ownerAddresses.back() != control.get();
    if (m_pushedAddress)
        context.ownerAddresses.push_back(control.get());
    m_pushedOwner = context.owners.empty() || context.owners.back().lock() != control;
    if (m_pushedOwner)
        context.owners.push_back(control);
    if (const auto chain = announce ? context.providers.lock() : nullptr) {
        m_chain = chain;
        m_provider = hosted::as_provider(control);
        chain->add(m_provider);
    }
}

LoaderControlScope::~LoaderControlScope()
{
    if (m_pushedOwner && !m_context.owners.empty())
        m_context.owners.pop_back();
    if (m_pushedAddress && !m_context.ownerAddresses.empty())
        m_context.ownerAddresses.pop_back();
    if (const auto chain = m_chain.lock())
        chain->remove(m_provider);
}

void* resolve_target_object(const ZriLoadContext& context, std::wstring_view name, void* defaultObject)
{
    if (name.empty() || name == L"control")
        return enclosing_owner(context, 0);
    if (name.starts_with(L"parent"))
        return enclosing_owner(context, size_t(std::ranges::count(SplitString(name, L"."), L"parent")));
    if (name == L"main_window")
        return context.mainWindow;
    if (name == L"page")
        return context.page;
    if (name == L"item")
        return defaultObject;
    if (name == L"\\")
        return context.ownerAddresses.empty() ? nullptr : context.ownerAddresses.back();
    void* const found = find_item_or_control(context, name);
    return found ? found : defaultObject;
}

} // namespace ZRILibrary
