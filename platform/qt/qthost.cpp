// The program's window host: Qt's event loop as the message pump, and the drawing of default window behaviour.

#include "platform/gdi.h"
#include "platform/qt/application.h"
#include "platform/qt/inputmethod.h"
#include "platform/qt/qtwindow.h"
#include "platform/qt/surface.h"
#include "platform/user/cursors.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCursor>
#include <QPixmap>
#include <QScreen>
#include <QTimer>

namespace QtLayer {

namespace {

class QtPump final : public User::MessagePump {
public:
    QtPump()
    {
        m_alarm.setSingleShot(true);
        m_alarm.setTimerType(Qt::PreciseTimer);
    }

    void Work() override { Process(QEventLoop::AllEvents); }

    void Wait(int milliseconds) override
    {
        if (milliseconds == 0) {
            Work();
            return;
        }
        if (milliseconds > 0)
            m_alarm.start(milliseconds);
        Process(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
        m_alarm.stop();
    }

    void Wake() override { m_dispatcher->wakeUp(); }

private:
    static void Process(QEventLoop::ProcessEventsFlags flags)
    {
        QCoreApplication::processEvents(flags);
        // Qt processes deferred deletes only in its own event loops, which do not run here.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    QAbstractEventDispatcher* const m_dispatcher = QAbstractEventDispatcher::instance();
    QTimer m_alarm;
};

QCursor MakeCursor(HCURSOR cursor)
{
    if (!cursor)
        return Qt::BlankCursor;
    QPixmap picture;
    if (!cursor->picture.empty() &&
        picture.loadFromData(reinterpret_cast<const uchar*>(cursor->picture.data()), uint(cursor->picture.size())))
        return QCursor(picture);
    switch (cursor->shape) {
    case IDC_IBEAM:
        return Qt::IBeamCursor;
    case IDC_HAND:
        return Qt::PointingHandCursor;
    case IDC_NO:
        return Qt::ForbiddenCursor;
    case IDC_SIZEALL:
        return Qt::SizeAllCursor;
    case IDC_SIZEWE:
        return Qt::SizeHorCursor;
    case IDC_SIZENS:
        return Qt::SizeVerCursor;
    case IDC_WAIT:
        return Qt::WaitCursor;
    default:
        return Qt::ArrowCursor;
    }
}

class QtHost final : public User::WindowHost {
public:
    User::MessagePump& Pump() override { return m_pump; }

    std::unique_ptr<User::NativeWindow> CreateNativeWindow(HWND window) override
    {
        auto made = std::make_unique<QtWindow>(window);
        made->setCursor(m_cursor);
        return made;
    }

    std::vector<User::Monitor> Monitors() override
    {
        std::vector<User::Monitor> monitors;
        for (const QScreen* const screen : QGuiApplication::screens())
            monitors.push_back({FromQRect(screen->geometry()), FromQRect(screen->availableGeometry()),
                                screen == QGuiApplication::primaryScreen()});
        return monitors;
    }

    POINT PointerPosition() override { return {QCursor::pos().x(), QCursor::pos().y()}; }

    void ShowCursor(HCURSOR cursor) override
    {
        m_cursor = MakeCursor(cursor);
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (dynamic_cast<QtWindow*>(window)) // the folder dialog has its own
                window->setCursor(m_cursor);
    }

    void FocusMoved() override { InputMethod::FocusMoved(); }

    bool MovePixels(HWND window, const RECT& target, int dx, int dy) override
    {
        const auto [surface, client] = FindWindowSurface(window);
        return surface && surface->Move(ToQRect(target).translated(client.topLeft()), {dx, dy});
    }

    void PaintDefault(HWND window) override
    {
        PAINTSTRUCT paint;
        BeginPaint(window, &paint);
        EndPaint(window, &paint);
    }

    void EraseBackground(HWND window, HDC context, HBRUSH brush) override
    {
        RECT client{};
        GetClientRect(window, &client);
        FillRect(context, &client, brush);
    }

    void PrintChild(HWND child, HDC context, POINT place, LPARAM flags) override
    {
        RECT rect;
        if (!GetWindowRect(child, &rect)) // an earlier WM_PRINT may have destroyed it
            return;
        const int saved = SaveDC(context);
        OffsetViewportOrgEx(context, place.x, place.y, nullptr);
        IntersectClipRect(context, 0, 0, rect.right - rect.left, rect.bottom - rect.top);
        SendMessageW(child, WM_PRINT, reinterpret_cast<WPARAM>(context), flags);
        RestoreDC(context, saved);
    }

private:
    QtPump m_pump;
    QCursor m_cursor;
};

User::WindowHost* StartQtHost()
{
    return HasDisplay() ? new QtHost : nullptr; // lives as long as the process
}

[[maybe_unused]] const bool registered = (User::SetWindowHostFactory(StartQtHost), true);

} // namespace

} // namespace QtLayer
