#include "tests/platform/qt/canvas.h"

#include <gtest/gtest.h>

namespace {

RECT ClipBox(HDC context)
{
    RECT box{};
    GetClipBox(context, &box);
    return box;
}

TEST(Drawing, RectanglesCoverExactlyTheirPixels)
{
    Canvas canvas(40, 40);
    Fill(canvas.Context(), {3, 4, 10, 12}, Red);
    EXPECT_EQ(Text(canvas.Drawn()), "3,4,10,12");

    // A pen lies on the first and last row and column; a wider one is centred on them.
    SelectObject(canvas.Context(), GetStockObject(NULL_BRUSH));
    for (const auto& [width, expected] : {std::pair(1, "10,10,30,20"), {2, "9,9,30,20"}, {3, "9,9,31,21"}}) {
        canvas.Clear();
        const HPEN pen = CreatePen(PS_SOLID, width, Blue);
        SelectObject(canvas.Context(), pen);
        Rectangle(canvas.Context(), 10, 10, 30, 20);
        EXPECT_EQ(Text(canvas.Drawn()), expected) << width;
        EXPECT_EQ(canvas.Pixel(10 - width / 2 + width, 15), White) << "hollow, width " << width;
        SelectObject(canvas.Context(), GetStockObject(BLACK_PEN));
        DeleteObject(pen);
    }
    canvas.Clear();
    Fill(canvas.Context(), {5, 5, 5, 9}, Red); // nothing
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,0,0");
}

TEST(Drawing, OriginMovesDrawingAndClipRectanglesButNotRegions)
{
    Canvas canvas(40, 40);
    const HDC context = canvas.Context();
    EXPECT_EQ(Text(ClipBox(context)), "0,0,40,40");

    const int outer = SaveDC(context);
    OffsetViewportOrgEx(context, 10, 20, nullptr);
    EXPECT_EQ(Text(ClipBox(context)), "-10,-20,30,20");
    IntersectClipRect(context, 0, 0, 5, 5);
    EXPECT_EQ(Text(ClipBox(context)), "0,0,5,5");
    Fill(context, {-100, -100, 100, 100}, Red);
    EXPECT_EQ(Text(canvas.Drawn()), "10,20,15,25");

    // The clip region stays where it is when the origin moves.
    SaveDC(context);
    POINT previous{};
    SetViewportOrgEx(context, 0, 0, &previous);
    EXPECT_EQ(previous.y, 20);
    EXPECT_EQ(Text(ClipBox(context)), "10,20,15,25");
    const HRGN region = CreateRectRgn(12, 0, 40, 40);
    ExtSelectClipRgn(context, region, RGN_AND);
    EXPECT_EQ(Text(ClipBox(context)), "12,20,15,25");
    ExtSelectClipRgn(context, region, RGN_COPY);
    EXPECT_EQ(Text(ClipBox(context)), "12,0,40,40");
    DeleteObject(region);

    EXPECT_TRUE(RestoreDC(context, outer)); // drops the inner state too
    EXPECT_EQ(Text(ClipBox(context)), "0,0,40,40");
    EXPECT_FALSE(RestoreDC(context, outer));
}

TEST(Drawing, AnEmptyClipRegionLetsNothingThrough)
{
    Canvas canvas(20, 20);
    EXPECT_EQ(IntersectClipRect(canvas.Context(), 5, 5, 5, 5), NULLREGION);
    EXPECT_EQ(Text(ClipBox(canvas.Context())), "0,0,0,0");
    Fill(canvas.Context(), {0, 0, 20, 20}, Red);
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,0,0");
    ExtSelectClipRgn(canvas.Context(), nullptr, RGN_COPY);
    Fill(canvas.Context(), {0, 0, 20, 20}, Red);
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,20,20");
}

TEST(Drawing, RoundRegionsCutTheCorners)
{
    Canvas canvas(20, 20);
    const HRGN region = CreateEllipticRgn(0, 0, 20, 20);
    ExtSelectClipRgn(canvas.Context(), region, RGN_AND);
    DeleteObject(region);
    Fill(canvas.Context(), {0, 0, 20, 20}, Red);
    EXPECT_EQ(canvas.Pixel(0, 0), White);
    EXPECT_EQ(canvas.Pixel(10, 10), Red);
    EXPECT_EQ(canvas.Pixel(10, 0), Red);
}

TEST(Drawing, SavedStateBringsBackObjectsAndColours)
{
    Canvas canvas(10, 10);
    const HDC context = canvas.Context();
    SetTextColor(context, Red);
    const int saved = SaveDC(context);
    const HBRUSH brush = CreateSolidBrush(Green);
    EXPECT_EQ(SelectObject(context, brush), GetStockObject(WHITE_BRUSH));
    SetTextColor(context, Blue);
    DeleteObject(brush); // still selected, so it keeps working
    SelectObject(context, GetStockObject(NULL_PEN));
    Rectangle(context, 0, 0, 5, 5);
    EXPECT_EQ(canvas.Pixel(2, 2), Green);
    RestoreDC(context, saved);
    EXPECT_EQ(GetTextColor(context), Red);
    EXPECT_EQ(SelectObject(context, GetStockObject(NULL_BRUSH)), GetStockObject(WHITE_BRUSH));
}

TEST(Drawing, StaleAndNullHandlesAreHarmless)
{
    const HDC context = CreateCompatibleDC(nullptr);
    const HBRUSH brush = CreateSolidBrush(Red);
    EXPECT_TRUE(DeleteDC(context));
    EXPECT_TRUE(DeleteObject(brush));
    const RECT area{0, 0, 5, 5};
    for (const HDC stale : {context, HDC(nullptr)}) {
        SetLastError(0);
        EXPECT_FALSE(DeleteDC(stale));
        EXPECT_NE(GetLastError(), 0U);
        EXPECT_EQ(SaveDC(stale), 0);
        EXPECT_FALSE(FillRect(stale, &area, brush));
        EXPECT_EQ(SelectObject(stale, brush), nullptr);
        EXPECT_FALSE(BitBlt(stale, 0, 0, 5, 5, stale, 0, 0, SRCCOPY));
    }
    EXPECT_FALSE(DeleteObject(brush));
    EXPECT_TRUE(DeleteObject(GetStockObject(WHITE_BRUSH)));
    EXPECT_NE(GetStockObject(WHITE_BRUSH), nullptr);
}

TEST(Drawing, GradientsRunFromOneColourToTheOther)
{
    Canvas canvas(10, 101);
    const TRIVERTEX vertices[]{{0, 0, 0xFF00, 0, 0, 0}, {10, 101, 0, 0, 0xFF00, 0}};
    const GRADIENT_RECT mesh{0, 1};
    EXPECT_TRUE(GradientFill(canvas.Context(), vertices, 2, &mesh, 1, GRADIENT_FILL_RECT_V));
    EXPECT_GT(canvas.Pixel(5, 0) & 0xFF, 250U);
    EXPECT_NEAR(int(canvas.Pixel(5, 50) & 0xFF), 127, 3);
    EXPECT_EQ(canvas.Pixel(0, 50), canvas.Pixel(9, 50));
    EXPECT_GT(canvas.Pixel(5, 100) >> 16, 250U);
}

TEST(Drawing, ABufferHasTheCoordinatesOfItsTarget)
{
    Canvas canvas(40, 40);
    const HDC target = canvas.Context();
    Fill(target, {0, 0, 40, 40}, Green);
    OffsetViewportOrgEx(target, 10, 10, nullptr);
    IntersectClipRect(target, 0, 0, 15, 15);

    const RECT area{5, 5, 20, 20};
    HDC context = nullptr;
    const HPAINTBUFFER buffer = BeginBufferedPaint(target, &area, BPBF_COMPATIBLEBITMAP, nullptr, &context);
    ASSERT_NE(buffer, nullptr);
    POINT origin{};
    GetViewportOrgEx(context, &origin);
    EXPECT_EQ(origin.x, 10);
    EXPECT_EQ(Text(ClipBox(context)), "5,5,15,15"); // clipped to the target's clip region
    const HRGN region = CreateRectRgn(10 + 5, 10 + 5, 10 + 8, 10 + 8);
    ExtSelectClipRgn(context, region, RGN_AND);
    DeleteObject(region);
    Fill(context, {0, 0, 40, 40}, Red);
    EXPECT_EQ(canvas.Pixel(16, 16), Green) << "not before the end";
    EXPECT_EQ(EndBufferedPaint(buffer, TRUE), S_OK);
    EXPECT_EQ(canvas.Pixel(15, 15), Red);
    EXPECT_EQ(canvas.Pixel(17, 17), Red);
    EXPECT_EQ(canvas.Pixel(18, 18), Green) << "what was not painted stays";
    EXPECT_EQ(canvas.Pixel(14, 15), Green);
}

TEST(Drawing, BuffersNestAndCanBeDropped)
{
    EXPECT_EQ(BufferedPaintInit(), S_OK);
    Canvas canvas(30, 30);
    const RECT all{0, 0, 30, 30};
    const RECT part{10, 10, 20, 20};
    for (int round = 0; round < 2; ++round) { // the second round reuses the buffers
        HDC outer = nullptr;
        HDC inner = nullptr;
        const HPAINTBUFFER outerBuffer =
            BeginBufferedPaint(canvas.Context(), &all, BPBF_COMPATIBLEBITMAP, nullptr, &outer);
        Fill(outer, all, Blue);
        const HPAINTBUFFER innerBuffer = BeginBufferedPaint(outer, &part, BPBF_COMPATIBLEBITMAP, nullptr, &inner);
        Fill(inner, all, Red);
        EndBufferedPaint(innerBuffer, round == 0);
        EndBufferedPaint(outerBuffer, TRUE);
        EXPECT_EQ(canvas.Pixel(15, 15), round == 0 ? Red : Blue);
        EXPECT_EQ(canvas.Pixel(5, 5), Blue);
    }
    const RECT none{5, 5, 5, 5};
    HDC context = nullptr;
    EXPECT_EQ(BeginBufferedPaint(canvas.Context(), &none, BPBF_COMPATIBLEBITMAP, nullptr, &context), nullptr);
    EXPECT_EQ(BufferedPaintUnInit(), S_OK);
}

} // namespace
