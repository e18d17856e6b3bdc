// Text that the user composes with an input method, from Qt's events to the text box.

#include "platform/qt/controls/textbreaks.h"
#include "tests/platform/qt/canvas.h"
#include "tests/platform/qt/controlsfixture.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QTextFormat>
#include <QWidget>

namespace {

using QtLayer::TextRange;
using Range = std::pair<DWORD, DWORD>;

class InputMethodTest : public ControlsTest {
protected:
    InputMethodTest() { SetFocus(edit); }

    static QWidget& Screen() { return *QApplication::topLevelWidgets().front(); }

    static void HandleInput()
    {
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
            DispatchMessageW(&message);
    }

    using Attribute = QInputMethodEvent::Attribute;

    static void Send(const std::wstring& finished, const std::wstring& composed, TextRange replaced = {},
                     const QList<Attribute>& attributes = {})
    {
        QInputMethodEvent event(QString::fromStdWString(composed), attributes);
        event.setCommitString(QString::fromStdWString(finished), replaced.start, replaced.Length());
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

TEST_F(InputMethodTest, MayReplaceAndDeleteTheTextAroundTheCaret)
{
    const struct {
        Range selection;
        TextRange replaced;
        const wchar_t* finished;
        const wchar_t* text;
        DWORD caret;
    } cases[] = {
        {{5, 5}, {-2, 0}, L"X", L"abcX", 4},
        {{2, 2}, {-1, 1}, L"", L"ade", 1},
        {{2, 2}, {0, 2}, L"XY", L"abXYe", 4},
        {{2, 4}, {-1, 0}, L"", L"ae", 1}, // counted as if the selection was gone
        {{1, 1}, {-9, 9}, L"\uD55C", L"\uD55C", 1},
    };
    for (const bool composing : {false, true}) {
        for (const auto& [selection, replaced, finished, text, caret] : cases) {
            SetWindowTextW(edit, L"abcde");
            SendMessageW(edit, EM_SETSEL, selection.first, LPARAM(selection.second));
            if (composing)
                Send(L"", L"ww");
            commands.clear();
            Send(finished, L"", replaced);
            EXPECT_EQ(TextOf(edit), text);
            EXPECT_EQ(Selection(edit), (Range{caret, caret})) << text;
        }
    }
    SetWindowTextW(edit, L"a\U0001F600");
    SendMessageW(edit, EM_SETSEL, 2, 2);
    Send(L"", L"", {-2, 0}); // it counts in UTF-16
    EXPECT_EQ(TextOf(edit), L"a");
}

TEST_F(InputMethodTest, IsToldTheTextAroundTheCaret)
{
    const auto surroundings = [] {
        return std::tuple(Ask(Qt::ImSurroundingText).toString().toStdWString(), Ask(Qt::ImCursorPosition).toInt(),
                          Ask(Qt::ImAnchorPosition).toInt());
    };
    SendMessageW(edit, EM_SETSEL, 1, 3);
    EXPECT_EQ(surroundings(), std::tuple(L"abc", 3, 1));
    Send(L"", L"ww");
    EXPECT_EQ(surroundings(), std::tuple(L"a", 1, 1)) << "without what is being composed";

    const HWND lines = Create(L"EDIT", ES_MULTILINE, L"one\r\ntwo");
    SetFocus(lines);
    SendMessageW(lines, EM_SETSEL, 0, 7);
    EXPECT_EQ(surroundings(), std::tuple(L"two", 2, 0)) << "the caret's paragraph";
    SetFocus(Create(L"EDIT", ES_PASSWORD, L"secret"));
    EXPECT_EQ(surroundings(), std::tuple(L"", 0, 0));
}

TEST_F(InputMethodTest, MarksThePartThatIsBeingConvertedAndPlacesTheCaret)
{
    const auto markedPixels = [this] {
        Canvas canvas(200, 30);
        SendMessageW(edit, WM_PRINTCLIENT, reinterpret_cast<WPARAM>(canvas.Context()), PRF_CLIENT);
        int count = 0;
        for (int x = 0; x < 200; ++x)
            count += canvas.Pixel(x, 3) == GetSysColor(COLOR_HIGHLIGHT);
        return count;
    };
    SetWindowTextW(edit, L"");
    QTextCharFormat marked;
    marked.setBackground(Qt::yellow);
    QTextCharFormat plain;
    plain.setFontUnderline(true);
    Send(L"", L"wwww", {}, {Attribute(QInputMethodEvent::TextFormat, 0, 4, plain)});
    const int end = Ask(Qt::ImCursorRectangle).toRect().x();
    EXPECT_EQ(markedPixels(), 0);
    Send(L"", L"wwww", {},
         {Attribute(QInputMethodEvent::TextFormat, 0, 4, plain), Attribute(QInputMethodEvent::TextFormat, 1, 2, marked),
          Attribute(QInputMethodEvent::Cursor, 1, 1)});
    const int caret = Ask(Qt::ImCursorRectangle).toRect().x();
    EXPECT_LT(caret, end);
    EXPECT_GT(markedPixels(), (end - caret) / 2);
    EXPECT_LT(markedPixels(), end - caret);
    Send(L"wwww", L"");
    EXPECT_EQ(markedPixels(), 0);
    EXPECT_EQ(Selection(edit), (Range{4, 4}));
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
