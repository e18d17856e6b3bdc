#include "common/zri/controls/common/ui_utils.h"
#include "common/zri/controls/richedit/richeditctrl.h"
#include "common/zri/controls/richedit/rtf_text.h"
#include "common/zri/controls/richedit/word_break.h"
#include "platform/editwindow.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;

TEST(RtfText, PutsPlainTextIntoATemplate)
{
    const std::pair<const wchar_t*, const wchar_t*> texts[] = {
        {L"a-b", L"a\\'2db"},   {L"\\{}", L"\\\\\\{\\}"},   {L"x\r\ny", L"x\\par y"}, {L"x\ny", L"x\\par y"},
        {L"x\ry", L"x\\par y"}, {L"x\ry\nz", L"x\\par yz"}, {L"%s %n", L"%s %n"},
    };
    for (const auto& [text, rtf] : texts)
        EXPECT_EQ(fill_rtf_template(L"%s", text), rtf);
    EXPECT_EQ(fill_rtf_template(L"%%s%s%%", L"a"), L"%sa%");
    for (const wchar_t* const broken : {L"none", L"%s%s", L"%n%s", L"%s%", L"%9999s"})
        EXPECT_FALSE(fill_rtf_template(broken, L"a")) << broken;
}

TEST(RtfText, ScalesSizesAndNothingElse)
{
    EXPECT_EQ(scale_rtf_sizes(150, L"\\fi-360\\li100 \\sl240\\slmult1\\sa0\\fs36"),
              L"\\fi-240\\li66 \\sl160\\slmult1\\sa0\\fs24");
    EXPECT_EQ(scale_rtf_sizes(150, L"{\\fs36text}"), L"{\\fs24text}");
    EXPECT_EQ(scale_rtf_sizes(50, L"\\fs99999999999999999999"), L"\\fs4294967294");
    EXPECT_EQ(scale_rtf_sizes(0, L"\\fs36"), L"\\fs36");
    for (const wchar_t* const kept : {L"\\fs \\f2\\cf1 fs36", L"{\\b0text}", L"C:\\\\li100", L"\\'2d36\\"})
        EXPECT_EQ(scale_rtf_sizes(150, kept), kept);
}

TEST(WordBreak, FindsBoundariesAndClasses)
{
    const struct {
        std::wstring_view text;
        int index;
        int action;
        int expected;
    } cases[] = {
        {L"abc def", 0, WB_RIGHT, 4},  {L"abc def", 4, WB_RIGHTBREAK, 7}, {L"ab, cd", 0, WB_MOVEWORDRIGHT, 2},
        {L"abc def", 7, WB_LEFT, 3},   {L"abc def", 3, WB_LEFTBREAK, 0},  {L"Name:\tValue", 11, WB_LEFT, 0},
        {L":\tabc", 5, WB_LEFT, 0},    {L"a Name:\tb", 9, WB_LEFT, 1},    {L"-", 0, WB_ISDELIMITER, 1},
        {L"\t", 0, WB_ISDELIMITER, 0}, {L"_", 0, WB_ISDELIMITER, 0},      {L" ", 0, WB_CLASSIFY, 0x32},
        {L"\xBF", 0, WB_CLASSIFY, 1},  {L"\x2014", 0, WB_CLASSIFY, 0},    {L",", 1, WB_CLASSIFY, 0},
    };
    for (const auto& [text, index, action, expected] : cases)
        EXPECT_EQ(word_break_proc(text.data(), index, int(text.size()), action), expected) << std::wstring(text);
}

class RichEdit : public LayoutFixture {
protected:
    static constexpr RECT Area{20, 20, 220, 100};
    static constexpr POINT FirstWord{34, 28};

    void LoadEdit(const std::string& properties, const std::string& itemAttributes = {})
    {
        Load(R"(<layout><edit rect="20,20,200,80" active="1" )" + itemAttributes + R"(><control t="rich_edit" )" +
             properties + R"(/></edit><next class="shape" rect="20,200,50,20" active="1"/></layout>)");
    }

    CZriRichEditCtrl& Edit() const { return dynamic_cast<CZriRichEditCtrl&>(*Root().get_item_control(L"edit")); }
    std::wstring Text() const { return Edit().GetStringValue(); }
    LONG TextOffset() const { return RichEditWindow(Edit().get_hwnd()).GetScrollPoint().y; }
    bool HasBar() const { return Edit().get_scrollbar_item(SB_VERT)->is_visible(); }

    void SetText(const std::wstring& text)
    {
        zri::signals::emit_signal(&Edit(), L"SetStringValue", text);
        RunPending();
    }

    LONG BarPosition() const
    {
        SCROLLINFO info{};
        Edit().GetScrollInfo(SB_VERT, &info);
        return info.nPos;
    }

