// The operations through which a windowless control looks like a window, and the steps of painting.

#include "common/zri/app/window_relations.h"
#include "common/zri/graphics/image_drawing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_control.h"

namespace ZRILibrary {

HWND ZriControlBase::find_owner_window() const
{
    return ZRILibrary::find_owner_window(get_hwnd());
}

HWND ZriControlBase::get_parent() const
{
    return GetParent(get_hwnd());
}

int ZriControlBase::get_dlg_ctrl_id() const
{
    return GetDlgCtrlID(get_hwnd());
}

LONG ZriControlBase::get_style() const
{
    return GetWindowLongW(get_hwnd(), GWL_STYLE);
}

LONG ZriControlBase::get_ex_style() const
{
    return GetWindowLongW(get_hwnd(), GWL_EXSTYLE);
}

HWND ZriControlBase::set_capture()
{
    return SetCapture(get_hwnd());
}

HWND ZriControlBase::set_focus()
{
    const HWND window = get_hwnd();
    if (IsWindow(window))
        SetFocus(window);
    return window;
}

void ZriControlBase::set_rect(const RECT& rect, bool update)
{
    const RECT previous = std::exchange(m_rect, rect);
    if (update && !EqualRect(&previous, &m_rect))
        update_layout(true);
    if (!m_initialized)
        m_rect = previous;
}

RECT ZriControlBase::get_client_rect() const
{
    if (!is_window())
        return rect_at({}, rect_size(get_rect()));
    RECT client{};
    GetClientRect(get_hwnd(), &client);
    return client;
}

bool ZriControlBase::invalidate(bool erase)
{
    const HWND window = get_hwnd();
    return window && InvalidateRect(window, nullptr, erase ? TRUE : FALSE);
}

bool ZriControlBase::update_window()
{
    return bool(UpdateWindow(get_hwnd()));
}

void ZriControlBase::paint_background(PaintContext& context)
{
    const Background& background = m_items->get_background();
    if (const auto& image = background.image; image && !image->is_empty())
        draw_image_holder(context.get_dc(), *image, {.rect = {0, 0, image->width(), image->height()}});
    else
        fill_rect_solid_alpha(context.get_dc(), get_client_rect(), background.color);
}

void ZriControlBase::paint(PaintContext& context)
{
    if (context.is_valid())
        draw(context.get_dc());
}

void ZriControlBase::visit_items(PaintContext& context)
{
    context.paint_items(m_items.get());
}

void ZriControlBase::visit_scrollbar_layer(PaintContext& context)
{
    context.paint_items(m_scroll.layer.get());
}

} // namespace ZRILibrary
