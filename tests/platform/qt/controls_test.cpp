#include "platform/clock.h"
#include "platform/user/input.h"
#include "tests/platform/qt/canvas.h"
#include "tests/platform/qt/controlsfixture.h"

#include <QLocale>

namespace {

class RichEditTest : public ControlsTest {
protected:
    RichEditTest() : edit(Create(L"RICHEDIT50W", ES_MULTILINE | ES_READONLY, nullptr, {10, 10, 210, 60}))
    {
        SendMessageW(edit, EM_SETEVENTMASK, 0, ENM_LINK | ENM_REQUESTRESIZE | ENM_SCROLL);
    }

    void SetText(const char* text)
    {
        const SETTEXTEX options{ST_DEFAULT, CP_UTF8};
        EXPECT_NE(SendMessageW(edit, EM_SETTEXTEX, reinterpret_cast<WPARAM>(&options), reinterpret_cast<LPARAM>(text)),
                  0);
    }

    std::wstring GetText()
    {
        std::wstring text(size_t(SendMessageW(edit, WM_GETTEXTLENGTH, 0, 0)) + 1, L'\0');
        const GETTEXTEX options{DWORD(text.size() * sizeof(wchar_t)), GT_NOHIDDENTEXT, CP_UTF16};
        text.resize(size_t(SendMessageW(edit, EM_GETTEXTEX, reinterpret_cast<WPARAM>(&options),
                                        reinterpret_cast<LPARAM>(text.data()))));
        return text;
    }

