// Text that the user composes with an input method, from Qt's events to the text box.

#include "tests/platform/qt/controlsfixture.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QWidget>

namespace {

class InputMethodTest : public ControlsTest {
protected:
    InputMethodTest() { SetFocus(edit); }

    static QWidget& Screen() { return *QApplication::topLevelWidgets().front(); }

    static void HandleInput()
    {
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
            DispatchMessageW(&message);
    }

    static void Send(const std::wstring& finished, const std::wstring& composed)
    {
        QInputMethodEvent event(QString::fromStdWString(composed), {});
        event.setCommitString(QString::fromStdWString(finished));
        QCoreApplication::sendEvent(&Screen(), &event);
        HandleInput();
    }

    static QVariant Ask(Qt::InputMethodQuery question)
    {
        QInputMethodQueryEvent query(question);
        QCoreApplication::sendEvent(&Screen(), &query);
        return query.value(question);
    }

    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, L"abc");
};

TEST_F(InputMethodTest, ComposedTextIsShownButReportedWhenItIsFinished)
{
    SendMessageW(edit, EM_SETSEL, 1, 2);
    commands.clear();
    const int start = Ask(Qt::ImCursorRectangle).toRect().x();
    Send(L"", L"www"); // in every font; not every machine has one for Korean
    EXPECT_GT(Ask(Qt::ImCursorRectangle).toRect().x(), start) << "the caret stands behind it";
    Send(L"", L"\uD55C");
    EXPECT_EQ(TextOf(edit), L"ac");
    EXPECT_TRUE(commands.empty());
    Send(L"\uD55C", L"\uADF8");
    EXPECT_EQ(TextOf(edit), L"a\uD55Cc");
    EXPECT_EQ(commands, (std::vector<UINT>{EN_UPDATE, EN_CHANGE}));
    Send(L"", L"");
    EXPECT_EQ(TextOf(edit), L"a\uD55Cc");
    SendMessageW(edit, EM_UNDO, 0, 0);
    EXPECT_EQ(TextOf(edit), L"abc");
}

TEST_F(InputMethodTest, ACancelledCompositionBringsTheSelectionBack)
{
    SendMessageW(edit, EM_SETSEL, 0, 2);
    Send(L"", L"\uD55C");
    Send(L"", L"");
    EXPECT_EQ(TextOf(edit), L"abc");
    EXPECT_EQ(Selection(edit), (std::pair<DWORD, DWORD>{0, 2}));
}

TEST_F(InputMethodTest, AClickOrAChangeOfFocusFinishesIt)
{
    SendMessageW(edit, EM_SETSEL, 3, 3);
    Send(L"", L"\uD55C");
    std::wstring seen;
    command = [&](UINT code, HWND control) {
        if (code == EN_KILLFOCUS)
            seen = TextOf(control);
    };
    const HWND next = Create(L"EDIT", 0, nullptr, {10, 50, 210, 80});
    SetFocus(next);
    EXPECT_EQ(seen, L"abc\uD55C");
    command = nullptr;    // it must not outlive `seen`
    Send(L"\uD55C", L""); // the input method's answer
    EXPECT_EQ(TextOf(next), L"");

    Send(L"", L"\uAE00");
    const QPoint place(300, 200); // no text box
    QMouseEvent press(QEvent::MouseButtonPress, place, Screen().mapToGlobal(place), Qt::LeftButton, Qt::LeftButton,
                      Qt::NoModifier);
    QCoreApplication::sendEvent(&Screen(), &press);
    HandleInput();
    EXPECT_EQ(GetFocus(), next);
    EXPECT_EQ(TextOf(next), L"\uAE00");
}

TEST_F(InputMethodTest, WorksOnlyInATextBoxThatIsNoPassword)
{
    qputenv("QT_IM_MODULE", "ibus");
    EXPECT_TRUE(Ask(Qt::ImEnabled).toBool());
    for (const DWORD style : {ES_PASSWORD, ES_READONLY}) {
        SetFocus(Create(L"EDIT", style));
        EXPECT_FALSE(Ask(Qt::ImEnabled).toBool()) << style;
    }
    SetFocus(parent);
    EXPECT_FALSE(Ask(Qt::ImEnabled).toBool());
    qunsetenv("QT_IM_MODULE");
    SetFocus(Create(L"EDIT", ES_PASSWORD));
    EXPECT_TRUE(Ask(Qt::ImEnabled).toBool()) << "for dead keys";
}

} // namespace
