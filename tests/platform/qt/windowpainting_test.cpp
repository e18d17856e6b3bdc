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