    // The smallest rectangle around what is not white.
    RECT Ink()
    {
        const Screenshot picture = See();
        RECT ink{INT32_MAX, INT32_MAX, 0, 0};
        for (LONG y = Area.top; y < Area.bottom; ++y)
            for (LONG x = Area.left; x < Area.right; ++x)
                if (picture.At(x, y) != RGB(0xFF, 0xFF, 0xFF))
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x), y};
        return ink;
    }
};

TEST_F(RichEdit, TheTemplateTakesPlainTextButNotTheFirstValueOrRtf)
{
    LoadEdit(R"(value="first" rtf_template="{\rtf1 &lt;%s&gt;}")");
    EXPECT_EQ(Text(), L"first");
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"{a-\\b}\r\n\u00E4\U0001F600", L"<{a-\\b}\r\u00E4\U0001F600>"},
        {L"{\\rtf1 rich{\\v hidden}}", L"rich"},
        {L"{\\RTF1 x}", L"<{\\RTF1 x}>"},
        {L"{\\rtf1\\fs2147483647\\sl-2147483648 {{cut\\", L"cut"},
        {L"{\\rtf1\\u-10179?half a pair}", L"\uFFFDhalf a pair"},
        {L"", L""},
    };
    for (const auto& [given, shown] : cases) {
        SetText(given);
        EXPECT_EQ(Text(), shown);
    }
}

TEST_F(RichEdit, ABrokenTemplateIsLoggedAndLeftOut)
{
    LoadEdit(R"(rtf_template="{\rtf1 %n%s}")");
    SetText(L"text");
    EXPECT_EQ(Text(), L"text");
    EXPECT_EQ(LoggedErrors().size(), 1U);
}

