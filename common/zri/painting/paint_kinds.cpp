// The two kinds of paint context. They differ only in how they draw an item's shape, frame, picture and text.

#include "common/helpers/flagset.h"
#include "common/zri/graphics/fonts.h"
#include "common/zri/graphics/image_drawing.h"
#include "common/zri/items/item_props.h"
#include "common/zri/painting/item_drawing.h"
#include "common/zri/painting/paint_context.h"

namespace ZRILibrary {

namespace {

class GdiPaintContext final : public PaintContext {
public:
    explicit GdiPaintContext(HDC dc) : PaintContext(PaintKind::Gdi, dc) {}

    void draw_shape(const ZRItemProps& props) override
    {
        if (props.ellipse)
            fill_item_ellipse(get_dc(), props);
        else
            fill_rect_solid_alpha(get_dc(), props.rect, props.color, props.transparency);
    }

    void draw_frame(const ZRItemProps& props) override
    {
        if (props.ellipse)
            draw_item_ellipse_frame(get_dc(), props);
        else
            draw_item_frame(get_dc(), props);
    }

    void draw_picture(const ZRItemProps& props) override { draw_item_image_or_label(get_dc(), props); }
    void draw_text(const ZRItemProps& props) override { draw_item_text(get_dc(), props.rect, props); }
};

class GdiplusPaintContext final : public PaintContext {
public:
    explicit GdiplusPaintContext(HDC dc) : PaintContext(PaintKind::Gdiplus, dc), m_graphics(dc) {}

    void draw_shape(const ZRItemProps& props) override
    {
        if (props.ellipse) {
            fill_item_ellipse(get_dc(), props);
            return;
        }
        const Gdiplus::SolidBrush brush(Gdiplus::Color::FromCOLORREF(props.color, props.transparency));
        m_graphics.FillRectangle(brush, to_rectf(props.rect));
    }

    void draw_frame(const ZRItemProps& props) override
    {
        if (props.ellipse) {
            draw_item_ellipse_frame(get_dc(), props);
            return;
        }
        const Gdiplus::Pen pen{opaque_color(props, DefaultFrameColor),
                               float(fitting_frame_width(props.rect, props.frame_width))};
        m_graphics.DrawRectangle(pen, to_rectf(props.rect));
    }

    void draw_picture(const ZRItemProps& props) override
    {
        if (const UI_Utils::GdiplusImage* const image = props.image ? props.image->gdiplus_form() : nullptr) {
            draw_gdiplus_image(get_dc(), *image, {props.rect, props.scale, props.clip, props.transparency});
        } else if (is_named_picture(props)) {
            draw_frame(props);
            draw_text(props);
        }
    }

    void draw_text(const ZRItemProps& props) override
    {
        if (props.text.empty())
            return;
        // Text of this kind is regular or bold, and never turned.
        FontDescription font = describe_font(props.font);
        font.weight = font.weight > FW_NORMAL ? FW_BOLD : FW_NORMAL;
        font.escapement = 0;
        m_graphics.DrawString(props.text, m_fonts.get_font(font), to_rectf(props.rect),
                              opaque_color(props, RGB(0, 0, 0)));
    }

private:
    static Gdiplus::Color opaque_color(const ZRItemProps& props, COLORREF fallback)
    {
        return Gdiplus::Color::FromCOLORREF(props.color == color_not_set ? fallback : props.color);
    }

    Gdiplus::Graphics m_graphics;
    ThreadCacheScope m_fonts;
};

} // namespace

bool read_painter_kind(std::wstring_view text, uint32_t& value)
{
    static constexpr FlagName names[] = {{L"gdi", uint32_t(PaintKind::Gdi)},
                                         {L"gdiplus", uint32_t(PaintKind::Gdiplus)}};
    return ParseFlagSet(text, names, &value);
}

std::shared_ptr<PaintContext> create_paint_context(PaintKind kind, HDC dc)
{
    if (kind == PaintKind::Gdiplus)
        return std::make_shared<GdiplusPaintContext>(dc);
    return std::make_shared<GdiPaintContext>(dc);
}

} // namespace ZRILibrary
