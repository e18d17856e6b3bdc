#include "platform/qt/qtwindow.h"

#include "platform/qt/composition.h"
#include "platform/qt/surface.h"
#include "platform/qt/windowinput.h"
#include "platform/qt/x11.h"

#include <QGuiApplication>
#include <QPaintEvent>
#include <QWindow>

#include <cmath>

namespace QtLayer {

namespace {

// Qt needs at least one pixel.
QRect ToGeometry(const RECT& place)
{
    const QRect wish = ToQRect(place);
    return {wish.topLeft(), wish.size().expandedTo({1, 1})};
}

} // namespace

QtWindow::QtWindow(HWND window) : m_window(window)
{
    setMouseTracking(true);
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_InputMethodEnabled);
    setAcceptDrops(true);
    RECT place;
    GetWindowRect(window, &place);
    Place(place);
}

// Popups and owned windows bypass the window manager: their position is exact, and the main window keeps the native
// focus while this layer routes the keys.
bool QtWindow::IsManaged() const
{
    const auto style = DWORD(GetWindowLongW(m_window, GWL_STYLE));
    const auto extendedStyle = DWORD(GetWindowLongW(m_window, GWL_EXSTYLE));
    return !GetWindow(m_window, GW_OWNER) && !(style & WS_POPUP) && !(extendedStyle & WS_EX_NOACTIVATE);
}

void QtWindow::ChooseKind()
{
    const bool caption = (DWORD(GetWindowLongW(m_window, GWL_STYLE)) & WS_CAPTION) == WS_CAPTION;
    const Qt::WindowFlags kind = IsManaged() ? Qt::Window : Qt::ToolTip;
    setWindowFlags(caption ? kind : kind | Qt::FramelessWindowHint);
    KeepSize();
}

// Only a window with a sizing frame may be resized by the window manager.
void QtWindow::KeepSize()
{
    if (DWORD(GetWindowLongW(m_window, GWL_STYLE)) & WS_THICKFRAME)
        return;
    setFixedSize(ToGeometry(m_place).size());
}

// The window system then gives the mouse to the window below.
void QtWindow::LetMouseThrough()
{
    if (QGuiApplication::platformName().startsWith("wayland")) {
        // On Wayland, a mask limits only the mouse, not what is shown. This one lies outside the window.
        create();
        windowHandle()->setMask(QRect(-1, -1, 1, 1));
    } else {
        // Without the second flag, Qt 6.4 creates the window anew when it is shown, and forgets the first.
        setWindowFlags(windowFlags() | Qt::WindowTransparentForInput | Qt::WindowStaysOnTopHint);
    }
}

void QtWindow::Place(const RECT& place)
{
    m_place = place;
    KeepSize();
    setGeometry(ToGeometry(place));
}

RECT QtWindow::Place() const
{
    return geometry() == ToGeometry(m_place) ? m_place : FromQRect(geometry());
}

void QtWindow::Show(bool activate)
{
    if (!testAttribute(Qt::WA_WState_Created)) {
        ChooseKind();
        setGeometry(ToGeometry(m_place));
        constexpr DWORD ignoresMouse = WS_EX_LAYERED | WS_EX_TRANSPARENT;
        if ((DWORD(GetWindowLongW(m_window, GWL_EXSTYLE)) & ignoresMouse) == ignoresMouse)
            LetMouseThrough();
    }
    setAttribute(Qt::WA_ShowWithoutActivating, !activate);
    show();
}

void QtWindow::Hide()
{
    hide();
}

void QtWindow::Minimize()
{
    if (IsManaged())
        showMinimized();
}

void QtWindow::Restore()
{
    if (isMinimized())
        showNormal();
}

void QtWindow::Raise()
{
    if (isVisible() && QGuiApplication::platformName() != "offscreen") // offscreen would only log a warning
        raise();
}

void QtWindow::Activate()
{
    if (IsManaged() && isVisible() && !isActiveWindow())
        activateWindow();
}

void QtWindow::Demand()
{
    if (isVisible() && !isActiveWindow())
        BringForward(uint32_t(winId()));
}

// On Wayland a program can neither place its window nor learn where it is.
bool QtWindow::StartSystemMove()
{
    if (!QGuiApplication::platformName().startsWith("wayland"))
        return false;
    if (QWindow* const window = windowHandle())
        window->startSystemMove();
    return true;
}

void QtWindow::SetTitle(const std::wstring& title)
{
    setWindowTitle(QString::fromStdWString(title));
}

void QtWindow::SetOpacity(BYTE alpha)
{
    setWindowOpacity(alpha / 255.0);
}

void QtWindow::PixelsChanged(const RECT& area)
{
    // At a fractional scale a child window rounds from its own corner, so its pixels may lie one beyond the area.
    const int margin = std::fmod(devicePixelRatio(), 1) == 0 ? 0 : 1;
    const QRect changed = ToQRect(area).adjusted(-margin, -margin, margin, margin) & rect();
    m_changed += changed;
    update(changed);
}

void QtWindow::ShowPixelsNow()
{
    if (m_changed.isEmpty() || !isVisible())
        return;
    repaint(m_changed);
    FlushDisplay();
}

void QtWindow::paintEvent(QPaintEvent* event)
{
    m_changed -= event->region();
    QPainter painter(this);
    DrawWindowTree(painter, m_window, event->region());
}

bool QtWindow::event(QEvent* event)
{
    return RecordInput(m_window, *this, *event) || QWidget::event(event);
}

} // namespace QtLayer
