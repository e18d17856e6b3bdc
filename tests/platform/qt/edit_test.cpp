#include "tests/platform/qt/canvas.h"
#include "tests/platform/qt/controlsfixture.h"

#include <set>

namespace {

using EditTest = ControlsTest;

using Codes = std::vector<UINT>;
using Range = std::pair<DWORD, DWORD>;

TEST_F(EditTest, EveryChangeIsReportedOnceWithTheNewText)
{
    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL);
    std::vector<std::wstring> seen;
    command = [&](UINT, HWND control) { seen.push_back(TextOf(control)); };
    Type(edit, L"a\u20AC");
    EXPECT_EQ(commands, (Codes{EN_UPDATE, EN_CHANGE, EN_UPDATE, EN_CHANGE}));
    EXPECT_EQ(seen[0], L"a");
    EXPECT_EQ(seen[3], L"a\u20AC");
    EXPECT_EQ(Selection(edit), (Range{2, 2}));

    commands.clear();
    SetWindowTextW(edit, L"by code");
    EXPECT_EQ(commands, (Codes{EN_UPDATE, EN_CHANGE}));
    EXPECT_FALSE(SendMessageW(edit, EM_CANUNDO, 0, 0)) << "a new text empties the undo";

    commands.clear();
    Type(edit, L"\r\b\x1B"); // keys that came as WM_KEYDOWN before
    EXPECT_EQ(TextOf(edit), L"by code");
    EXPECT_TRUE(commands.empty());
}

// A validating parent restores the old text and selection during the change notification.
TEST_F(EditTest, TheParentMayRejectAChange)
{
    const HWND edit = Create(L"EDIT", 0, L"12");
    SendMessageW(edit, EM_SETSEL, 1, 1);
    bool reverting = false;
    command = [&](UINT code, HWND control) {
        if (code != EN_UPDATE || std::exchange(reverting, true))
            return;
        SetWindowTextW(control, L"12");
        SendMessageW(control, EM_SETSEL, 1, 1);
        reverting = false;
    };
    Type(edit, L"x");
    EXPECT_EQ(TextOf(edit), L"12");
    EXPECT_EQ(Selection(edit), (Range{1, 1}));
}

TEST_F(EditTest, MayBeDestroyedWhileItReportsAChange)
{
    for (const UINT last : {EN_UPDATE, EN_CHANGE}) {
        const HWND edit = Create(L"EDIT", ES_MULTILINE);
        command = [&](UINT code, HWND control) {
            if (code == last)
                DestroyWindow(control);
        };
        Type(edit, L"x");
        EXPECT_FALSE(IsWindow(edit));
    }
}

TEST_F(EditTest, KeysEditAndMove)
{
    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, L"one two");
    Press(edit, VK_END);
    EXPECT_EQ(Selection(edit), (Range{7, 7}));
    Press(edit, VK_BACK);
    Press(edit, VK_HOME);
    Press(edit, VK_DELETE);
    Press(edit, VK_RIGHT);
    EXPECT_EQ(TextOf(edit), L"ne tw");
    EXPECT_EQ(Selection(edit), (Range{1, 1}));
    Press(edit, VK_RETURN);
    EXPECT_EQ(TextOf(edit), L"ne tw") << "one line only";
    EXPECT_TRUE(SendMessageW(edit, EM_UNDO, 0, 0));
    EXPECT_EQ(TextOf(edit), L"one tw");
    EXPECT_TRUE(SendMessageW(edit, EM_REDO, 0, 0));
    EXPECT_EQ(TextOf(edit), L"ne tw");
    SetWindowTextW(edit, L"one tw");

    SendMessageW(edit, EM_SETSEL, 0, -1);
    EXPECT_EQ(Selection(edit), (Range{0, 6}));
    Type(edit, L"!");
    EXPECT_EQ(TextOf(edit), L"!");
}

