#pragma once
// The roles of the nodes in a layout document. The children of an item's node are child items, actions (connections),
// state items named after an event ("onhover"), and a few nodes with reserved names ("items", "control.props").

#include "general/datalayer/hvnodeptr.h"

#include <functional>
#include <string>
#include <string_view>

namespace ZRILibrary {

bool is_action_node(const HVNodePtr& node);      // it has the type "action" or an attribute "action"
bool is_event_name(std::wstring_view name);      // "onclick", "onload" ...
bool is_item_child_name(std::wstring_view name); // neither an event nor reserved
bool is_item_node(const HVNodePtr& node);
bool has_item_children(const HVNodePtr& node);
bool has_action_children(const HVNodePtr& node);
bool has_connection_actions(const HVNodePtr& node); // the same, but a lone "params" does not make a chain

// The node that holds the child items: the child "items", else the node itself. Empty when there are no child items.
HVNodePtr get_items_node(const HVNodePtr& node);

HVNodePtr get_or_create_child(HVNodePtr parent, WStringRef name);
// Copies the attributes, the type text and the children into `target`. What only `target` has stays.
void merge_node(const HVNodePtr& source, HVNodePtr target);

// Moves each attribute "a.b.c" whose first part is accepted to the attribute "c" of the child "b" of the child "a".
// Throws HRX when a name has too many parts.
void expand_dotted_attributes(HVNodePtr node, const std::function<bool(std::wstring_view firstPart)>& accept);

// The child of that name, after the attributes "name.x" have been moved into it. Empty when there is none.
HVNodePtr get_expanded_child(const HVNodePtr& node, const std::wstring& name);

} // namespace ZRILibrary
