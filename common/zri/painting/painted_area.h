#pragma once
// Where items paint: what is repainted after a change and what is skipped outside the repainted area both follow from
// this one description, so a part that is painted anew looks as if everything had been.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

namespace ZRILibrary {

// The area in which an item, its focus frame and the items below it may paint, in the coordinates of the item. An item
// without a width or a height paints nothing, nor does anything below it.
RECT painted_area(const ItemPtr& item);

// The area that the focus frame of an item covers; it may reach beyond the item. Repaint it when the focus moves.
RECT focus_frame_bounds(const ZRItemProps& props);

} // namespace ZRILibrary
