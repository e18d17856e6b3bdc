#include "platform/qt/inputmethod.h"

#include "platform/window.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QWidget>

#include <utility>

namespace QtLayer::InputMethod {

namespace {

TextBox lastBox;   // the last one that had the focus
QString takenOver; // the last text that was, until the input method sends something else

// Without a service, Qt itself composes accented letters from dead keys. A password may need those.
bool HasService()
{
    if (QGuiApplication::platformName().startsWith("wayland")) // the desktop chooses, and does not tell
        return true;
    const QByteArray service = qgetenv("QT_IM_MODULE");
    return !service.isEmpty() && service != "compose";
}

} // namespace

void Follow(const TextBox& box)
{
    lastBox = box;
    QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

void FocusMoved()
{
    QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImHints | Qt::ImCursorRectangle);
}

void TakeOver(const QString& text)
{
    takenOver = text;
    QGuiApplication::inputMethod()->reset();
}

// Some input methods finish their text when they are told to drop it. It must not arrive a second time.
QString FinishedText(const QInputMethodEvent& event)
{
    const QString& text = event.commitString();
    if (text.isEmpty() && event.preeditString().isEmpty())
        return {};
    return std::exchange(takenOver, {}) == text ? QString() : text;
}

void Answer(QInputMethodQueryEvent& query, const QWidget& widget)
{
    const bool focused = lastBox.window && GetFocus() == lastBox.window;
    query.setValue(Qt::ImEnabled, focused && !(lastBox.isSecret && HasService()));
    if (!focused)
        return;
    POINT corner{};
    ClientToScreen(lastBox.window, &corner);
    query.setValue(Qt::ImCursorRectangle, lastBox.caret.translated(widget.mapFromGlobal(QPoint(corner.x, corner.y))));
    if (lastBox.isSecret)
        query.setValue(Qt::ImHints, int(Qt::ImhHiddenText | Qt::ImhSensitiveData | Qt::ImhNoPredictiveText));
}

} // namespace QtLayer::InputMethod
