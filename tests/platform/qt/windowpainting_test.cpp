#include "platform/messages.h"
#include "platform/window.h"
#include "tests/platform/qt/canvas.h"

#include <gtest/gtest.h>

namespace {

// A window of 60 by 40 whose client area begins at (10, 5).
class WindowPainting : public testing::Test {
protected:
    WindowPainting()
    {
        WNDCLASSEXW description;
        description.lpfnWndProc = &WindowPainting::Procedure;
        description.hbrBackground = SystemColorBrush(COLOR_WINDOW);
        description.lpszClassName = L"WindowPaintingTest";
        RegisterClassExW(&description);
        window = CreateWindowExW(0, L"WindowPaintingTest", nullptr, WS_POPUP, 0, 0, 60, 40, nullptr, nullptr, nullptr,
                                 nullptr);
        SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
        ShowWindow(window, SW_SHOWNA);
        UpdateWindow(window);
    }

    ~WindowPainting() override { DestroyWindow(window); }

    // What the window shows, with its frame.
    void Look()
    {
        const HDC source = GetWindowDC(window);
        BitBlt(canvas.Context(), 0, 0, 60, 40, source, 0, 0, SRCCOPY);
        ReleaseDC(window, source);
    }

    HWND window;
    Canvas canvas{60, 40};
    COLORREF color = White;
    PAINTSTRUCT last{};
    RECT clip{};

private:
    static LRESULT Procedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
    {
        if (message == WM_NCCALCSIZE) {
            auto& rect = *reinterpret_cast<RECT*>(lParam);
            rect.left += 10;
            rect.top += 5;
            return 0;
        }
        auto* const test = reinterpret_cast<WindowPainting*>(GetWindowLongPtrW(handle, GWLP_USERDATA));
        if (message != WM_PAINT || !test)
            return DefWindowProcW(handle, message, wParam, lParam);
        const HDC context = BeginPaint(handle, &test->last);
        GetClipBox(context, &test->clip);
        if (test->color != White)
            Fill(context, {-100, -100, 100, 100}, test->color);
        EndPaint(handle, &test->last);
        return 0;
    }
};

TEST_F(WindowPainting, ReachesOnlyWhatIsInvalid)
{
    const HDC frame = GetWindowDC(window);
    Fill(frame, {0, 0, 10, 40}, Blue);
    ReleaseDC(window, frame);

    color = Red;
    const RECT part{5, 6, 20, 16};
    InvalidateRect(window, &part, FALSE);
    UpdateWindow(window);
    EXPECT_EQ(Text(last.rcPaint), "5,6,20,16");
    EXPECT_EQ(Text(clip), "5,6,20,16");
    Look();
    EXPECT_EQ(canvas.Pixel(15, 11), Red);
    EXPECT_EQ(canvas.Pixel(29, 20), Red);
    EXPECT_EQ(canvas.Pixel(30, 20), White);
    EXPECT_EQ(canvas.Pixel(14, 11), White);
    EXPECT_EQ(canvas.Pixel(9, 11), Blue);
    EXPECT_EQ(BeginPaint(nullptr, &last), nullptr);
}

TEST_F(WindowPainting, TheBackgroundComesFirstWhenItIsAskedFor)
{
    color = Red;
    InvalidateRect(window, nullptr, FALSE);
    UpdateWindow(window);
    color = White; // paints nothing now
    const RECT part{0, 0, 10, 10};
    InvalidateRect(window, &part, TRUE);
    UpdateWindow(window);
    EXPECT_FALSE(last.fErase);
    Look();
    EXPECT_EQ(canvas.Pixel(10, 5), White);
    EXPECT_EQ(canvas.Pixel(20, 15), Red);
}

TEST_F(WindowPainting, ScrollingMovesThePixelsAndWhatIsInvalid)
{
    const HDC client = GetDC(window);
    Fill(client, {20, 20, 22, 22}, Blue);
    ReleaseDC(window, client);
    color = Red;
    ScrollWindowEx(window, 0, 5, nullptr, nullptr, nullptr, nullptr, SW_INVALIDATE);
    UpdateWindow(window);
    EXPECT_EQ(Text(last.rcPaint), "0,0,50,5");

    const RECT stale{30, 10, 32, 12};
    InvalidateRect(window, &stale, FALSE);
    ScrollWindowEx(window, -10, -2, nullptr, nullptr, nullptr, nullptr, SW_INVALIDATE);
    UpdateWindow(window);
    Look();
    const auto inClient = [this](int x, int y) { return canvas.Pixel(10 + x, 5 + y); };
    EXPECT_EQ(inClient(10, 23), Blue);
    EXPECT_EQ(inClient(20, 20), White);
    EXPECT_EQ(inClient(20, 8), Red) << "the invalid part";
    EXPECT_EQ(inClient(40, 20), Red) << "uncovered";
}

TEST_F(WindowPainting, PaintsClippedChildrenOnlyAsTheyComeIntoView)
{
    const auto createChild = [](HWND parent, int size) {
        return CreateWindowExW(0, L"WindowPaintingTest", nullptr, WS_CHILD | WS_VISIBLE, 0, 0, size, size, parent,
                               nullptr, nullptr, nullptr);
    };
    const HWND child = createChild(window, 1000);
    const HWND grandchild = createChild(child, 500);
    SetWindowLongPtrW(window, GWLP_USERDATA, 0);
    SetWindowLongPtrW(grandchild, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    const auto painted = [&] {
        clip = {};
        RedrawWindow(window, nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);
        return Text(clip);
    };
    EXPECT_EQ(painted(), "0,0,32,27") << "each parent allows a pixel for rounding";
    MoveWindow(window, 0, 0, 80, 40, TRUE);
    EXPECT_EQ(painted(), "28,0,52,27");
    MoveWindow(child, 0, -20, 1000, 1000, TRUE);
    EXPECT_EQ(painted(), "0,25,52,47");

    MoveWindow(child, 100, 0, 1000, 1000, TRUE);
    InvalidateRect(grandchild, nullptr, TRUE);
    EXPECT_EQ(painted(), "0,0,0,0");
    MoveWindow(child, 0, 0, 1000, 1000, TRUE);
    EXPECT_EQ(painted(), "0,0,52,27");

    EXPECT_EQ(SetParent(child, grandchild), nullptr) << "a window cannot lie inside itself";
    EXPECT_EQ(SetParent(grandchild, window), child);
    EXPECT_EQ(painted(), "0,0,61,31");
}

TEST_F(WindowPainting, GivesChildWindowsOnlySoMuchMemory)
{
    const auto createHuge = [&] {
        return CreateWindowExW(0, L"WindowPaintingTest", nullptr, WS_CHILD | WS_VISIBLE, 0, 0, 8192, 4608, window,
                               nullptr, nullptr, nullptr);
    };
    const auto keepsDrawing = [&](HWND child) {
        const HDC context = GetDC(child);
        Fill(context, {0, 0, 60, 40}, Red);
        canvas.Clear();
        BitBlt(canvas.Context(), 0, 0, 60, 40, context, 0, 0, SRCCOPY);
        ReleaseDC(child, context);
        return canvas.Pixel(30, 20) == Red;
    };
    const HWND children[] = {createHuge(), createHuge(), createHuge(), createHuge()};
    for (const HWND child : children)
        EXPECT_EQ(keepsDrawing(child), child != children[3]);
    DestroyWindow(children[0]);
    ShowWindow(children[3], SW_HIDE);
    EXPECT_FALSE(keepsDrawing(children[3])) << "a hidden window gets none";
    ShowWindow(children[3], SW_SHOWNA);
    EXPECT_TRUE(keepsDrawing(children[3]));
}

} // namespace
