#include "platform/gdiplus.h"
#include "tests/platform/qt/canvas.h"

#include <gtest/gtest.h>

using namespace Gdiplus;

namespace {

constexpr Color OpaqueRed{255, 255, 0, 0};

// Red left, green right half.
CImage TwoColours(int width, int height)
{
    CImage image;
    image.Create(width, height, CImage::createAlphaChannel);
    Fill(image.GetDC(), {0, 0, width / 2, height}, Red);
    Fill(image.GetDC(), {width / 2, 0, width, height}, Green);
    return image;
}

TEST(Gdiplus, DrawsWithTheStateOfTheDeviceContext)
{
    Canvas canvas(40, 40);
    OffsetViewportOrgEx(canvas.Context(), 10, 10, nullptr);
    IntersectClipRect(canvas.Context(), 0, 0, 10, 10);
    Graphics graphics(canvas.Context());
    graphics.SetSmoothingMode(SmoothingModeAntiAlias);
    graphics.FillRectangle(SolidBrush(OpaqueRed), {5, 5, 30, 30});
    EXPECT_EQ(Text(canvas.Drawn()), "15,15,20,20");
    // The context's state is unchanged for the plain drawing functions.
    Fill(canvas.Context(), {0, 0, 2, 2}, Blue);
    EXPECT_EQ(canvas.Pixel(10, 10), Blue);
}

TEST(Gdiplus, OutlinesCountFromLineToLine)
{
    Canvas canvas(30, 30);
    Graphics graphics(canvas.Context());
    graphics.SetSmoothingMode(SmoothingModeAntiAlias);
    graphics.DrawRectangle({OpaqueRed, 1}, {5, 5, 9, 9});
    EXPECT_EQ(Text(canvas.Drawn()), "5,5,15,15");
    EXPECT_EQ(canvas.Pixel(5, 5), Red);
    EXPECT_EQ(canvas.Pixel(6, 6), White);
    canvas.Clear();
    graphics.DrawEllipse({OpaqueRed, 1}, {0, 0, 19, 19});
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,20,20");
    EXPECT_EQ(canvas.Pixel(10, 10), White);
    EXPECT_EQ(canvas.Pixel(0, 0), White);
}

TEST(Gdiplus, ATurnedPictureStaysInsideItsOwnEdges)
{
    const CImage image = TwoColours(20, 10);
    Canvas canvas(40, 40);
    TextureBrush brush(image);
    // A quarter turn clockwise about the middle of (10, 10, 30, 20).
    brush.TranslateTransform(10, 10);
    brush.TranslateTransform(10, 5);
    brush.RotateTransform(90);
    brush.TranslateTransform(-10, -5);
    Graphics graphics(canvas.Context());
    graphics.FillRectangle(brush, {0, 0, 40, 40});
    EXPECT_EQ(Text(canvas.Drawn()), "15,5,25,25");
    EXPECT_EQ(canvas.Pixel(20, 8), Red) << "left has become top";
    EXPECT_EQ(canvas.Pixel(20, 22), Green);

    canvas.Clear();
    TextureBrush doubled(image);
    doubled.ScaleTransform(2, 2);
    graphics.FillRectangle(doubled, {0, 0, 30, 15});
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,30,15") << "only the area is filled";

    canvas.Clear();
    graphics.FillRectangle(TextureBrush(image, 0), {0, 0, 40, 40});
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,0,0");
}

TEST(Gdiplus, PicturesStretchWithAlpha)
{
    const CImage image = TwoColours(20, 10);
    Canvas canvas(40, 40);
    Graphics graphics(canvas.Context());
    graphics.DrawImage(image, {3, 4, 20, 10});
    EXPECT_EQ(Text(canvas.Drawn()), "3,4,23,14");
    canvas.Clear();
    graphics.DrawImage(image, {0, 0, 40, 40}, 128);
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,40,40");
    EXPECT_NEAR(int(canvas.Pixel(5, 20) >> 8 & 0xFF), 127, 1);
}

// A soft shadow: dark in the middle, nothing at the outline, no seams between.
TEST(Gdiplus, PathGradientsRunFromOutlineToCentre)
{
    GraphicsPath path;
    path.AddArc({0, 0, 20, 20}, 180, 90);
    path.AddArc({79, 0, 20, 20}, 270, 90);
    path.AddArc({79, 79, 20, 20}, 0, 90);
    path.AddArc({0, 79, 20, 20}, 90, 90);
    path.CloseFigure();
    const PathGradientBrush::Stop stops[]{{0, {0, 0, 0, 0}}, {1, {255, 0, 0, 0}}};
    PathGradientBrush brush(path, stops);
    brush.SetCenterPoint({50, 50});
    Canvas canvas(100, 100);
    Graphics(canvas.Context()).FillPath(brush, path);
    const auto grey = [&](int x, int y) { return int(canvas.Pixel(x, y) & 0xFF); };
    EXPECT_LT(grey(50, 50), 12);
    EXPECT_GT(grey(1, 50), 240);
    EXPECT_EQ(grey(0, 0), 255);
    EXPECT_NEAR(grey(25, 50), 127, 8);
    EXPECT_NEAR(grey(50, 75), 127, 8);
    for (int y = 1; y < 99; ++y) {
        for (int x = 2; x < 99; ++x)
            ASSERT_NEAR(grey(x, y), grey(x - 1, y), 24) << x << "," << y;
    }
}

TEST(Gdiplus, TextBreaksInsideItsRectangle)
{
    Canvas canvas(200, 100);
    Graphics graphics(canvas.Context());
    const RectF area{10, 10, 80, 80};
    graphics.DrawString(L"Several words in a narrow place", static_cast<HFONT>(GetStockObject(DEFAULT_GUI_FONT)), area,
                        OpaqueRed);
    const RECT drawn = canvas.Drawn();
    EXPECT_GE(drawn.left, 10);
    EXPECT_LE(drawn.right, 90);
    EXPECT_GT(drawn.bottom, 40);
}

} // namespace
