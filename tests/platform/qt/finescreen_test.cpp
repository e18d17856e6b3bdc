// Drawing where each pixel that callers count is one and a half on the screen.

#include "platform/qt/drawingcontext.h"
#include "tests/platform/qt/canvas.h"

#include <gtest/gtest.h>

namespace {

class FineScreen : public testing::Test {
protected:
    ~FineScreen() override { DeleteDC(context); }

    // Draws through a buffer, as windows do.
    void PaintRows(RECT part)
    {
        HDC buffer = nullptr;
        const HPAINTBUFFER paint = BeginBufferedPaint(context, &part, BPBF_COMPATIBLEBITMAP, nullptr, &buffer);
        FillRect(buffer, &part, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
        SelectObject(buffer, GetStockObject(NULL_BRUSH));
        SetBkMode(buffer, TRANSPARENT);
        for (int top = 3; top < 100; top += 19) {
            RECT row{5, top, 151, top + 18};
            Rectangle(buffer, row.left, row.top, row.right, row.bottom);
            DrawTextExW(buffer, L"A row of the list", -1, &row, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
        }
        EndBufferedPaint(paint, TRUE);
    }

    std::shared_ptr<Surface> surface =
        std::make_shared<Surface>(QSize(161, 101), QImage::Format_ARGB32_Premultiplied, 1.5);
    HDC context = AddContext(std::make_shared<DrawingContext>(surface, QPoint(), surface->Area()));
};

TEST_F(FineScreen, RepaintingAPartChangesNothing)
{
    PaintRows({0, 0, 161, 101});
    surface->EndPainting();
    const QImage whole = surface->image.copy();
    for (int step = 0; step < 60; ++step)
        PaintRows({step, step, step * 2 + 10, step + 9});
    surface->EndPainting();
    EXPECT_TRUE(surface->image == whole);
}

TEST_F(FineScreen, FramesHaveEqualSides)
{
    for (const int place : {10, 11}) {
        surface->EndPainting();
        surface->image.fill(Qt::white);
        Rectangle(context, place, place, place + 31, place + 30);
        surface->EndPainting();
        const auto black = [&](int x, int y) { return surface->image.pixelColor(x, y) == QColor(Qt::black); };
        int across = 0;
        int down = 0;
        for (int i = 0; i < 100; ++i) {
            across += black(i, 35);
            down += black(35, i);
        }
        EXPECT_EQ(across, 2) << place;
        EXPECT_EQ(down, 2) << place;
    }
}

} // namespace
