#pragma once
// The bridge between items and layouts.

#include "common/zri/layouts/layout_item.h"

namespace ZRILibrary {

// The item's record for one layout pass. It points into the item, and measures its text, children or picture when the
// layout asks for that.
LayoutItem make_layout_item(ZRItem& item);

} // namespace ZRILibrary