// Hebrew and Arabic letters run to the left, Latin ones and digits to the right.
TEST_F(EditTest, ArrowKeysMoveTheCaretAsItIsSeen)
{
    const std::pair<const wchar_t*, size_t> textsAndPlaces[] = {
        {L"/home/me", 9},
        {L"\u05D0\u05D1 \u05D2", 5},
        {L"/home/\u05D0\u05D1\u05D2", 10},
        {L"/home/\u05D0\u05D1\u05D2/x", 12},
        {L"\u05D0\u05D1 12 ab \u05D2", 11},
        {L"\u0645\u0646 1", 5},
        {L"\u05D0\u05B0\u05D1\U0001F600", 4}, // a vowel point belongs to its letter
    };
    for (const auto& [text, places] : textsAndPlaces) {
        const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, text);
        std::set<DWORD> visited;
        for (const int key : {VK_LEFT, VK_RIGHT}) {
            visited.clear();
            for (size_t step = 0; step <= places; ++step) {
                const DWORD before = Selection(edit).first;
                visited.insert(before);
                Press(edit, key);
                const int moved = GET_X_LPARAM(SendMessageW(edit, EM_POSFROMCHAR, Selection(edit).first, 0)) -
                                  GET_X_LPARAM(SendMessageW(edit, EM_POSFROMCHAR, before, 0));
                EXPECT_TRUE(key == VK_LEFT ? moved <= 0 : moved >= 0) << testing::PrintToString(text) << before;
            }
        }
        EXPECT_EQ(visited.size(), places) << testing::PrintToString(text);
        DestroyWindow(edit);
    }
}

TEST_F(EditTest, ArrowKeysLeaveTheSelectionAndTheLineAtTheirEdges)
{
    const HWND edit =
        Create(L"EDIT", ES_MULTILINE, L"\u05D0\u05D1 \u05D2\r\nab \u05D0\u05D1\u05D2", {10, 10, 210, 100});
    const struct {
        Range selection;
        int key;
        DWORD caret;
    } steps[] = {
        {{0, 2}, VK_LEFT, 2},    {{0, 2}, VK_RIGHT, 0},    {{4, 4}, VK_LEFT, 6},  {{6, 6}, VK_LEFT, 4},
        {{10, 11}, VK_LEFT, 11}, {{10, 11}, VK_RIGHT, 10}, {{0, 7}, VK_RIGHT, 7},
    };
    for (const auto& [selection, key, caret] : steps) {
        SendMessageW(edit, EM_SETSEL, selection.first, LPARAM(selection.second));
        Press(edit, key);
        EXPECT_EQ(Selection(edit), (Range{caret, caret})) << selection.first << (key == VK_LEFT ? " left" : " right");
    }
}

TEST_F(EditTest, StylesAndLimitDecideWhatMayBeTyped)
{
    const struct {
        DWORD style;
        int limit;
        const wchar_t* expected;
    } cases[]{
        {ES_READONLY, 0, L"a1"},   {ES_NUMBER, 0, L"a123"},     {ES_UPPERCASE, 0, L"A1B2C3"},
        {ES_LOWERCASE, 3, L"a1b"}, {ES_PASSWORD, 0, L"a1B2c3"},
    };
    for (const auto& test : cases) {
        const HWND edit = Create(L"EDIT", test.style, L"a1");
        SendMessageW(edit, EM_LIMITTEXT, WPARAM(test.limit), 0);
        SendMessageW(edit, EM_SETSEL, 5, 5);
        Type(edit, L"B2c3");
        EXPECT_EQ(TextOf(edit), test.expected) << std::hex << test.style;
        DestroyWindow(edit);
    }
    const HWND number = Create(L"EDIT", ES_NUMBER, L"12");
    SendMessageW(number, EM_SETSEL, 0, -1);
    Type(number, L"x");
    EXPECT_EQ(TextOf(number), L"12") << "what is refused does not replace the selection";
}

TEST_F(EditTest, TheClipboardGetsTheSelectionButNoPassword)
{
    const HWND edit = Create(L"EDIT", ES_MULTILINE, L"one\r\ntwo");
    SendMessageW(edit, EM_SETSEL, 2, 6); // "e", line end, "t"
    SendMessageW(edit, WM_CUT, 0, 0);
    EXPECT_EQ(TextOf(edit), L"onwo");
    SendMessageW(edit, WM_PASTE, 0, 0);
    EXPECT_EQ(TextOf(edit), L"one\r\ntwo");

    const HWND line = Create(L"EDIT", 0);
    SendMessageW(line, WM_PASTE, 0, 0);
    EXPECT_EQ(TextOf(line), L"e") << "a single line takes the first line";

    const HWND password = Create(L"EDIT", ES_PASSWORD, L"secret");
    SendMessageW(password, EM_SETSEL, 0, -1);
    SendMessageW(password, WM_COPY, 0, 0);
    SendMessageW(password, WM_CUT, 0, 0);
    EXPECT_EQ(TextOf(password), L"secret");
    SetWindowTextW(line, L"");
    SendMessageW(line, WM_PASTE, 0, 0);
    EXPECT_EQ(TextOf(line), L"e");
}

