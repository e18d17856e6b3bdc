// Windows on Qt surfaces: painting reaches the screen, and user input reaches the windows.

#include "platform/gdi.h"
#include "platform/qt/keys.h"
#include "platform/qt/surface.h"
#include "tests/platform/user/testwindow.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QWidget>

namespace {

// Must be set before the QApplication is created.
[[maybe_unused]] const bool offScreen = qputenv("QT_QPA_PLATFORM", "offscreen");

constexpr COLORREF red = RGB(255, 0, 0);
constexpr COLORREF blue = RGB(0, 0, 255);

LRESULT Paint(const ReceivedMessage& received)
{
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(received.window, &paint);
    const HBRUSH brush = CreateSolidBrush(COLORREF(GetWindowLongPtrW(received.window, GWLP_USERDATA)));
    FillRect(context, &paint.rcPaint, brush);
    DeleteObject(brush);
    EndPaint(received.window, &paint);
    return 0;
}

// A window that fills itself with the colour that is its user data.
HWND Create(DWORD style, HWND parent, RECT place, COLORREF color)
{
    TestWindows::Handlers()[WM_PAINT] = Paint;
    const HWND window = TestWindows::Create(style, parent, place);
    SetWindowLongPtrW(window, GWLP_USERDATA, color);
    return window;
}

// Returns the screen content of the only window. On a high-DPI screen it has more pixels than the logical size.
QImage Screen()
{
    QWidget& window = *QApplication::topLevelWidgets().front();
    return window.grab().toImage().scaled(window.size());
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

TEST(QtWindows, EndAtOnceWithTheDesktopSession)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    QtLayer::EnsureQtApplication();
    QEvent endOfSession(QEvent::Quit);
    EXPECT_EXIT(QCoreApplication::sendEvent(qApp, &endOfSession), testing::ExitedWithCode(0), "");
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
    TestWindows::Log().clear();
    MoveWindow(child, 0, 0, 200, 200, TRUE);
    RunUntilIdle();
    screen = Screen();
    EXPECT_TRUE(TestWindows::Seen({WM_PAINT}, main).empty());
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
    TestWindows::Log().clear();
    Mouse(QEvent::MouseButtonPress, {110, 120}, Qt::LeftButton, Qt::LeftButton);
    Mouse(QEvent::MouseButtonRelease, {110, 120}, Qt::LeftButton, Qt::NoButton);
    Send(QKeyEvent(QEvent::KeyPress, Qt::Key_A, Qt::ShiftModifier, "A"));
    Send(QKeyEvent(QEvent::KeyRelease, Qt::Key_A, Qt::NoModifier, "a")); // Shift is up already
    EXPECT_TRUE(TestWindows::Log().empty()) << "a Qt handler calls no window";
    RunUntilIdle();
    EXPECT_EQ(TestWindows::Seen({WM_LBUTTONDOWN, WM_LBUTTONUP}, child),
              (std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP}));
    EXPECT_EQ(TestWindows::Seen({WM_KEYDOWN, WM_CHAR, WM_KEYUP}, child),
              (std::vector<UINT>{WM_KEYDOWN, WM_CHAR, WM_KEYUP}));
    const auto press = std::ranges::find(TestWindows::Log(), WM_LBUTTONDOWN, &ReceivedMessage::message);
    EXPECT_EQ(press->lParam, MAKELPARAM(10, 20));
    DestroyWindow(main);
}

TEST(QtWindows, ShortcutsDoNotTypeTheirCharacter)
{
    QtLayer::EnsureQtApplication(); // it owns the keyboard device that a key event creates
    const auto typed = [](int key, Qt::KeyboardModifiers held, const char* text) {
        return QtLayer::TypedCharacter(QKeyEvent(QEvent::KeyPress, key, held, text));
    };
    EXPECT_EQ(typed(Qt::Key_1, Qt::ControlModifier, "1"), 0);
    EXPECT_EQ(typed(Qt::Key_X, Qt::MetaModifier, "x"), 0);
    EXPECT_EQ(typed(L'С', Qt::ControlModifier, "с"), 0); // the key of C in a Russian layout
    EXPECT_EQ(typed(Qt::Key_C, Qt::ControlModifier, "\3"), 3);
    EXPECT_EQ(typed(Qt::Key_At, Qt::GroupSwitchModifier, "@"), L'@');
}

} // namespace