    HWND edit;
};

TEST_F(RichEditTest, ReadsPlainAndRichText)
{
    const struct {
        const char* text;
        const wchar_t* expected;
    } cases[]{
        {"plain\r\n{text} \xE2\x82\xAC", L"plain\r{text} \u20AC"},
        {"{\\rtf1 one\\par two\\par}", L"one\rtwo"},
        {"{\\rtf1\\ansi{\\fonttbl{\\f0 Segoe UI;}}{\\colortbl;\\red255\\green0\\blue0;}{\\*\\generator x;}"
         "\\f0\\fs24\\cf1\\b bold\\b0  \\{x\\}\\tab\\'80\\u8364?\\'2d\r\n!}",
         L"bold {x}\t\u20AC\u20AC-!"},
        {"{\\rtf1 a\\par\\par b}", L"a\r\rb"},
        {"{\\urtf1 \xC3\xA4{\\i b{\\unknown12 c}}}}} \\", L"\u00E4bc "},
        {"{\\rtf1 ", L""},
        // Other programs write bytes of the document's or the font's code page, and text outside the page's body.
        {R"({\rtf1\ansi\ansicpg1251 \'cf\'f0\u1080\'e8})", L"\u041F\u0440\u0438"},
        {R"({\rtf1\ansicpg1252\deff1{\fonttbl{\f0\fcharset0 A;}{\f1\fcharset204 B;}}\'cf{\f0\'cf}\f0\'cf\plain\'cf})",
         L"\u041F\u00CF\u00CF\u041F"},
        {R"({\rtf1{\fonttbl{\f0\fcharset128 \'82\'6c;}}\f0\'83e\'83\'58\uc2\u12488\'83\'67!\'b1})",
         L"\u30C6\u30B9\u30C8!\uFF71"},
        {R"({\rtf1\mac \'8a})", L"\u00E4"},
        {R"({\rtf1{\header one\par}{\footerf {\b two}}a{\super 1{\footnote\pard three\par}}b{\*\unknown four}})",
         L"a1b"},
        {"{\\rtf1 a\\\nb\\\r\nc\\trowd\\cellx9 d\\cell e\\cell\\row f}", L"a\rb\rcd\te\t\rf"},
    };
    for (const auto& test : cases) {
        SetText(test.text);
        EXPECT_EQ(GetText(), test.expected) << test.text;
        EXPECT_EQ(TextOf(edit), test.expected);
    }
}

TEST_F(RichEditTest, FormatsShow)
{
    const auto printed = [this](const char* text) {
        SetText(text);
        Canvas canvas(200, 50);
        SendMessageW(edit, WM_PRINTCLIENT, reinterpret_cast<WPARAM>(canvas.Context()), 0);
        return canvas.Drawn();
    };
    const auto height = [](const RECT& drawn) { return drawn.bottom - drawn.top; };
    EXPECT_NEAR(height(printed("{\\rtf1\\fs24 H}")), 12, 1);
    EXPECT_NEAR(height(printed("{\\rtf1\\fs48 H}")), 24, 2);
    EXPECT_NEAR(printed("{\\rtf1\\li720 H}").left, 48, 3) << "the last paragraph too";
    EXPECT_NEAR(printed("{\\rtf1\\qr H}").right, 200, 4);
    const RECT centred = printed("{\\rtf1\\qc H}");
    EXPECT_NEAR(centred.left + centred.right, 200, 4);
    EXPECT_LT(printed("{\\rtf1\\qr\\pard H}").right, 20);
}

// The parent resizes the control to the requested height. This must converge for any margins.
TEST_F(RichEditTest, SizeRequestsComeToRest)
{
    std::vector<LONG> requested;
    notification = [&](const NMHDR& header) -> LRESULT {
        if (header.code == EN_REQUESTRESIZE) {
            requested.push_back(reinterpret_cast<const REQRESIZE&>(header).rc.bottom);
            EXPECT_LT(requested.size(), 20U);
            MoveWindow(header.hwndFrom, 10, 10, 200, requested.back(), TRUE);
            const RECT room{4, 2, 196, requested.back() - 2};
            SendMessageW(header.hwndFrom, EM_SETRECT, 0, reinterpret_cast<LPARAM>(&room));
        }
        return 0;
    };
    SetText("A message that is long enough to need several lines in a control of this width, and then some.");
    ASSERT_FALSE(requested.empty());
    EXPECT_GT(requested.back(), 50);
    RECT client;
    GetClientRect(edit, &client);
    EXPECT_EQ(client.bottom, requested.back());
    requested.clear();
    SetText("A message that is long enough to need several lines in a control of this width, and then more.");
    EXPECT_TRUE(requested.empty()) << "the same height is not asked for again";
    SetText("short");
    EXPECT_EQ(requested.size(), 1U);
}

TEST_F(RichEditTest, AClickOnALinkIsReported)
{
    std::vector<std::wstring> clicked;
    notification = [&](const NMHDR& header) -> LRESULT {
        if (header.code == EN_LINK)
            clicked.push_back(reinterpret_cast<const ENLINK&>(header).address);
        return 0;
    };
    SendMessageW(edit, EM_AUTOURLDETECT, AURL_ENABLEURL | AURL_ENABLEEMAILADDR, 0);
    SetText("See http://example.org/a?b=1, or not.\nme@example.org");
    Click(edit, 60, 8);
    Click(edit, 5, 8); // beside it
    Click(edit, 30, 25);
    EXPECT_EQ(clicked, (std::vector<std::wstring>{L"http://example.org/a?b=1", L"me@example.org"}));

    clicked.clear();
    SetText(R"({\rtf1 {\field{\*\fldinst{HYPERLINK "https://a.example/\\b" }}{\fldrslt{Manual}}})"
            R"({\field{\*\fldinst{PAGE}}}{\field{\*\fldinst{\b HYPERLINK "https://c.example"}}{\fldrslt{Support}}}})");
    Click(edit, 10, 8);
    Click(edit, 70, 8);
    EXPECT_EQ(clicked, (std::vector<std::wstring>{LR"(https://a.example/\b)", L"https://c.example"}));
}

TEST_F(RichEditTest, ScrollsInPixelsAndReportsOnlyMoves)
{
    SetText("1\n2\n3\n4\n5\n6\n7\n8\n9");
    commands.clear();
    POINT position{0, 30};
    SendMessageW(edit, EM_SETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&position));
    SendMessageW(edit, EM_SETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&position));
    EXPECT_EQ(commands, std::vector<UINT>{EN_VSCROLL});
    EXPECT_EQ(GetScrollPos(edit, SB_VERT), 30);
    position.y = 10000;
    SendMessageW(edit, EM_SETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&position));
    SendMessageW(edit, EM_GETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&position));
    EXPECT_LT(position.y, 200);
}

