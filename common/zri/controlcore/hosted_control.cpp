#include "common/zri/items/hosted_control.h"

#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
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

WindowSurroundings surroundings_of(ZRItem& item, HWND parent)
{
    WindowSurroundings around;
    const ZriControlBase* const control = control_of_window(parent);
    if (!control)
        return around;
    around.offset = {-control->get_scroll_offset().x, -control->get_scroll_offset().y};
    for (const ItemPtr& outer : control->get_items()->ancestors(ItemPtr(ItemPtr(), &item))) {
        around.shown = around.shown && outer->is_visible();
        const ControlPtr host = outer->window_control;
        if (!host || !host->get_scrollbar_layer() || host->is_window())
            continue;
        const RECT view = shifted_rect(host->get_view_rect(), around.offset.x, around.offset.y);
        if (!around.view)
            around.view = view;
        else
            IntersectRect(&*around.view, &*around.view, &view);
        around.offset.x -= host->get_scroll_offset().x;
        around.offset.y -= host->get_scroll_offset().y;
    }
    return around;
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
