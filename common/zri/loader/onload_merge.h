#pragma once
// The "onload" node of an item changes the parts that its template has built. Each child of "onload" is merged into the
// item of the same name anywhere below the item:
//
//     <n n="ok">
//       <a n="template" t="2" v="\button"/>
//       <a n="onload.caption.value" t="2" v="OK"/>
//     </n>

#include "common/zri/zri_forward.h"

namespace ZRILibrary {

// Merges the item's onload item and drops it. Does nothing unless both have children: then a later merge into the
// item's parent may still use it.
void merge_onload_item(const ItemPtr& item);

} // namespace ZRILibrary
