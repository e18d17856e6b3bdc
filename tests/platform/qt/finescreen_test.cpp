// Drawing on high-DPI screens, where a logical pixel is more than one device pixel.

#include "platform/messages.h"
#include "platform/qt/bitmaps.h"
#include "platform/qt/pixelgrid.h"
#include "platform/window.h"
#include "tests/platform/qt/canvas.h"

#include <QApplication>
#include <QScreen>
#include <QWidget>
#include <gtest/gtest.h>

using namespace QtLayer;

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

// Two areas of equal logical width may differ by one device pixel. Windows are composited in the same way.
TEST(FinePictures, CoverTheirPlaceWhereverItIs)
{
    constexpr double scale = 1.25;
    Surface picture({5, 5}, QImage::Format_RGB32, scale);
    picture.image.fill(Qt::blue);
    for (int corner = 0; corner < 4; ++corner) {
        Surface screen({20, 20}, QImage::Format_RGB32, scale);
        const QRect place(corner, corner, 5, 5);
        DrawSurface(screen.Painter(), place, picture, picture.Area());
        screen.EndPainting();
        const QRect pixels = ToPixels(place, scale);
        QImage expected(pixels.size(), QImage::Format_RGB32);
        expected.fill(Qt::blue);
        QImage drawn = screen.image.copy(pixels);
        drawn.setDevicePixelRatio(1);
        EXPECT_TRUE(drawn == expected) << corner;
    }
}

void CaptureWindow()
{
    constexpr int width = 101;
    constexpr int height = 31;
    const HWND window = CreateWindowExW(0, L"STATIC", L"Sharp letters", WS_POPUP | WS_VISIBLE, 0, 0, width, height,
                                        nullptr, nullptr, nullptr, nullptr);
    UpdateWindow(window);
    Surface& shown = *FindWindowSurface(window).surface;
    shown.EndPainting();
    const QImage before = shown.image.copy();
    EXPECT_EQ(before.width(), 152);

    const HDC capture = CreateCompatibleDC(nullptr);
    SelectObject(capture, CreateCompatibleBitmap(nullptr, width, height));
    SendMessageW(window, WM_PRINT, reinterpret_cast<WPARAM>(capture), PRF_CLIENT);
    shown.image.fill(Qt::red);
    const HDC screen = GetDC(window);
    BitBlt(screen, 0, 0, width, height, capture, 0, 0, SRCCOPY);
    shown.EndPainting();
    EXPECT_TRUE(shown.image == before);
}

// The child and its row both begin in the middle of a device pixel.
void ChangeRowOfChild()
{
    const HWND parent =
        CreateWindowExW(0, L"STATIC", L"", WS_POPUP | WS_VISIBLE, 0, 0, 40, 40, nullptr, nullptr, nullptr, nullptr);
    const HWND child =
        CreateWindowExW(0, L"STATIC", L"", WS_CHILD | WS_VISIBLE, 1, 1, 30, 30, parent, nullptr, nullptr, nullptr);
    QWidget* const widget = QApplication::topLevelWidgets().constFirst();
    const auto see = [&] {
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
            DispatchMessageW(&message);
        QApplication::processEvents();
        return widget->screen()->grabWindow(widget->winId()).toImage();
    };
    const QImage blank = see();
    const RECT row{5, 5, 15, 15};
    InvalidateRect(child, &row, FALSE);
    PAINTSTRUCT paint;
    Fill(BeginPaint(child, &paint), row, Red);
    EndPaint(child, &paint);
    const QImage changed = see();
    widget->repaint();
    EXPECT_FALSE(changed == blank);
    EXPECT_TRUE(changed == see());
}

// The scale is read once in a process, so the check runs in a new one.
void ExpectAtFractionalScale(void (*check)())
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    qputenv("QT_SCALE_FACTOR", "1.5");
    EXPECT_EXIT(
        {
            check();
            _exit(testing::Test::HasFailure());
        },
        testing::ExitedWithCode(0), "");
    qunsetenv("QT_SCALE_FACTOR");
}

TEST(FinePictures, ACapturedWindowIsAsSharpAsTheWindow)
{
    ExpectAtFractionalScale(CaptureWindow);
}

TEST(FinePictures, AChangeInAChildWindowLeavesNoOldEdge)
{
    ExpectAtFractionalScale(ChangeRowOfChild);
}

} // namespace