TEST_F(EditTest, LinesAreCountedAndScrolled)
{
    const HWND edit = Create(L"EDIT", ES_MULTILINE | ES_AUTOHSCROLL, nullptr, {10, 10, 210, 80});
    std::wstring text;
    for (int i = 0; i < 20; ++i)
        text += L"line " + std::to_wstring(i) + (i < 19 ? L"\r\n" : L"");
    SetWindowTextW(edit, text.c_str());
    EXPECT_EQ(TextOf(edit), text);
    EXPECT_EQ(SendMessageW(edit, EM_GETLINECOUNT, 0, 0), 20);
    const LRESULT second = SendMessageW(edit, EM_LINEINDEX, 1, 0);
    EXPECT_EQ(second, 8);
    EXPECT_EQ(SendMessageW(edit, EM_LINELENGTH, WPARAM(second), 0), 6);
    const int lineHeight = GET_Y_LPARAM(SendMessageW(edit, EM_POSFROMCHAR, WPARAM(second), 0)) -
                           GET_Y_LPARAM(SendMessageW(edit, EM_POSFROMCHAR, 0, 0));
    EXPECT_GT(lineHeight, 10);

    commands.clear();
    SendMessageW(edit, EM_LINESCROLL, 0, 5);
    EXPECT_EQ(SendMessageW(edit, EM_GETFIRSTVISIBLELINE, 0, 0), 5);
    EXPECT_EQ(commands, Codes{EN_VSCROLL});
    SendMessageW(edit, EM_LINESCROLL, 0, 0);
    EXPECT_EQ(commands, Codes{EN_VSCROLL}) << "nothing moved, nothing reported";
    SendMessageW(edit, EM_LINESCROLL, 0, 100);
    EXPECT_EQ(SendMessageW(edit, EM_GETFIRSTVISIBLELINE, 0, 0), 20 - 70 / lineHeight);
}

TEST_F(EditTest, EndGoesBehindTheLastCharacterOfAWrappedLine)
{
    const HWND edit = Create(L"EDIT", ES_MULTILINE, std::wstring(100, L'0').c_str(), {10, 10, 110, 200});
    const auto lineStart = [edit](int line) { return DWORD(SendMessageW(edit, EM_LINEINDEX, WPARAM(line), 0)); };
    const int caretsLine = -1;
    Press(edit, VK_END);
    EXPECT_EQ(Selection(edit), Range(lineStart(1), lineStart(1)));
    EXPECT_EQ(lineStart(caretsLine), 0U);
    Press(edit, VK_DOWN);
    EXPECT_EQ(Selection(edit), Range(lineStart(2), lineStart(2)));
    Press(edit, VK_HOME);
    EXPECT_EQ(Selection(edit), Range(lineStart(1), lineStart(1)));
    EXPECT_EQ(lineStart(caretsLine), lineStart(1));
}

TEST_F(EditTest, ASingleLineNeverBreaks)
{
    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, L"1\r\n2");
    const auto lines = [edit] { return SendMessageW(edit, EM_GETLINECOUNT, 0, 0); };
    EXPECT_EQ(lines(), 1);
    EXPECT_EQ(TextOf(edit), L"1\r\n2") << "the program's text is not lost";
    SetWindowTextW(edit, L"3\u20284\u20295\n6");
    EXPECT_EQ(lines(), 1);
    Type(edit, L"7\u2028");
    EXPECT_EQ(lines(), 1);
    EXPECT_EQ(TextOf(edit), L"73\r\n4\r\n5\r\n6");
}

TEST_F(EditTest, AnEmptyLastLineHasAPlace)
{
    const HWND edit = Create(L"EDIT", ES_MULTILINE, L"x\r\n", {10, 10, 210, 80});
    EXPECT_EQ(SendMessageW(edit, EM_GETLINECOUNT, 0, 0), 2);
    EXPECT_GT(GET_Y_LPARAM(SendMessageW(edit, EM_POSFROMCHAR, 3, 0)), 10);
}

RECT Printed(HWND window)
{
    Canvas canvas(220, 40);
    SendMessageW(window, WM_PRINTCLIENT, reinterpret_cast<WPARAM>(canvas.Context()), PRF_CLIENT);
    return canvas.Drawn();
}

