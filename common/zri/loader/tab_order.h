#pragma once
// Collecting the tab order of a layout. `itemPath` holds the names of the item being loaded and of those around it,
// outermost first. In a document, a path that starts with "/" is absolute.

#include "common/zri/loader/load_context.h"

#include <span>

namespace ZRILibrary {

// The attribute "next_item" of an item's node. A relative path starts at the item's parent.
void add_next_item_pair(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath,
                        const HVNodePtr& node);

// A document's node "tabs": each attribute as (name, value), then each child's "source" and "target".
void add_tab_pairs(std::vector<TabOrderPair>& order, const HVNodePtr& tabs);

// The pairs of a document that the item refers to. Their relative paths start at the item.
void add_nested_tab_order(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath,
                          const std::vector<TabOrderPair>& nested);

} // namespace ZRILibrary
