#include "platform/qt/windowinput.h"

#include "platform/qt/inputmethod.h"
#include "platform/qt/keys.h"
#include "platform/user/droppedfiles.h"
#include "platform/user/input.h"

#include <QCursor>
#include <QDropEvent>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QUrl>
#include <QWheelEvent>
#include <QWidget>

namespace QtLayer {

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

void Record(HWND window, Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = window;
    User::AppendInput(std::move(record));
}

void RecordMouse(HWND window, const QMouseEvent& event, Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = window;
    record.point = ToPoint(event.globalPosition());
    record.held = HeldKeys(event.modifiers(), event.buttons());
    record.alt = event.modifiers() & Qt::AltModifier;
    record.button = ToButton(event.button());
    User::AppendInput(std::move(record));
}

void RecordWheel(HWND window, const QWheelEvent& event)
{
    // With Alt, Qt swaps the axes. A notch is 120 both in Qt and in messages.
    const QPoint turn = event.modifiers() & Qt::AltModifier ? event.angleDelta().transposed() : event.angleDelta();
    for (const bool sideways : {false, true}) {
        const int delta = sideways ? -turn.x() : turn.y();
        if (!delta)
            continue;
        InputRecord record{.kind = sideways ? Kind::MouseWheelSideways : Kind::MouseWheel};
        record.window = window;
        record.point = ToPoint(event.globalPosition());
        record.held = HeldKeys(event.modifiers(), event.buttons());
        record.alt = event.modifiers() & Qt::AltModifier;
        record.delta = delta;
        User::AppendInput(std::move(record));
    }
}

// X11 sends a repeat as a release and a press with one time. Qt marks the pair only when both are in its queue at once.
bool IsRepeat(const QKeyEvent& event)
{
    static std::pair<quint64, quint32> lastRelease;
    const std::pair timeAndKey{event.timestamp(), event.nativeScanCode()};
    if (event.type() == QEvent::KeyRelease)
        lastRelease = timeAndKey;
    else if (event.timestamp() != 0 && timeAndKey == lastRelease)
        return true;
    return event.isAutoRepeat();
}

void RecordKey(HWND window, const QKeyEvent& event, Kind kind)
{
    const bool repeated = IsRepeat(event);
    if (kind == Kind::KeyUp && repeated)
        return;
    InputRecord record{.kind = kind};
    record.window = window;
    record.held = HeldKeys(event.modifiers(), QGuiApplication::mouseButtons());
    record.alt = event.modifiers() & Qt::AltModifier;
    record.key = VirtualKey(event);
    record.character = kind == Kind::KeyDown ? TypedCharacter(event) : 0;
    record.repeated = repeated;
    User::AppendInput(std::move(record));
}

void RecordComposed(HWND window, ComposedText composed)
{
    InputRecord record{.kind = Kind::Composed};
    record.window = window;
    record.composed = std::move(composed);
    User::AppendInput(std::move(record));
}

// Dead keys, compose sequences and input methods give characters without a key.
void RecordText(HWND window, const QInputMethodEvent& event)
{
    if (event.replacementLength() > 0) {
        const int start = event.replacementStart();
        RecordComposed(window, {.deleted = {start, start + event.replacementLength()}});
    }
    for (const wchar_t character : InputMethod::FinishedText(event).toStdWString()) {
        InputRecord record{.kind = Kind::Character};
        record.character = character;
        User::AppendInput(std::move(record));
    }
    RecordComposed(window, InputMethod::UnfinishedText(event));
}

void RecordPointer(HWND window, Kind kind)
{
    InputRecord record{.kind = kind};
    record.window = window;
    record.point = ToPoint(QCursor::pos());
    record.held = HeldKeys(QGuiApplication::keyboardModifiers(), QGuiApplication::mouseButtons());
    User::AppendInput(std::move(record));
}

void RecordDrop(HWND window, const QWidget& widget, QDropEvent& event)
{
    InputRecord record{.kind = Kind::FilesDropped};
    record.window = window;
    record.point = ToPoint(widget.mapToGlobal(event.position()));
    record.files = LocalFiles(*event.mimeData());
    event.setDropAction(Qt::CopyAction);
    event.accept();
    User::AppendInput(std::move(record));
}

} // namespace

bool RecordInput(HWND window, const QWidget& widget, QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseMove:
        RecordMouse(window, static_cast<QMouseEvent&>(event), Kind::MouseMove);
        return true;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: // the layer detects double clicks itself
        RecordMouse(window, static_cast<QMouseEvent&>(event), Kind::MousePress);
        return true;
    case QEvent::MouseButtonRelease:
        RecordMouse(window, static_cast<QMouseEvent&>(event), Kind::MouseRelease);
        return true;
    case QEvent::Wheel:
        RecordWheel(window, static_cast<QWheelEvent&>(event));
        event.accept();
        return true;
    case QEvent::Enter:
        RecordPointer(window, Kind::MouseMove);
        return true;
    case QEvent::Leave:
        RecordPointer(window, Kind::MouseLeave);
        return true;
    case QEvent::ShortcutOverride:
        event.accept();
        return true;
    case QEvent::KeyPress:
        RecordKey(window, static_cast<QKeyEvent&>(event), Kind::KeyDown);
        event.accept();
        return true;
    case QEvent::KeyRelease:
        RecordKey(window, static_cast<QKeyEvent&>(event), Kind::KeyUp);
        event.accept();
        return true;
    case QEvent::InputMethodQuery:
        InputMethod::Answer(static_cast<QInputMethodQueryEvent&>(event), widget);
        event.accept();
        return true;
    case QEvent::InputMethod:
        RecordText(window, static_cast<QInputMethodEvent&>(event));
        event.accept();
        return true;
    case QEvent::WindowActivate:
        Record(window, Kind::Activated);
        return true;
    case QEvent::WindowDeactivate:
        Record(window, Kind::Deactivated);
        return true;
    case QEvent::Move:
    case QEvent::Resize:
        Record(window, Kind::Moved);
        return false;
    case QEvent::WindowStateChange:
        Record(window, widget.isMinimized() ? Kind::Minimized : Kind::Restored);
        return false;
    case QEvent::Close:
        event.ignore(); // the window procedure decides
        Record(window, Kind::CloseRequested);
        return true;
    case QEvent::DragEnter: // if rejected here, Qt sends no further events for this drag
        event.setAccepted(!LocalFiles(*static_cast<QDragEnterEvent&>(event).mimeData()).empty());
        return true;
    case QEvent::DragMove: {
        auto& drag = static_cast<QDragMoveEvent&>(event);
        const bool wanted = !LocalFiles(*drag.mimeData()).empty() &&
                            User::FindDropTarget(window, ToPoint(widget.mapToGlobal(drag.position())));
        drag.setDropAction(Qt::CopyAction);
        drag.setAccepted(wanted);
        return true;
    }
    case QEvent::Drop:
        RecordDrop(window, widget, static_cast<QDropEvent&>(event));
        return true;
    default:
        return false;
    }
}

} // namespace QtLayer
