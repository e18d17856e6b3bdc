#pragma once
// The attributes of a node that describe its list of children: the layout and the background.

#include "common/zri/zri_forward.h"
#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

bool names_layout_type(const HVNodePtr& node); // false for an empty node

// What the node does not mention stays as the list has it, for example from a template.
void apply_list_attributes(const HVNodePtr& node, ZRItemList& list, const ZriLoadContext& context);

} // namespace ZRILibrary
