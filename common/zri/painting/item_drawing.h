#pragma once
// Draws one aspect of an item's properties on a device context. Where a colour can be passed, CLR_INVALID means the
// colour of the properties.

#include "common/zri/zri_forward.h"
#include "platform/gdi.h"

namespace ZRILibrary {

void draw_item_frame(HDC dc, const ZRItemProps& props, COLORREF color = CLR_INVALID);
void draw_item_ellipse_frame(HDC dc, const ZRItemProps& props, COLORREF color = CLR_INVALID);
void fill_item_ellipse(HDC dc, const ZRItemProps& props, COLORREF color = CLR_INVALID);
void draw_item_text(HDC dc, const RECT& rect, const ZRItemProps& props);
// A picture item whose image is missing shows the image's name in a red frame.
void draw_item_image_or_label(HDC dc, const ZRItemProps& props);
bool is_named_picture(const ZRItemProps& props);

// Returns the rectangle moved by the top left corner of the item.
RECT item_rect_at(const RECT& rect, const ZRItemProps& props);

} // namespace ZRILibrary
