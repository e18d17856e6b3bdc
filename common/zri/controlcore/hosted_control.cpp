#include "common/zri/items/hosted_control.h"

#include "common/zri/zri_control.h"

namespace ZRILibrary::hosted {

void on_free(ZriControlBase& control)
{
    control.on_free();
}

ControlPtr clone(ZriControlBase& control)
{
    return control.clone();
}

ItemListPtr get_items(ZriControlBase& control)
{
    return control.get_items();
}

void set_items(ZriControlBase& control, const ItemListPtr& items)
{
    control.set_items(items);
}

ItemPtr get_host_item(ZriControlBase& control)
{
    return control.get_host_item();
}

void set_host_item(ZriControlBase& control, const ItemPtr& item)
{
    control.set_host_item(item);
}

void set_rect(ZriControlBase& control, const RECT& rect, bool update)
{
    control.set_rect(rect, update);
}

HWND own_window(ZriControlBase& control)
{
    return control.is_window() ? control.get_hwnd() : nullptr;
}

std::wstring get_window_text(ZriControlBase& control)
{
    return control.get_window_text();
}

int set_window_text(ZriControlBase& control, const std::wstring& text)
{
    return control.set_window_text(text);
}

std::wstring document_path(ZriControlBase& control)
{
    return control.get_load_context().documentPath;
}

HVNodePtr get_control_props(ZriControlBase& control)
{
    return control.get_control_props();
}

void set_properties(ZriControlBase& control, const HVNodePtr& properties)
{
    control.set_properties(properties);
}

void fire_onstatechange(ZriControlBase& control, const ItemPtr& item, uint8_t oldState)
{
    control.fire_onstatechange(item, oldState);
}

void fire_onflagschange(ZriControlBase& control, const ItemPtr& item, int32_t oldFlags)
{
    control.fire_onflagschange(item, oldFlags);
}

POINT get_scroll_offset(ZriControlBase& control)
{
    return control.get_scroll_offset();
}

void paint_content(ZriControlBase& control, PaintContext& context)
{
    control.paint_under_items(context);
    control.paint(context);
    control.visit_items(context);
    control.paint_over_items(context);
}

void paint_scrollbar_layer(ZriControlBase& control, PaintContext& context)
{
    control.visit_scrollbar_layer(context);
}

std::shared_ptr<IZriChildControlFactory> as_provider(const ControlPtr& control)
{
    return control;
}

void set_load_context(ZriControlBase& control, const ZriLoadContext& context)
{
    control.set_load_context(context);
}

bool load_own_layout(ZriControlBase& control, const HVNodePtr& node, ZriLoader& loader)
{
    return control.load_own_layout(node, loader);
}

} // namespace ZRILibrary::hosted
