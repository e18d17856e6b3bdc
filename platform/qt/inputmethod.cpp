#include "platform/qt/inputmethod.h"

#include "platform/window.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QTextFormat>
#include <QWidget>

#include <algorithm>
#include <utility>

namespace QtLayer::InputMethod {

namespace {

constexpr Qt::InputMethodQueries TextQueries = Qt::ImSurroundingText | Qt::ImCursorPosition | Qt::ImAnchorPosition;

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
    QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle | TextQueries);
}

void FocusMoved()
{
    QGuiApplication::inputMethod()->update(Qt::ImEnabled | Qt::ImHints | Qt::ImCursorRectangle | TextQueries);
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

ComposedText UnfinishedText(const QInputMethodEvent& event)
{
    ComposedText composed{.text = event.preeditString().toStdU16String()};
    const auto length = int(composed.text.size());
    composed.caret = length;
    for (const QInputMethodEvent::Attribute& attribute : event.attributes()) {
        const int start = std::clamp(attribute.start, 0, length);
        if (attribute.type == QInputMethodEvent::Cursor)
            composed.caret = start;
        // All that is composed is underlined. Only the part that is being converted has a background of its own.
        else if (attribute.type == QInputMethodEvent::TextFormat &&
                 attribute.value.value<QTextFormat>().hasProperty(QTextFormat::BackgroundBrush))
            composed.converted = {start, std::clamp(attribute.start + attribute.length, start, length)};
    }
    return composed;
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
    query.setValue(Qt::ImSurroundingText, lastBox.text);
    query.setValue(Qt::ImCursorPosition, lastBox.position);
    query.setValue(Qt::ImAnchorPosition, lastBox.anchor);
}

} // namespace QtLayer::InputMethod
