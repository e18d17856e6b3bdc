#pragma once
// Paints items on a device context. A context serves one paint, on the thread of its window.
//
//     const auto context = create_paint_context(PaintKind::Gdi, dc);
//     context->set_focused_item(focused);
//     const PaintStateGuard scrolled = context->offset_origin(-offset.x, -offset.y);
//     context->paint_items(items.get());
//
// Clip region and origin are those of the device context, so all contexts on it, and the functions of
// graphics/primitives.h, draw in step.

#include "common/zri/graphics/gdi_scopes.h"
#include "common/zri/zri_forward.h"

namespace ZRILibrary {

enum class PaintKind {
    Gdi = 1,
    Gdiplus = 2, // draws images of the GDI+ form only, and text without its options
};

// A FlagParser (markup/attributes.h) for the property "painter": "gdi" or "gdiplus".
bool read_painter_kind(std::wstring_view text, uint32_t& value);

// Restores the drawing state when it is destroyed, which must happen before the device context goes.
using PaintStateGuard = SavedDcState;

class PaintContext : public std::enable_shared_from_this<PaintContext> {
public:
    virtual ~PaintContext() = default;
    PaintContext(const PaintContext&) = delete;
    PaintContext& operator=(const PaintContext&) = delete;

    HDC get_dc() const { return m_dc; }
    bool is_valid() const { return m_dc != nullptr; }
    // Returns a context of that kind on the same device context: this one, or a new one.
    std::shared_ptr<PaintContext> get_context(PaintKind kind);

    // The item that gets the focus frame.
    void set_focused_item(ItemPtr item) { m_focusedItem = std::move(item); }

    // Skips items that are hidden, paint only outside the clip region or have a window of their own. The list may be
    // null.
    void paint_items(const ZRItemList* items, bool recursive = true);
    // The item itself; with `recursive` also its hosted control or its children.
    void paint_item(const ZRItem& item, bool recursive = true);
    void paint_child_control(ZriControlBase& control);

    // As draw_by_class, with the current values of a running animation.
    void draw_props(const ZRItemProps& props);
    // Shape, frame, picture and text, in this order, as far as the item's class has them.
    void draw_by_class(const ZRItemProps& props);
    void draw_focus_frame(const ZRItemProps& props);

    virtual void draw_shape(const ZRItemProps& props) = 0;
    virtual void draw_frame(const ZRItemProps& props) = 0;
    virtual void draw_picture(const ZRItemProps& props) = 0;
    virtual void draw_text(const ZRItemProps& props) = 0;

    PaintStateGuard save_state();
    // `mode` (RGN_AND and its relatives) is for ellipses: a rectangle always narrows the clip region.
    PaintStateGuard clip(const RECT& rect, int mode = RGN_AND, bool ellipse = false);
    PaintStateGuard offset_origin(int dx, int dy);
    PaintStateGuard set_origin(int x, int y);

    // Whether drawing in the rectangle can change a pixel.
    bool intersects_clip(const RECT& rect) const;

protected:
    PaintContext(PaintKind kind, HDC dc) : m_kind(kind), m_dc(dc) {}

private:
    PaintKind m_kind;
    HDC m_dc;
    ItemPtr m_focusedItem;
};

// The device context stays the caller's.
std::shared_ptr<PaintContext> create_paint_context(PaintKind kind, HDC dc);

} // namespace ZRILibrary
