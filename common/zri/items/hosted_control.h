#pragma once
// What the layers below the control base need of a control. Controls hold items and items host controls; these
// functions cut that circle. They are defined in controlcore/hosted_control.cpp, and nearly all forward to the control.
//
// An abstract interface would not be simpler: the layers above use the control of an item as a ZriControlBase, at far
// more places than call these functions, and would have to cast it at each.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <cstdint>
#include <optional>
#include <string>

class HVNodePtr;

namespace ZRILibrary {
class IZriChildControlFactory;
}

namespace ZRILibrary::hosted {

// For items.
void on_free(ZriControlBase& control);
ControlPtr clone(ZriControlBase& control);
ItemListPtr get_items(ZriControlBase& control);
void set_items(ZriControlBase& control, const ItemListPtr& items); // may be empty
ItemPtr get_host_item(ZriControlBase& control);
void set_host_item(ZriControlBase& control, const ItemPtr& item);
void set_rect(ZriControlBase& control, const RECT& rect, bool update);
HWND own_window(ZriControlBase& control); // null for a control without a live window of its own
std::wstring get_window_text(ZriControlBase& control);
int set_window_text(ZriControlBase& control, const std::wstring& text);
std::wstring document_path(ZriControlBase& control); // of its load context
HVNodePtr get_control_props(ZriControlBase& control);
void set_properties(ZriControlBase& control, const HVNodePtr& properties);
void fire_onstatechange(ZriControlBase& control, const ItemPtr& item, uint8_t oldState);
void fire_onflagschange(ZriControlBase& control, const ItemPtr& item, int32_t oldFlags);

// For the windows of items. Such a window is a child of the window around it, whatever lies between the two.
struct WindowSurroundings {
    bool shown = true;        // no item around the window is hidden
    POINT offset{};           // how far the controls around it have scrolled it
    std::optional<RECT> view; // what the windowless ones leave to be seen, in the client area of the parent
};
WindowSurroundings surroundings_of(ZRItem& item, HWND parent);

// For painting.
POINT get_scroll_offset(ZriControlBase& control);
void paint_content(ZriControlBase& control, PaintContext& context); // the hook under the items to the hook over them
void paint_scrollbar_layer(ZriControlBase& control, PaintContext& context);

// For the loader.
std::shared_ptr<IZriChildControlFactory> as_provider(const ControlPtr& control);
void set_load_context(ZriControlBase& control, const ZriLoadContext& context);
bool load_own_layout(ZriControlBase& control, const HVNodePtr& node, ZriLoader& loader);

} // namespace ZRILibrary::hosted
