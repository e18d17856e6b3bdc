// The functions of zri_utils.h that measure the content of an item and fit the item to it.

#include "common/zri/graphics/gdi_scopes.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

SIZE measure_children(const ZRItem& item, bool measureWidth, bool measureHeight)
{
    const SIZE room{measureWidth ? 0 : item.get_width(), measureHeight ? 0 : item.get_height()};
    const RECT extent = item.children->measure(resized_rect(item.rect(), room), item.layout);
    return {measureWidth ? rect_width(extent) : 0, measureHeight ? rect_height(extent) : 0};
}

} // namespace

SIZE calc_text_size(const RECT& rect, HFONT font, UINT textOptions, const std::wstring& text, HWND window)
{
    RECT measured = rect;
    if (rect_width(measured) == unset_size)
        measured.right = measured.left;
    UINT format = (textOptions & ~(DT_VCENTER | DT_END_ELLIPSIS)) | DT_NOPREFIX | DT_CALCRECT;
    if (rect_width(measured) == 0)
        format &= ~DT_WORDBREAK;
    const ClientDc dc(window);
    const SelectedObject selected(dc.get(), font);
    const int height = DrawTextExW(dc.get(), text.c_str(), -1, &measured, format);
    return {rect_width(measured), height ? height : rect_height(measured)};
}

SIZE get_text_extent(HFONT font, const std::wstring& text, HWND window)
{
    const ClientDc dc(window);
    const SelectedObject selected(dc.get(), font);
    SIZE extent{};
    GetTextExtentPoint32W(dc.get(), text.c_str(), int(text.size()), &extent);
    return extent;
}

SIZE measure_item_text(const ItemPtr& item, HWND window)
{
    if (!item)
        return {};
    const ZRItemProps& props = item->props;
    return calc_text_size(props.rect, props.font, props.text_options, props.text, window);
}

SIZE measure_item_image(const ItemPtr& item)
{
    const ImageHolder* const image = item ? item->loaded_props.image.get() : nullptr;
    return image ? SIZE{image->width(), image->height()} : SIZE{};
}

SIZE measure_item_content(const ItemPtr& item, bool measureWidth, bool measureHeight, HWND window)
{
    if (!item)
        return {};
    if ((measureWidth || measureHeight) && item->has_children())
        return measure_children(*item, measureWidth, measureHeight);
    if (item->has_class(ItemClass::text)) {
        const ZRItemProps& props = item->props;
        return props.text_options & DT_ALIGN_TEXT ? get_text_extent(props.font, props.text, window)
                                                  : measure_item_text(item, window);
    }
    return item->has_class(ItemClass::picture) ? measure_item_image(item) : SIZE{};
}

SIZE measure_item(const ItemPtr& item, HWND window)
{
    return item ? measure_item_content(item, item->calc_width, item->calc_height, window) : SIZE{};
}

void auto_size_item(const ItemPtr& item, HWND window)
{
    if (!item)
        return;
    const bool autoWidth = item->calc_width || (item->get_width() == 0 && item->get_layout_width() != unset_size);
    const bool autoHeight = item->calc_height || (item->get_height() == 0 && item->get_layout_height() != unset_size);
    if (!autoWidth && !autoHeight)
        return;
    const SIZE size = measure_item(item, window);
    const bool setsWidth = autoWidth && size.cx;
    const bool setsHeight = autoHeight && size.cy;
    if (setsWidth)
        item->set_layout_width(size.cx, false);
    if (setsHeight)
        item->set_layout_height(size.cy, false);
    if (setsWidth || setsHeight)
        item->sync_window();
}

void auto_size_item_if_flagged(HWND window, const ItemPtr& item)
{
    if (item && (item->calc_width || item->calc_height))
        auto_size_item(item, window);
}

void update_item_size(const ItemPtr& item, HWND window, bool children)
{
    if (item && children)
        for_each_child(*item, [&](const ItemPtr& child) { update_item_size(child, window, true); });
    auto_size_item(item, window);
}

} // namespace ZRILibrary