TEST_F(RichEditTest, SelectsAndCopiesWhileReadOnly)
{
    SetText("one\ntwo");
    CHARRANGE range{2, 5};
    SendMessageW(edit, EM_EXSETSEL, 0, reinterpret_cast<LPARAM>(&range));
    EXPECT_EQ(SendMessageW(edit, EM_SELECTIONTYPE, 0, 0), SEL_TEXT);
    SendMessageW(edit, WM_COPY, 0, 0);
    Type(edit, L"x");
    EXPECT_EQ(GetText(), L"one\rtwo");
    const HWND box = Create(L"EDIT", ES_MULTILINE);
    SendMessageW(box, WM_PASTE, 0, 0);
    EXPECT_EQ(TextOf(box), L"e\r\nt");
    range = {0, -1};
    SendMessageW(edit, EM_EXSETSEL, 0, reinterpret_cast<LPARAM>(&range));
    SendMessageW(edit, EM_EXGETSEL, 0, reinterpret_cast<LPARAM>(&range));
    EXPECT_EQ(range.cpMax, 7);
}

class DateTimeTest : public ControlsTest {
protected:
    HWND CreatePicker(DWORD style, const wchar_t* picture)
    {
        const HWND picker = Create(L"SysDateTimePick32", style);
        SendMessageW(picker, DTM_SETFORMATW, 0, reinterpret_cast<LPARAM>(picture));
        SYSTEMTIME time{2024, 1, 0, 31, 13, 5, 9, 0};
        EXPECT_TRUE(SendMessageW(picker, DTM_SETSYSTEMTIME, GDT_VALID, reinterpret_cast<LPARAM>(&time)));
        notification = [this](const NMHDR& header) -> LRESULT {
            changes += header.code == DTN_DATETIMECHANGE;
            return 0;
        };
        return picker;
    }

    int changes = 0;
};

TEST_F(DateTimeTest, ShowsThePicture)
{
    EXPECT_EQ(TextOf(CreatePicker(0, L"yyyy-MM-dd HH:mm:ss")), L"2024-01-31 13:05:09");
    EXPECT_EQ(TextOf(CreatePicker(0, L"d.M.yy 'at' h:mm")), L"31.1.24 at 1:05");
    EXPECT_EQ(changes, 0) << "only changes by the user are reported";
}

TEST_F(DateTimeTest, FieldsChangeOneByOne)
{
    const HWND picker = CreatePicker(0, L"yyyy-MM-dd");
    SetFocus(picker);
    Press(picker, VK_RIGHT);
    Press(picker, VK_UP);
    EXPECT_EQ(TextOf(picker), L"2024-02-29") << "the day is held within the month";
    Press(picker, VK_RIGHT);
    Press(picker, VK_UP);
    EXPECT_EQ(TextOf(picker), L"2024-02-01") << "a field starts again at its end";
    EXPECT_EQ(changes, 2);
    Press(picker, VK_RIGHT); // the year again
    Type(picker, L"2023");
    Type(picker, L"12"); // and on to the month
    EXPECT_EQ(TextOf(picker), L"2023-12-01");
    SYSTEMTIME time{};
    EXPECT_EQ(SendMessageW(picker, DTM_GETSYSTEMTIME, 0, reinterpret_cast<LPARAM>(&time)), LRESULT(GDT_VALID));
    EXPECT_EQ(time.wMonth, 12);
    EXPECT_EQ(time.wDayOfWeek, 5);
}

TEST_F(DateTimeTest, ASeparatorEndsAFieldThatIsNotFull)
{
    const HWND picker = CreatePicker(0, L"M/d/yyyy");
    SetFocus(picker);
    Type(picker, L"3/15/2025");
    EXPECT_EQ(TextOf(picker), L"3/15/2025");
    Type(picker, L"//04/5");
    EXPECT_EQ(TextOf(picker), L"4/5/2025");

    const HWND withBlanks = CreatePicker(0, L"d M yyyy");
    SetFocus(withBlanks);
    Type(withBlanks, L"1 2 2025");
    EXPECT_EQ(TextOf(withBlanks), L"1 2 2025");
}

TEST_F(DateTimeTest, ShowsAndTakesTheDigitsOfTheUsersLanguage)
{
    const QLocale before;
    QLocale::setDefault(QLocale::Persian);
    const HWND picker = CreatePicker(0, L"d.M.yyyy h:mm");
    EXPECT_EQ(TextOf(picker), L"\u06F3\u06F1.\u06F1.\u06F2\u06F0\u06F2\u06F4 \u06F1:\u06F0\u06F5");
    SetFocus(picker);
    Type(picker, L"\u06F1\u06F2");
    EXPECT_EQ(TextOf(picker), L"\u06F1\u06F2.\u06F1.\u06F2\u06F0\u06F2\u06F4 \u06F1:\u06F0\u06F5");
    QLocale::setDefault(before);
}

