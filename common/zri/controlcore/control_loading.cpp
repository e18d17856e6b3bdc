// Loading layouts on behalf of a control.

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/items/item_list.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {

ControlPtr ZriControlBase::create_child_control(const std::wstring& type, const HVNodePtr& /*node*/)
{
    return dotted_name_contains(type, L"scrollbar") ? std::make_shared<ZriScrollbar>() : nullptr;
}

std::unique_ptr<ZriLoader> ZriControlBase::make_loader()
{
    if (m_loadContext.providers.expired())
        m_loadContext.providers = m_ownProviders = std::make_shared<ZriProviderList>();
    return std::make_unique<ZriLoader>(m_loadContext, safe_shared_from_this(), true);
}

std::unique_ptr<ZriLoader> ZriControlBase::load_layout_file(const std::wstring& file, const std::wstring& nodePath)
{
    std::unique_ptr<ZriLoader> loader = make_loader();
    const HRX loaded = loader->load_external_item(get_items(), file, nodePath, true);
    return loader;
}

void ZriControlBase::load_items(const HVNodePtr& node)
{
    const ItemPtr target = find_item_by_path(get_string_attribute(node, L"target_item"));
    if (!target)
        return;
    const ControlPtr self = safe_shared_from_this(); // a slot may release the control
    for (const HVNodePtr& child : node.GetChildren()) {
        if (!is_item_node(child) || target->find_in_children(child.GetName()))
            continue;
        const ItemPtr item = target->add_child({});
        if (target->window_control)
            target->window_control->set_items(target->children);
        if (FAILED(make_loader()->load_node_into_item(item, child)))
            continue;
        init_item(item);
        update_layout(true);
    }
    invalidate();
}

} // namespace ZRILibrary
