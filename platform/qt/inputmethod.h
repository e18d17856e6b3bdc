#pragma once
// The desktop's input method, which composes characters that no key types. It works for the text box that has the
// focus.
//
// What it composes, converts or deletes arrives there as WM_IME_COMPOSITION, and finished characters as WM_CHAR.

#include "platform/controls.h"

#include <QRect>
#include <QString>

class QInputMethodEvent;
class QInputMethodQueryEvent;
class QWidget;

namespace QtLayer::InputMethod {

struct TextBox {
    HWND window = nullptr;
    QRect caret;           // client coordinates; the input method shows its list of choices beside it
    bool isSecret = false; // a password, which no input method may see
    QString text = {};     // around the caret, without what is being composed
    int position = 0;      // of the caret in `text`
    int anchor = 0;        // the other end of the selection
};

// A text box calls this when it gets the focus, and whenever its caret moves while it has the focus.
void Follow(const TextBox& box);

void FocusMoved();
// The text box has taken over the unfinished text, and the input method must drop it.
void TakeOver(const QString& text);

// These serve the events of a native window. They call no window procedure.
void Answer(QInputMethodQueryEvent& query, const QWidget& widget);
QString FinishedText(const QInputMethodEvent& event);
ComposedText UnfinishedText(const QInputMethodEvent& event);

} // namespace QtLayer::InputMethod
