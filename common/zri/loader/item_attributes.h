#pragma once
// The attributes of an item's node. The table in the source file lists them all.

#include "common/zri/markup/attributes.h"
#include "common/zri/zri_forward.h"

namespace ZRILibrary {

// Names the item after the node and applies the attributes in the order of their names, so "rect" overrides "height"
// and "pos", and "width" overrides "size". What the node does not mention stays as the item has it.
void apply_attributes(const HVNodePtr& node, const ItemPtr& item, const ZriLoadContext& context, FontUnit fontUnit);

} // namespace ZRILibrary