RECT Shown(HWND window)
{
    Canvas canvas(200, 30);
    const HDC source = GetDC(window);
    BitBlt(canvas.Context(), 0, 0, 200, 30, source, 0, 0, SRCCOPY);
    ReleaseDC(window, source);
    return canvas.Drawn();
}

// A placeholder covers the text area, inset by 4 pixels. Both texts must be drawn at the same position.
TEST_F(EditTest, TextStandsWhereAPlaceholderWouldStand)
{
    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, L"Hamburg");
    const HWND placeholder =
        CreateWindowExW(0, L"STATIC", L"Hamburg", WS_CHILD, 4, 0, 196, 30, edit, nullptr, nullptr, nullptr);
    RECT expected = Printed(placeholder);
    OffsetRect(&expected, 4, 0);
    EXPECT_EQ(Text(Printed(edit)), Text(expected));

    // Mouse input passes through it.
    EXPECT_EQ(SendMessageW(placeholder, WM_NCHITTEST, 0, 0), HTTRANSPARENT);
}

TEST_F(EditTest, MarginsMoveTheText)
{
    const HWND edit = Create(L"EDIT", ES_AUTOHSCROLL, L"HHH");
    const RECT before = Printed(edit);
    const LRESULT margins = SendMessageW(edit, EM_GETMARGINS, 0, 0);
    SendMessageW(edit, EM_SETMARGINS, EC_USEFONTINFO, MAKELPARAM(LOWORD(uintptr_t(margins)) + 20U, 5));
    EXPECT_EQ(Printed(edit).left, before.left + 20);
    EXPECT_EQ(HIWORD(uintptr_t(SendMessageW(edit, EM_GETMARGINS, 0, 0))), 5);
}

int VisiblePopups()
{
    int count = 0;
    const auto visit = [](HWND window, LPARAM counter) -> BOOL {
        *reinterpret_cast<int*>(counter) += GetWindow(window, GW_OWNER) && IsWindowVisible(window);
        return TRUE;
    };
    EnumThreadWindows(GetWindowThreadProcessId(GetActiveWindow(), nullptr), visit, reinterpret_cast<LPARAM>(&count));
    return count;
}

TEST_F(EditTest, ABalloonOutlivesTheTextThatIsPutBack)
{
    const HWND edit = Create(L"EDIT", 0, L"12x");
    SetFocus(edit);
    const EDITBALLOONTIP tip{sizeof(EDITBALLOONTIP), L"Not valid", L"Enter a value between 1 and 10.", TTI_ERROR};
    EXPECT_TRUE(SendMessageW(edit, EM_SHOWBALLOONTIP, 0, reinterpret_cast<LPARAM>(&tip)));
    EXPECT_EQ(VisiblePopups(), 1);
    SetWindowTextW(edit, L"12");
    SendMessageW(edit, EM_SETSEL, 2, 2);
    EXPECT_EQ(VisiblePopups(), 1);
    Press(edit, VK_LEFT);
    EXPECT_EQ(VisiblePopups(), 0);

    SendMessageW(edit, EM_SHOWBALLOONTIP, 0, reinterpret_cast<LPARAM>(&tip));
    SetFocus(parent);
    EXPECT_EQ(VisiblePopups(), 0);
}

// A superclass may withhold WM_CREATE and other messages from the control.
TEST_F(EditTest, CanBeTheBaseOfAnotherClass)
{
    static WNDPROC base = nullptr;
    WNDCLASSEXW description;
    ASSERT_TRUE(GetClassInfoExW(nullptr, L"EDIT", &description));
    base = description.lpfnWndProc;
    description.lpszClassName = L"EditTestClass";
    description.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_CREATE || message == WM_ENABLE || message == WM_TIMER || message == WM_KILLFOCUS)
            return 0;
        return CallWindowProcW(base, window, message, wParam, lParam);
    };
    RegisterClassExW(&description);
    const HWND edit = Create(L"EditTestClass", 0, L"start");
    EXPECT_EQ(TextOf(edit), L"start");
    SendMessageW(edit, EM_SETSEL, 5, 5);
    Type(edit, L"ed");
    EXPECT_EQ(TextOf(edit), L"started");

    // The caret still disappears when the focus is lost.
    SetWindowTextW(edit, nullptr);
    SetFocus(edit);
    EXPECT_TRUE(RunUntil([&] { return Shown(edit).right > 0; }));
    SetFocus(parent);
    EXPECT_EQ(Printed(edit).right, 0);
    EXPECT_TRUE(RunUntil([&] { return Shown(edit).right == 0; }));
}

} // namespace
