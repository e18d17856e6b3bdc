#include "platform/qt/qtwindow.h"

#include "platform/qt/composition.h"
#include "platform/qt/keys.h"
#include "platform/qt/surface.h"
#include "platform/qt/x11.h"
#include "platform/user/droppedfiles.h"

#include <QCursor>
#include <QDropEvent>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QUrl>
#include <QWheelEvent>
#include <QWindow>

using User::InputRecord;
using Kind = User::InputRecord::Kind;

namespace {

POINT ToPoint(QPointF point)
{
    return {LONG(point.x()), LONG(point.y())};
}

User::MouseButton ToButton(Qt::MouseButton button)
{
    switch (button) {
    case Qt::LeftButton:
        return User::MouseButton::Left;
    case Qt::RightButton:
        return User::MouseButton::Right;
    case Qt::MiddleButton:
        return User::MouseButton::Middle;
    case Qt::BackButton:
        return User::MouseButton::X1;
    case Qt::ForwardButton:
        return User::MouseButton::X2;
    default:
        return User::MouseButton::None;
    }
}

std::vector<std::wstring> LocalFiles(const QMimeData& data)
{
    std::vector<std::wstring> files;
    for (const QUrl& url : data.urls())
        if (url.isLocalFile())
            files.push_back(url.toLocalFile().toStdWString());
    return files;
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

// Popups and owned windows are not the window manager's: their place is exact, and the main window keeps the keyboard
// of the screen while this layer routes the keys.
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
    const QSize size = ToQRect(m_place).size().expandedTo({1, 1});
    setMinimumSize(size);
    setMaximumSize(size);
}

void QtWindow::Place(const RECT& place)
{
    m_place = place;
    KeepSize();
    setGeometry(QRect(ToQRect(place).topLeft(), ToQRect(place).size().expandedTo({1, 1})));
}

RECT QtWindow::Place() const
{
    const QRect wish = ToQRect(m_place);
    const bool asWished = geometry().topLeft() == wish.topLeft() && geometry().size() == wish.size().expandedTo({1, 1});
    return asWished ? m_place : FromQRect(geometry());
}

void QtWindow::Show(bool activate)
{
    if (!testAttribute(Qt::WA_WState_Created)) {
        ChooseKind();
        setGeometry(QRect(ToQRect(m_place).topLeft(), ToQRect(m_place).size().expandedTo({1, 1})));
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
    if (isVisible() && QGuiApplication::platformName() != "offscreen") // which only complains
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
    m_changed += ToQRect(area);
    update(ToQRect(area));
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

void QtWindow::Record(Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = m_window;
    User::AppendInput(std::move(record));
}

void QtWindow::RecordMouse(const QMouseEvent& event, Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = m_window;
    record.point = ToPoint(event.globalPosition());
    record.held = HeldKeys(event.modifiers(), event.buttons());
    record.alt = event.modifiers() & Qt::AltModifier;
    record.button = ToButton(event.button());
    User::AppendInput(std::move(record));
}

void QtWindow::RecordWheel(const QWheelEvent& event)
{
    // With Alt, Qt swaps the axes; a notch is 120 in both worlds.
    const QPoint turn = event.modifiers() & Qt::AltModifier ? event.angleDelta().transposed() : event.angleDelta();
    for (const bool sideways : {false, true}) {
        const int delta = sideways ? -turn.x() : turn.y();
        if (!delta)
            continue;
        InputRecord record{.kind = sideways ? Kind::MouseWheelSideways : Kind::MouseWheel};
        record.window = m_window;
        record.point = ToPoint(event.globalPosition());
        record.held = HeldKeys(event.modifiers(), event.buttons());
        record.alt = event.modifiers() & Qt::AltModifier;
        record.delta = delta;
        User::AppendInput(std::move(record));
    }
}

void QtWindow::RecordKey(const QKeyEvent& event, Kind kind)
{
    if (kind == Kind::KeyUp && event.isAutoRepeat())
        return;
    InputRecord record{.kind = kind};
    record.window = m_window;
    record.held = HeldKeys(event.modifiers(), QGuiApplication::mouseButtons());
    record.alt = event.modifiers() & Qt::AltModifier;
    record.key = VirtualKey(event);
    record.character = kind == Kind::KeyDown ? TypedCharacter(event) : 0;
    record.repeated = event.isAutoRepeat();
    User::AppendInput(std::move(record));
}

// Dead keys, compose sequences and input methods give characters without a key.
void QtWindow::RecordText(const QString& text)
{
    for (const wchar_t character : text.toStdWString()) {
        InputRecord record{.kind = Kind::Character};
        record.character = character;
        User::AppendInput(std::move(record));
    }
}

void QtWindow::RecordPointer(Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = m_window;
    record.point = ToPoint(QCursor::pos());
    record.held = HeldKeys(QGuiApplication::keyboardModifiers(), QGuiApplication::mouseButtons());
    User::AppendInput(std::move(record));
}

void QtWindow::RecordDrop(QDropEvent& event)
{
    InputRecord record{.kind = Kind::FilesDropped};
    record.window = m_window;
    record.point = ToPoint(mapToGlobal(event.position()));
    record.files = LocalFiles(*event.mimeData());
    event.setDropAction(Qt::CopyAction);
    event.accept();
    User::AppendInput(std::move(record));
}

bool QtWindow::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        RecordMouse(static_cast<QMouseEvent&>(*event), Kind::MouseMove);
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: // the layer counts clicks itself
        RecordMouse(static_cast<QMouseEvent&>(*event), Kind::MousePress);
        return true;
    case QEvent::MouseButtonRelease:
        RecordMouse(static_cast<QMouseEvent&>(*event), Kind::MouseRelease);
        return true;
    case QEvent::Wheel:
        RecordWheel(static_cast<QWheelEvent&>(*event));
        event->accept();
        return true;
    case QEvent::Enter:
        RecordPointer(Kind::MouseMove);
        return true;
    case QEvent::Leave:
        RecordPointer(Kind::MouseLeave);
        return true;
    case QEvent::ShortcutOverride:
        event->accept();
        return true;
    case QEvent::KeyPress:
        RecordKey(static_cast<QKeyEvent&>(*event), Kind::KeyDown);
        event->accept();
        return true;
    case QEvent::KeyRelease:
        RecordKey(static_cast<QKeyEvent&>(*event), Kind::KeyUp);
        event->accept();
        return true;
    case QEvent::InputMethodQuery: {
        auto& query = static_cast<QInputMethodQueryEvent&>(*event);
        if (query.queries() & Qt::ImEnabled)
            query.setValue(Qt::ImEnabled, true);
        event->accept();
        return true;
    }
    case QEvent::InputMethod:
        RecordText(static_cast<QInputMethodEvent&>(*event).commitString());
        event->accept();
        return true;
    case QEvent::WindowActivate:
        Record(Kind::Activated);
        return true;
    case QEvent::WindowDeactivate:
        Record(Kind::Deactivated);
        return true;
    case QEvent::Move:
    case QEvent::Resize:
        Record(Kind::Moved);
        return QWidget::event(event);
    case QEvent::WindowStateChange:
        Record(isMinimized() ? Kind::Minimized : Kind::Restored);
        return QWidget::event(event);
    case QEvent::Close:
        event->ignore(); // the window decides
        Record(Kind::CloseRequested);
        return true;
    case QEvent::DragEnter: // after a no, Qt would not tell how the drag goes on
        event->setAccepted(!LocalFiles(*static_cast<QDragEnterEvent&>(*event).mimeData()).empty());
        return true;
    case QEvent::DragMove: {
        auto& drag = static_cast<QDragMoveEvent&>(*event);
        const bool wanted = !LocalFiles(*drag.mimeData()).empty() &&
                            User::FindDropTarget(m_window, ToPoint(mapToGlobal(drag.position())));
        drag.setDropAction(Qt::CopyAction);
        drag.setAccepted(wanted);
        return true;
    }
    case QEvent::Drop:
        RecordDrop(static_cast<QDropEvent&>(*event));
        return true;
    default:
        return QWidget::event(event);
    }
}
