// The rectangles of an item, and the child windows that follow them.

#include "common/zri/app/window_relations.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_utils.h"
#include "platform/window.h"
#include "platform/windowpainting.h"

namespace ZRILibrary {

namespace {

// Returns whether the window had another place or size.
bool place_window(ZRItem& item)
{
    const HWND parent = GetParent(item.hwnd);
    const hosted::WindowSurroundings around = hosted::surroundings_of(item, parent);
    const RECT wanted = shifted_rect(item.rect(), around.offset.x, around.offset.y);
    const RECT visiblePart = shifted_rect(around.view.value_or(RECT{}), -wanted.left, -wanted.top);
    SetVisiblePart(item.hwnd, around.view ? &visiblePart : nullptr);

    const RECT current = window_rect_in(item.hwnd, parent);
    if (EqualRect(&wanted, &current))
        return false;
    MoveWindow(item.hwnd, wanted.left, wanted.top, rect_width(wanted), rect_height(wanted), TRUE);
    return true;
}

HWND window_of(const ZRItem& item)
{
    // The control comes first: until it is initialised, a copy still has the handle of its source's window.
    if (const HWND window = item.window_control ? hosted::own_window(*item.window_control) : nullptr)
        return window;
    return item.has_window() ? item.hwnd : nullptr;
}

void show_windows(ZRItem& item, bool parentVisible)
{
    const bool visible = parentVisible && item.is_visible();
    if (const HWND window = window_of(item))
        ShowWindow(window, visible && hosted::surroundings_of(item, GetParent(window)).shown ? SW_SHOW : SW_HIDE);
    for_each_child(item, [&](const ItemPtr& child) { show_windows(*child, visible); });
}

} // namespace

bool ZRItem::has_window() const
{
    return hwnd && IsWindow(hwnd);
}

std::wstring ZRItem::get_window_text() const
{
    if (window_control)
        return hosted::get_window_text(*window_control);
    return has_window() ? read_window_text(hwnd) : props.text;
}

void ZRItem::set_visible(bool on)
{
    set_raw_state(ZRItemState::visible, on);
    show_windows(*this, true);
}

void ZRItem::hide_windows()
{
    show_windows(*this, false);
}

void ZRItem::sync_window()
{
    if (has_window()) {
        if (!place_window(*this))
            SendMessageW(hwnd, WM_ZRI_FRAME_CHANGED, 0, 0);
    } else if (const ControlPtr control = window_control) {
        hosted::set_rect(*control, props.rect, true);
    } else if (const ItemListPtr list = has_children() ? children : nullptr) {
        list->arrange(props.rect, layout);
    }
}

void ZRItem::move_windows()
{
    if (has_window())
        place_window(*this);
    else
        for_each_child(*this, [](const ItemPtr& child) { child->move_windows(); });
}

void ZRItem::set_rect(const RECT& rect, bool sync)
{
    props.rect = loaded_props.rect = rect;
    if (sync)
        sync_window();
}

// The two rectangles differ while a state item moves or resizes the item, so each is changed on its own.
template <class Change>
void ZRItem::change_rects(bool sync, Change&& change)
{
    loaded_props.rect = change(loaded_props.rect);
    props.rect = change(props.rect);
    if (sync)
        sync_window();
}

void ZRItem::set_size(LONG width, LONG height, bool sync)
{
    change_rects(sync, [&](const RECT& rect) { return resized_rect(rect, {width, height}); });
}

void ZRItem::set_width(LONG width, bool sync)
{
    change_rects(sync, [&](const RECT& rect) { return resized_rect(rect, {width, rect_height(rect)}); });
}

void ZRItem::set_height(LONG height, bool sync)
{
    change_rects(sync, [&](const RECT& rect) { return resized_rect(rect, {rect_width(rect), height}); });
}

void ZRItem::move_to(LONG x, LONG y, bool sync)
{
    change_rects(sync, [&](const RECT& rect) { return rect_at({x, y}, rect_size(rect)); });
}

void ZRItem::offset(LONG dx, LONG dy, bool sync)
{
    change_rects(sync, [&](const RECT& rect) { return shifted_rect(rect, dx, dy); });
}

void ZRItem::grow(LONG dx, LONG dy)
{
    change_rects(true, [&](const RECT& rect) {
        const RECT shifted = shifted_rect(rect, dx, dy);
        return RECT{rect.left, rect.top, shifted.right, shifted.bottom};
    });
}

void ZRItem::fit_to_text(HWND window)
{
    if (props.text_options & DT_ALIGN_TEXT)
        set_layout_size(get_text_extent(props.font, props.text, window));
}

void ZRItem::move_layout_rect(LONG x, LONG y)
{
    layout.rect = rect_at({x, y}, rect_size(layout.rect));
}

void ZRItem::set_layout_width(LONG width, bool sync)
{
    layout.rect = resized_rect(layout.rect, {width, get_layout_height()});
    set_width(width, sync);
}

void ZRItem::set_layout_height(LONG height, bool sync)
{
    layout.rect = resized_rect(layout.rect, {get_layout_width(), height});
    set_height(height, sync);
}

void ZRItem::set_layout_size(SIZE size, bool sync)
{
    layout.rect = resized_rect(layout.rect, size);
    set_size(size.cx, size.cy, sync);
}

void ZRItem::set_layout_margins(const RECT& margins)
{
    layout.margins = Margins::from_rect(margins);
}

} // namespace ZRILibrary
