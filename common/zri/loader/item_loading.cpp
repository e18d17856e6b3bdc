// The steps by which ZriLoader turns one node into an item.

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/scoped_value.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/items/item_list.h"
#include "common/zri/loader/item_attributes.h"
#include "common/zri/loader/layout_connections.h"
#include "common/zri/loader/list_attributes.h"
#include "common/zri/loader/load_limits.h"
#include "common/zri/loader/onload_merge.h"
#include "common/zri/loader/tab_order.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {

namespace {

constexpr int ChildlessDepth = 30; // an item this deep gets no children

struct StateSlot {
    const wchar_t* name;
    ItemPtr ZRItem::*item;
};
constexpr StateSlot StateSlots[] = {{L"onclick", &ZRItem::pressed_item},
                                    {L"ondisable", &ZRItem::disabled_item},
                                    {L"onhover", &ZRItem::hover_item},
                                    {L"onload", &ZRItem::onload_item}};

// Keeps the name of a node on the item path while the node is being loaded.
class ItemPathScope {
public:
    ItemPathScope(std::vector<std::wstring>& path, std::wstring name) : m_path(path), m_length(path.size())
    {
        if (name != L"layout" && name != L"onload")
            path.push_back(std::move(name));
    }
    ~ItemPathScope() { m_path.resize(m_length); }
    ItemPathScope(const ItemPathScope&) = delete;
    ItemPathScope& operator=(const ItemPathScope&) = delete;

private:
    std::vector<std::wstring>& m_path;
    size_t m_length;
};

// An item is usable without one of its looks, so a state item that fails does not fail the document.
template <class Load>
void load_ignoring_failure(const Load& load)
{
    try {
        load();
    } catch (const HRX& error) {
        if (is_load_limit_passed())
            throw;
        LOG(DBG, L"ZRI: a state item was not loaded: " << error);
    }
}

HVNodePtr load_properties_file(const FileReference& reference)
{
    HVNodePtr properties;
    if (reference.nodePath.empty()) {
        properties = make_node(L"control.props");
        load_xml_into_node(reference.file, properties);
        return properties;
    }
    const LayoutDocumentPtr document = load_layout_document(reference.file);
    HRX hr = document ? S_OK : E_FAIL;
    if (const HVNodePtr node = document->find(reference.nodePath)) {
        properties = node.Clone();
        properties.SetName(NodeNameKind::OwnName, L"control.props");
    }
    return properties;
}

// Empty when the node gives its control no properties.
HVNodePtr find_control_properties(const HVNodePtr& node)
{
    if (HVNodePtr properties = node.GetChild(L"control.props"))
        return properties;
    if (HVNodePtr control = node.GetChild(L"control"); control && !control.GetType().empty())
        return control;
    const FileReference reference = split_file_reference(get_string_attribute(node, L"control.props"));
    return reference.hasScheme ? load_properties_file(reference) : nullptr;
}

} // namespace

// Documents rely on this order: the node's own attributes override its template's, its children follow the template's,
// and "onload" changes both.
void ZriLoader::load_item(const ItemPtr& item, const HVNodePtr& node)
{
    const ItemLoadScope scope(node);
    const ScopedValue depth(m_depth, m_depth + 1);
    const ScopedValue<const std::wstring*> document(CurrentFlagSource.document, &m_context.documentPath);
    expand_dotted_attributes(node,
                             [](std::wstring_view part) { return is_event_name(part) || part == L"connections"; });
    const ItemPathScope path(m_itemPath, node.GetName());
    add_next_item_pair(m_context.tabOrder, m_itemPath, node);

    std::optional<LoaderControlScope> controlScope;
    const bool hasOwnLayout = load_control_and_template(item, node, controlScope);
    apply_attributes(node, item, m_context, m_fontUnit);
    if (const HVNodePtr data = node.GetChild(L"customdata"))
        item->data = data.Clone();
    if (!hasOwnLayout)
        load_state_items(item, node);
    if (item->pressed_item)
        item->active = true;

    if (m_depth >= ChildlessDepth)
        LOG(WARN, L"ZRI: loader depth level overrun - '" << item->name << L"'");
    else if (item->is_drawn_item())
        load_children(item, node);
    item->share_children_with_control();
    merge_onload_item(item);
    load_item_connections(*this, node, item);
}

