#pragma once
// The styles that a layout gives to the window of a control.

#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

struct WindowStyles {
    uint32_t style = 0;
    uint32_t extended = 0;
};

// From "window_style_flags", "window_style_flags_ex" and "scrollbars" of the control's properties, which may be empty.
WindowStyles read_window_styles(const HVNodePtr& properties);

} // namespace ZRILibrary