TEST_F(RichEdit, LoadsItsSource)
{
    const LayoutFile file("\xEF\xBB\xBFgr\xC3\xBCn");
    const std::wstring path = file.Path();
    LoadEdit(R"(rtf_template="{\rtf1 (%s)}" source="file://)" + std::string(path.begin(), path.end()) + "\"");
    EXPECT_EQ(Text(), L"(gr\u00FCn)");
    EXPECT_THROW(LoadEdit(R"(source="file://no_such_text.rtf")"), HRX);
}

TEST_F(RichEdit, TakesFontMarginsTabStopAndColourFromTheLayout)
{
    LoadEdit(R"(default_tab_stop="720")", R"(layout.margins="30,10,0,0" font_name="Segoe UI" font_size="24")");
    SetText(L"\tH");
    const RECT ink = Ink();
    EXPECT_NEAR(ink.left, Area.left + 30 + 48 + 2, 2);
    EXPECT_GT(ink.top, Area.top + 10);
    EXPECT_NEAR(ink.bottom - ink.top, 23, 2);

    LoadEdit(R"(back_color="#DEF1FF")");
    EXPECT_EQ(See().At(100, 60), RGB(0xDE, 0xF1, 0xFF));
}

TEST_F(RichEdit, IsEditedByKeys)
{
    LoadEdit(R"(custom_wrap="1")");
    Press("Tab");
    Type(L"one Name:");
    UI_Utils::SetClipboardText(nullptr, L"\tValue");
    Press("Ctrl+V");
    Press("Ctrl+Backspace");
    EXPECT_EQ(Text(), L"one");
    Press("Ctrl+Z");
    Press("End");
    Press("Return");
    Type(L"two");
    EXPECT_EQ(Text(), L"one Name:\tValue\rtwo");
    Press("Tab");
    EXPECT_EQ(Root().get_focus_item(), Item(L"next"));
}

TEST_F(RichEdit, CustomWrapKeepsALabelWithItsValue)
{
    for (const auto& [wrap, secondLine] : {std::pair{"0", L"Value"}, {"1", L"Name:\tValue"}}) {
        LoadEdit(R"(default_tab_stop="2700" custom_wrap=")" + std::string(wrap) + "\"");
        SetText(L"one Name:\tValue"); // the tab leaves 20 pixels
        Press("Tab");
        Press("Down");
        const RichEditWindow window(Edit().get_hwnd());
        EXPECT_TRUE(Text().substr(size_t(window.GetSelection().cpMin)).starts_with(secondLine)) << wrap;
    }
}

TEST_F(RichEdit, KeepsItsSelectionUnderItsMenu)
{
    LoadEdit(R"(value="selected words" edit_style_flags="ES_MULTILINE,ES_READONLY")");
    const auto selectionShows = [&] { return See().Count(GetSysColor(COLOR_HIGHLIGHT), Area) > 100; };
    DoubleClick(FirstWord);
    Click(POINT{200, 80}, Button::Right);
    ASSERT_TRUE(Edit().is_popup_visible());
    EXPECT_TRUE(selectionShows());
    EXPECT_FALSE(Item(L"item_cut")->is_enabled());
    Click(L"item_copy");
    Click(L"next");
    EXPECT_FALSE(selectionShows());

    LoadEdit("");
    Click(FirstWord, Button::Right);
    Click(L"item_paste");
    EXPECT_EQ(Text(), L"selected");
}

class LinkRecorder : public CZriRichEditCtrl {
public:
    void link_clicked(const std::wstring& url) override { links.push_back(url); }
    std::vector<std::wstring> links;
};

class LinkWindow : public ZriRootWindowBaseImpl {
public:
    LinkWindow() : ZriRootWindowBaseImpl({L"LinkWindow", FrameStyle}) {}
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"rich_edit" ? std::make_shared<LinkRecorder>() : nullptr;
    }
};

TEST_F(RichEdit, OpensALinkWhenTheButtonIsReleased)
{
    Load(R"(<layout><edit rect="20,20,200,80" active="1">
                <control t="rich_edit" autourldetect="AURL_ENABLEURL, 2" value="https://a.example/b, text&#10;me@a.example"/>
            </edit></layout>)",
         std::make_shared<LinkWindow>());
    const std::vector<std::wstring>& links = ControlAt<LinkRecorder>(L"edit").links;
    MouseDown(FirstWord);
    EXPECT_TRUE(links.empty());
    MouseUp(FirstWord);
    Click(POINT{FirstWord.x, FirstWord.y + 18});
    Click(POINT{200, 90});
    Drag({100, FirstWord.y}, FirstWord);
    EXPECT_EQ(links, (std::vector<std::wstring>{L"https://a.example/b", L"me@a.example"}));

    SetText(L"{\\rtf1{\\field{\\fldinst HYPERLINK \"https://c.example\"}{\\fldrslt for{\\b matted}}}}");
    Click(FirstWord);
    EXPECT_EQ(links.back(), L"https://c.example");
    SetText(L"{\\rtf1{\\field{\\fldinst PAGEREF chapter}{\\fldrslt Chapter 7}}}");
    Click(FirstWord);
    EXPECT_EQ(links.size(), 3U);

    SetText(L"");
    Type(L"www.typed.example");
    Click(FirstWord);
    EXPECT_EQ(links.back(), L"www.typed.example");
}

TEST_F(RichEdit, TheBarAndTheTextFollowEachOther)
{
    LoadEdit("", R"(layout.margins="4,6,4,6")");
    EXPECT_FALSE(HasBar());
    Click(FirstWord);
    for (int line = 0; line < 20; ++line)
        Press("Return");
    ASSERT_TRUE(HasBar());
    const LONG end = Edit().GetTotalSize().cy - rect_height(Area);
    EXPECT_NEAR(TextOffset(), end, 2); // the caret may end a little above the line
    EXPECT_EQ(BarPosition(), TextOffset());

    Press("Ctrl+Home");
    EXPECT_EQ(BarPosition(), 0);
    TurnWheel(FirstWord, 1);
    EXPECT_EQ(TextOffset(), 30);
    EXPECT_EQ(BarPosition(), 30);

    Press("Ctrl+Home");
    Drag({Area.right - 6, Area.top + 18}, {Area.right - 6, Area.bottom - 2});
    EXPECT_EQ(TextOffset(), end);

    SetText(L"short");
    EXPECT_FALSE(HasBar());
    EXPECT_EQ(TextOffset(), 0);
}

TEST_F(RichEdit, StaysVisibleBehindADialog)
{
    LoadEdit("");
    MoveWindow(Root().get_hwnd(), 0, 0, 900, 600, TRUE);
    SetText(L"H\nH\nH\nH\nH\nH\nH\nH");
    const RECT before = Ink(); // from the letters to the scroll bar
    ASSERT_TRUE(Root().message_box(L"in front", 1));
    const RECT behind = Ink();
    EXPECT_NEAR(behind.left, before.left, 1);
    EXPECT_NEAR(behind.right, before.right, 1);
    EXPECT_GT(behind.right, Area.right - 12);
}

TEST_F(RichEdit, ShowsAMegabyteWithoutABlank)
{
    LoadEdit(R"(autourldetect="3")");
    const std::wstring word(1'000'000, L'a');
    SetText(word);
    EXPECT_EQ(Text().size(), word.size());
}

TEST_F(RichEdit, ShowsAMegabyteFromItsStart)
{
    LoadEdit(R"(autourldetect="3" rtf_template="{\rtf1 %s}")");
    std::wstring text;
    while (text.size() < 1'000'000)
        text += L"Some words, {braces} and a link to https://a.example/page in each line.\n";
    SetText(text + L"end");
    EXPECT_EQ(Text().size(), text.size() + 3);
    EXPECT_TRUE(HasBar());
    EXPECT_EQ(TextOffset(), 0);
}

} // namespace
