// Windows on Qt's surfaces: what is painted reaches the screen, and what the user does reaches the windows.

#include "platform/gdi.h"
#include "platform/window.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

#include <algorithm>
#include <vector>

namespace {

// Before anything makes the application.
[[maybe_unused]] const bool offScreen = qputenv("QT_QPA_PLATFORM", "offscreen");

constexpr COLORREF red = RGB(255, 0, 0);
constexpr COLORREF blue = RGB(0, 0, 255);

struct Seen {
    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};
std::vector<Seen> log;

// Fills itself with the colour that is its user data.
LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    log.push_back({window, message, wParam, lParam});
    if (message != WM_PAINT)
        return DefWindowProcW(window, message, wParam, lParam);
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    const HBRUSH brush = CreateSolidBrush(COLORREF(GetWindowLongPtrW(window, GWLP_USERDATA)));
    FillRect(context, &paint.rcPaint, brush);
    DeleteObject(brush);
    EndPaint(window, &paint);
    return 0;
}

HWND Create(DWORD style, HWND parent, RECT place, COLORREF color)
{
    static const ATOM registered = [] {
        WNDCLASSEXW description;
        description.style = CS_DBLCLKS;
        description.lpfnWndProc = Procedure;
        description.lpszClassName = L"Painted";
        return RegisterClassExW(&description);
    }();
    const HWND window =
        registered ? CreateWindowExW(0, L"Painted", L"", style, place.left, place.top, place.right - place.left,
                                     place.bottom - place.top, parent, nullptr, nullptr, nullptr)
                   : nullptr;
    SetWindowLongPtrW(window, GWLP_USERDATA, color);
    return window;
}

void RunUntilIdle()
{
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

// What the screen shows of the only window.
QImage Screen()
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    return windows.isEmpty() ? QImage() : windows.front()->grab().toImage();
}

void Send(QEvent&& event)
{
    QCoreApplication::sendEvent(QApplication::topLevelWidgets().front(), &event);
}

void Mouse(QEvent::Type type, QPoint place, Qt::MouseButton button, Qt::MouseButtons held)
{
    const QPoint corner = QApplication::topLevelWidgets().front()->pos();
    Send(QMouseEvent(type, place, corner + place, button, held, Qt::NoModifier));
}

std::vector<UINT> SeenBy(HWND window, UINT first, UINT last)
{
    std::vector<UINT> messages;
    for (const Seen& seen : log)
        if (seen.window == window && seen.message >= first && seen.message <= last)
            messages.push_back(seen.message);
    return messages;
}

TEST(QtWindows, ChildrenAreLaidOverTheirParentAndClippedToIt)
{
    const HWND main = Create(WS_OVERLAPPED, nullptr, {50, 60, 350, 260}, red);
    const HWND child = Create(WS_CHILD | WS_VISIBLE, main, {200, 100, 400, 300}, blue);
    ShowWindow(main, SW_SHOW);
    RunUntilIdle();
    QImage screen = Screen();
    ASSERT_EQ(screen.size(), QSize(300, 200));
    EXPECT_EQ(screen.pixelColor(199, 99), QColor(Qt::red));
    EXPECT_EQ(screen.pixelColor(200, 100), QColor(Qt::blue));

    // Moving a child needs no painting: the parent has kept what was below.
    log.clear();
    MoveWindow(child, 0, 0, 200, 200, TRUE);
    RunUntilIdle();
    screen = Screen();
    EXPECT_TRUE(SeenBy(main, WM_PAINT, WM_PAINT).empty());
    EXPECT_EQ(screen.pixelColor(10, 10), QColor(Qt::blue));
    EXPECT_EQ(screen.pixelColor(250, 150), QColor(Qt::red));
    DestroyWindow(main);
}

TEST(QtWindows, InputArrivesThroughTheQueue)
{
    const HWND main = Create(WS_OVERLAPPED | WS_VISIBLE, nullptr, {50, 60, 350, 260}, red);
    const HWND child = Create(WS_CHILD | WS_VISIBLE, main, {100, 100, 200, 200}, blue);
    RunUntilIdle();
    SetFocus(child);
    log.clear();
    Mouse(QEvent::MouseButtonPress, {110, 120}, Qt::LeftButton, Qt::LeftButton);
    Mouse(QEvent::MouseButtonRelease, {110, 120}, Qt::LeftButton, Qt::NoButton);
    Send(QKeyEvent(QEvent::KeyPress, Qt::Key_A, Qt::ShiftModifier, "A"));
    Send(QKeyEvent(QEvent::KeyRelease, Qt::Key_A, Qt::ShiftModifier, "A"));
    EXPECT_TRUE(log.empty()) << "a Qt handler calls no window";
    RunUntilIdle();
    EXPECT_EQ(SeenBy(child, WM_LBUTTONDOWN, WM_LBUTTONUP), (std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP}));
    EXPECT_EQ(SeenBy(child, WM_KEYFIRST, WM_KEYLAST), (std::vector<UINT>{WM_KEYDOWN, WM_CHAR, WM_KEYUP}));
    const auto press = std::ranges::find(log, WM_LBUTTONDOWN, &Seen::message);
    EXPECT_EQ(press->lParam, MAKELPARAM(10, 20));
    DestroyWindow(main);
}

} // namespace
