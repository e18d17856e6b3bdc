#include "pictures.h"

#include "look.h"
#include "platform/gdiplus.h"

namespace {

void DrawGradient(HDC context, const RECT& area)
{
    const TRIVERTEX corners[] = {{area.left, area.top, 0x0D00, 0x7100, 0xB900, 0},
                                 {area.right, area.bottom, 0xB600, 0xDF00, 0xFC00, 0}};
    const GRADIENT_RECT mesh{.UpperLeft = 0, .LowerRight = 1};
    GradientFill(context, corners, 2, &mesh, 1, GRADIENT_FILL_RECT_H);
}

// A disc with a soft edge on a transparent ground.
CImage MakeDisc(int size, Gdiplus::Color color)
{
    CImage disc;
    disc.Create(size, size, CImage::createAlphaChannel);
    {
        Gdiplus::Graphics graphics(disc.GetDC());
        graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
        graphics.FillEllipse(Gdiplus::SolidBrush(color), {1, 1, float(size - 2), float(size - 2)});
    }
    disc.ReleaseDC();
    return disc;
}

} // namespace

void DrawPictures(HDC context, POINT corner)
{
    const int saved = SaveDC(context);
    OffsetViewportOrgEx(context, corner.x, corner.y, nullptr);
    const RECT whole{0, 0, 392, 150};
    Frame(context, whole, Line);

    DrawGradient(context, {1, 1, 131, 149});
    const CImage disc = MakeDisc(60, {255, 255, 255, 255});
    disc.Draw(context, {10, 20, 70, 80}, {0, 0, 60, 60});
    disc.AlphaBlend(context, {50, 40, 130, 120}, {0, 0, 60, 60}, 120);

    Gdiplus::Graphics graphics(context);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    graphics.DrawEllipse({{255, 13, 113, 185}, 2}, {140, 10, 40, 40});
    graphics.DrawRectangle({{255, 51, 51, 51}, 1}, {190, 10, 40, 40});
    Gdiplus::GraphicsPath rounded;
    rounded.AddArc({240, 10, 20, 20}, 180, 90);
    rounded.AddArc({262, 10, 20, 20}, 270, 90);
    rounded.AddArc({262, 32, 20, 20}, 0, 90);
    rounded.AddArc({240, 32, 20, 20}, 90, 90);
    rounded.CloseFigure();
    graphics.FillPath(Gdiplus::SolidBrush({255, 92, 184, 92}), rounded);

    const HFONT font = FontOf(9);
    Write(context, L"left", {140, 60, 384, 76}, font, Ink, DT_SINGLELINE | DT_VCENTER);
    Write(context, L"centre", {140, 60, 384, 76}, font, Ink, DT_SINGLELINE | DT_VCENTER | DT_CENTER);
    Write(context, L"right", {140, 60, 384, 76}, font, Ink, DT_SINGLELINE | DT_VCENTER | DT_RIGHT);
    Write(context, L"/home/user/Downloads/a/rather/long/path/to/package.ova", {140, 78, 384, 94}, font, Ink,
          DT_SINGLELINE | DT_PATH_ELLIPSIS);
    Write(context, L"A sentence that is longer than the line that it stands on", {140, 94, 384, 110}, font, Ink,
          DT_SINGLELINE | DT_END_ELLIPSIS);
    Write(context, L"Words that do not fit on one line go on with the next, \u00E4\u00F6\u00FC \u20AC \u017E.",
          {140, 112, 384, 148}, font, Accent, DT_WORDBREAK);
    RestoreDC(context, saved);
}