TEST_F(DateTimeTest, KeepsItsRangeAndMayHaveNoDate)
{
    const HWND picker = CreatePicker(DTS_SHOWNONE, L"yyyy-MM-dd");
    SYSTEMTIME limits[2]{{2024, 1, 0, 30, 0, 0, 0, 0}, {}};
    EXPECT_TRUE(SendMessageW(picker, DTM_SETRANGE, GDTR_MIN, reinterpret_cast<LPARAM>(limits)));
    SYSTEMTIME early{2023, 1, 0, 1, 0, 0, 0, 0};
    EXPECT_FALSE(SendMessageW(picker, DTM_SETSYSTEMTIME, GDT_VALID, reinterpret_cast<LPARAM>(&early)));
    SetFocus(picker);
    Press(picker, VK_DOWN); // 2023 is out of range
    EXPECT_EQ(TextOf(picker), L"2024-01-31");
    EXPECT_EQ(changes, 0);
    EXPECT_TRUE(SendMessageW(picker, DTM_SETSYSTEMTIME, GDT_NONE, 0));
    EXPECT_EQ(SendMessageW(picker, DTM_GETSYSTEMTIME, 0, reinterpret_cast<LPARAM>(&early)), LRESULT(GDT_NONE));
    Press(picker, VK_SPACE);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(SendMessageW(picker, DTM_GETSYSTEMTIME, 0, reinterpret_cast<LPARAM>(&early)), LRESULT(GDT_VALID));
}

class TooltipTest : public ControlsTest {
protected:
    HWND CreateTip(HWND tool, const wchar_t* text)
    {
        const HWND tip = CreateWindowExW(0, L"tooltips_class32", nullptr, 0, CW_USEDEFAULT, CW_USEDEFAULT, 0, 0, parent,
                                         nullptr, nullptr, nullptr);
        const TOOLINFOW info{
            sizeof(TOOLINFOW), TTF_SUBCLASS | TTF_IDISHWND, parent, reinterpret_cast<UINT_PTR>(tool), {}, text};
        SendMessageW(tip, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&info));
        SendMessageW(tip, TTM_SETMAXTIPWIDTH, 0, 100);
        SendMessageW(tip, TTM_ACTIVATE, TRUE, 0);
        return tip;
    }

    void MovePointerOver(HWND tool)
    {
        User::InputRecord move{.kind = User::InputRecord::Kind::MouseMove};
        move.window = parent;
        ClientToScreen(tool, &move.point);
        User::AppendInput(move);
    }
};

TEST_F(TooltipTest, ShowsWhenThePointerRestsAndGoesWithAClick)
{
    const HWND tool = Create(L"EDIT", 0, L"tool");
    const HWND tip = CreateTip(tool, L"A text that is wider than a hundred pixels");
    const uint64_t start = GetTickCount64();
    MovePointerOver(tool);
    EXPECT_TRUE(RunUntil([&] { return IsWindowVisible(tip) != 0; }));
    EXPECT_GT(GetTickCount64() - start, 100u);
    RECT place;
    GetWindowRect(tip, &place);
    EXPECT_LE(place.right - place.left, 120);
    EXPECT_GT(place.bottom - place.top, 40);
    EXPECT_EQ(GetActiveWindow(), parent);
    SendMessageW(tool, WM_LBUTTONDOWN, 0, 0);
    EXPECT_FALSE(IsWindowVisible(tip));
}

TEST_F(TooltipTest, ToolsAndTipsMayDieInAnyOrder)
{
    const HWND tool = Create(L"STATIC", 0, L"tool");
    const LONG_PTR procedure = GetWindowLongPtrW(tool, GWLP_WNDPROC);
    DestroyWindow(CreateTip(tool, L"first"));
    EXPECT_EQ(GetWindowLongPtrW(tool, GWLP_WNDPROC), procedure);
    const HWND tip = CreateTip(tool, L"second");
    DestroyWindow(tool);
    EXPECT_TRUE(DestroyWindow(tip));
}

} // namespace