// Opens `scope` when the item gets a control. Returns what a new control's load_own_layout returned.
bool ZriLoader::load_control_and_template(const ItemPtr& item, const HVNodePtr& node,
                                          std::optional<LoaderControlScope>& scope)
{
    const bool hadControl = bool(item->window_control);
    const ControlPtr created = hadControl ? nullptr : create_control(node);
    if (created) {
        hosted::set_load_context(*created, m_context);
        item->window_control = created;
        scope.emplace(m_context, created, true);
        hosted::set_host_item(*created, item);
    }
    if (node.HasAttribute(L"template")) {
        follow_reference(item, get_string_attribute(node, L"template"), ReferenceKind::Item, node);
        if (!hadControl && !scope)
            scope.emplace(m_context, item->window_control, true);
    }
    if (const HVNodePtr properties = item->window_control ? find_control_properties(node) : nullptr)
        hosted::set_properties(*item->window_control, properties);
    return created && hosted::load_own_layout(*created, node, *this);
}

ControlPtr ZriLoader::create_control(const HVNodePtr& node)
{
    std::wstring type = get_string_attribute(node, L"control.type");
    if (type.empty())
        type = node.GetChild(L"control").GetType();
    const auto providers = type.empty() ? nullptr : m_context.providers.lock();
    if (!providers)
        return nullptr;
    count_loaded_control();
    ControlPtr control = providers->create_child_control(type, node);
    if (!control)
        LOG(WARN, L"ZRI: unknown control type '" << type << L"': " << display_layout_file(m_context.documentPath));
    // A provider may supply a control of its own, such as a page. Two items cannot share it, nor can it lie in itself.
    if (control && hosted::get_host_item(*control)) {
        const std::wstring reason = L"\n\nthe control '" + type + L"' has an item already";
        ThrowHR(SetErrorInfoFromHResultWithText(E_FAIL, reason.c_str()));
    }
    return control;
}

void ZriLoader::load_state_items(const ItemPtr& item, const HVNodePtr& node)
{
    for (const StateSlot& slot : StateSlots) {
        ItemPtr& stateItem = (*item).*slot.item;
        if (const HVNodePtr child = node.GetChild(slot.name); child && !is_action_node(child))
            load_ignoring_failure([&] { load_item(ensure_state_item(stateItem), child); });
        if (!node.HasAttribute(slot.name))
            continue;
        if (const std::wstring reference = get_string_attribute(node, slot.name);
            !reference.starts_with(ActionPrefix)) {
            load_ignoring_failure(
                [&] { follow_reference(ensure_state_item(stateItem), reference, ReferenceKind::Item, node); });
        }
    }
}

void ZriLoader::load_children(const ItemPtr& item, const HVNodePtr& node)
{
    if (!node.HasAttribute(L"items")) {
        load_list(item->children, node);
        return;
    }
    const ItemPtr holder = ZRItem::make_named();
    follow_reference(holder, get_string_attribute(node, L"items"), ReferenceKind::ItemList, node);
    if (holder->children)
        item->children = holder->children;
}

// Creates the list when the node has something to put into it.
void ZriLoader::load_list(ItemListPtr& list, const HVNodePtr& node)
{
    const HVNodePtr itemsChild = node.GetChild(L"items");
    const HVNodePtr itemsNode = get_items_node(node);
    if (!list && (itemsNode || names_layout_type(node) || names_layout_type(itemsChild)))
        list = ZRItemList::make_shared();
    const ItemListPtr target = list; // a control may replace the item's list meanwhile
    if (!target)
        return;
    apply_list_attributes(node, *target, m_context);
    if (itemsChild)
        apply_list_attributes(itemsChild, *target, m_context);
    if (itemsNode)
        load_child_items(*target, itemsNode);
}

void ZriLoader::load_child_items(ZRItemList& list, const HVNodePtr& itemsNode)
{
    for (const HVNodePtr& child : itemsNode.GetChildren()) {
        if (!is_item_node(child))
            continue;
        // Each item is in the list before it is loaded, so that its own connections can find it by path.
        for (int32_t count = get_int_attribute(child, L"loader.count", 1); count > 0; --count)
            load_item(list.add_new_item(), child);
    }
}

} // namespace ZRILibrary
