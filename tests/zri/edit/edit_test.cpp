#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/controls/simpleeditctrl/passwordedit.h"
#include "platform/clipboard.h"
#include "platform/editwindow.h"
#include "tests/foundation/maxseverity.h"
#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;
using zri::signals::emit_signal;

namespace {

using Texts = std::vector<std::wstring>;
using Range = std::pair<int, int>;

struct RecordingSink final : IEditSink {
    void EditEnter(const wchar_t* text) override { Record(L"enter " + std::wstring(text)); }
    void EditEscape() override { Record(L"escape"); }
    void EditKillFocus(const wchar_t* text) override { Record(L"focus" + std::wstring(text)); }

    void Record(std::wstring call)
    {
        calls.push_back(std::move(call));
        afterwards();
    }

    Texts calls;
    std::function<void()> afterwards = [] {};
};

class Edit : public LayoutFixture {
protected:
    void LoadEdit(const std::string& properties, const std::string& type = "edit", int height = 24)
    {
        Load(R"(<layout><box active="1" rect="10,10,200,)" + std::to_string(height) + R"(" control.type=")" + type +
             R"("><control.props )" + properties + R"(/></box>
                <other control.type="edit" active="1" rect="220,270,150,24"/></layout>)");
    }

    void LoadFocused(const std::string& properties, const std::string& type = "edit")
    {
        LoadEdit(properties, type);
        Click(L"box");
        Press("End");
    }

    CSimpleEditCtrl& Box() const { return ControlAt<CSimpleEditCtrl>(L"box"); }
    std::wstring Text() const { return Box().GetStringValue(); }
    bool ShowsPlaceholder() const { return IsWindowVisible(GetWindow(Box().get_hwnd(), GW_CHILD)); }

    Range Selection() const
    {
        const CHARRANGE range = EditWindow(Box().get_hwnd()).GetSelection();
        return {range.cpMin, range.cpMax};
    }

    void PutOnClipboard(const std::wstring& text)
    {
        const OpenedClipboard clipboard(Root().get_hwnd());
        EmptyClipboard();
        if (!text.empty())
            SetClipboardData(CF_UNICODETEXT, text);
    }

    void Choose(const std::wstring& entry)
    {
        Click(L"box", Button::Right);
        Click(L"item_" + entry);
    }

    Texts EnabledEntries()
    {
        Press("Menu");
        Texts enabled;
        for (const std::wstring entry : {L"undo", L"cut", L"copy", L"paste", L"delete", L"select_all"})
            if (!(Item(L"item_" + entry)->state & ZRItemState::disable))
                enabled.push_back(entry);
        Press("Escape");
        return enabled;
    }
};

TEST_F(Edit, ReportsEveryChangeOnce)
{
    LoadFocused(R"(value="a" limit_text="3")");
    SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
    Type(L"b cd");
    Press("Left");
    Box().SetStringValue(L"x");
    Box().SetStringValue(L"x");
    Box().SetStringValue(L"");
    EXPECT_EQ(changes.values, (Texts{L"ab", L"ab ", L"x", L""}));
    EXPECT_EQ(LoggedErrors(), Texts{});
}

TEST_F(Edit, ShowsThePlaceholderWhileEmptyEnabledAndUnfocused)
{
    LoadEdit(R"(placeholder_text="Folder")");
    Click(L"other");
    EXPECT_TRUE(ShowsPlaceholder());
    Click(L"box");
    EXPECT_FALSE(ShowsPlaceholder());
    Type(L"a");
    Press("Tab");
    EXPECT_EQ(GetFocus(), Item(L"other")->hwnd);
    EXPECT_FALSE(ShowsPlaceholder());
    Box().SetStringValue(L"");
    EXPECT_TRUE(ShowsPlaceholder());
    EnableWindow(Box().get_hwnd(), FALSE);
    EXPECT_FALSE(ShowsPlaceholder());
    EnableWindow(Box().get_hwnd(), TRUE);
    EXPECT_TRUE(ShowsPlaceholder());
    emit_signal(&Box(), L"SetPlaceholderText", std::wstring());
    EXPECT_FALSE(ShowsPlaceholder());

    LoadFocused(R"(placeholder_text="Folder" placeholder_focus="1")");
    EXPECT_TRUE(ShowsPlaceholder());
    for (const ComposedText& composed : {ComposedText{.text = u"\uD55C"}, ComposedText()}) {
        SendMessageW(Box().get_hwnd(), WM_IME_COMPOSITION, 0, reinterpret_cast<LPARAM>(&composed));
        EXPECT_EQ(ShowsPlaceholder(), composed.text.empty());
    }
    Type(L"a");
    EXPECT_FALSE(ShowsPlaceholder());
}

TEST_F(Edit, SelectsAllWhenTabArrives)
{
    LoadEdit(R"(value="abc" select_all_on_tab_focus="1")");
    Click(L"other");
    Press("Tab");
    EXPECT_EQ(Selection(), Range(0, 3));
}

TEST_F(Edit, NotifiesItsSinkExceptForItsOwnMenu)
{
    RecordingSink sink;
    LoadFocused(R"(value="abc")");
    Box().SetEditSink(&sink);
    Press("Return");
    Press("Escape");
    Choose(L"select_all");
    Click(L"other");
    Click(L"box");
    Close();
    EXPECT_EQ(sink.calls, (Texts{L"enter abc", L"escape", L"focus"}));
}

TEST_F(Edit, SurvivesASinkThatReleasesIt)
{
    for (const char* const key : {"Return", "Escape", "Tab"}) {
        RecordingSink sink;
        LoadFocused(R"(placeholder_text="Name")");
        const std::weak_ptr<ZriControlBase> control = Item(L"box")->window_control;
        Box().SetEditSink(&sink);
        sink.afterwards = [&] { Root().get_items()->clear(); };
        Press(key);
        EXPECT_TRUE(control.expired()) << key;
        Close();
    }
}

TEST_F(Edit, UndoesARefusedChangeAndKeepsTheCaret)
{
    LoadFocused(R"(value="15" input_format="INTEGER" min_value="1" max_value="500")");
    SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
    PutOnClipboard(L"abc");
    Box().OnPaste();
    EXPECT_EQ(Text(), L"15");
    EXPECT_EQ(Selection(), Range(2, 2));
    Press("Left");
    Type(L"x27");
    EXPECT_EQ(Selection(), Range(2, 2));
    EXPECT_EQ(changes.values, Texts{L"125"});
}

TEST_F(Edit, KeepsItsUndoHistoryWhenAChangeIsRefused)
{
    LoadFocused(R"(value="15" input_format="INTEGER")");
    Press("Backspace");
    Type(L"23x");
    PutOnClipboard(L"abc");
    Box().OnPaste();
    EXPECT_EQ(Text(), L"123");
    for (const wchar_t* const earlier : {L"1", L"15"}) {
        Press("Ctrl+Z");
        EXPECT_EQ(Text(), earlier);
    }
    Type(L"7");
    Box().SetStringValue(L"8");
    EXPECT_FALSE(Box().CanUndo());
}

TEST_F(Edit, CorrectsToBoundsThatSlotsSet)
{
    LoadFocused(R"(value="2" input_format="INTEGER" auto_correct="1")");
    emit_signal(&Box(), L"SetMaxValue", int64_t(10));
    Type(L"0");
    EXPECT_EQ(Text(), L"10");
    emit_signal(&Box(), L"SetUseMaxValue", false);
    Box().SetStringValue(L"99");
    EXPECT_EQ(Text(), L"99");
}

TEST_F(Edit, ValidatesOnlyOnRequestWithAManualTrigger)
{
    LoadFocused(R"(input_format="INTEGER" validate_trigger="MANUAL" min_value="5" auto_correct="1")");
    Type(L"1");
    EXPECT_EQ(Box().Validate(true), 1);
    Type(L"2");
    EXPECT_EQ(Box().Validate(true), 0);
    EXPECT_EQ(Text(), L"12");
}

TEST_F(Edit, RemovesMatchesBeforeItValidates)
{
    LoadFocused(R"(remove_regexp="\D" input_format="INTEGER" max_value="100")");
    Type(L"1a2");
    EXPECT_EQ(Text(), L"12");
    Box().SetStringValue(L"3-4");
    EXPECT_EQ(Text(), L"34");
    Box().SetStringValue(L"999x");
    EXPECT_EQ(Text(), L"34");
}

TEST_F(Edit, CompletesWhatIsTyped)
{
    LoadFocused(R"(auto_complete="1" values="[Bets|Beta|alpha]")");
    Type(L"b");
    EXPECT_EQ(Text(), L"Beta");
    EXPECT_EQ(Selection(), Range(1, 4));
    Type(L"ets");
    EXPECT_EQ(Text(), L"Bets");
    Press("Backspace");
    EXPECT_EQ(Text(), L"Bet");
    emit_signal(&Box(), L"RemoveAllItems");
    emit_signal(&Box(), L"AddItem", std::wstring(L"Better"));
    Type(L"t");
    EXPECT_EQ(Text(), L"Better");
}

TEST_F(Edit, DoesNotCompleteWhatACommandLeaves)
{
    LoadFocused(R"(auto_complete="1" values="[Beta]")");
    Type(L"be");
    Press("Ctrl+X");
    EXPECT_EQ(Text(), L"Be");
    Type(L"q");
    Press("Ctrl+Z");
    EXPECT_EQ(Text(), L"Be");
    Press("Shift+Left");
    Press("Ctrl+C");
    Choose(L"delete");
    EXPECT_EQ(Text(), L"B");
}

TEST_F(Edit, KeepsItsTextWhenAMegabyteCannotBeChecked)
{
    LoadFocused(R"(value="7" input_format="REGEX" regexp="([0-9])+\1*")");
    PutOnClipboard(std::wstring(1 << 20, L'1'));
    Press("Ctrl+V");
    EXPECT_TRUE(Text() == L"7");
    EXPECT_EQ(CountLogged(L"edit: regex match failed"), 1u);
}

TEST_F(Edit, WrapsAMegabyteWithoutABlank)
{
    LoadEdit(R"(edit_style_flags="ES_MULTILINE,ES_AUTOVSCROLL" scrollbars="1")", "edit", 100);
    Click(L"box");
    const std::wstring word(1'000'000, L'1');
    PutOnClipboard(word);
    Press("Ctrl+V");
    EXPECT_TRUE(Text() == word);
}

TEST_F(Edit, MovesByWordsAndKeepsItsColumn)
{
    LoadEdit(R"(edit_style_flags="ES_MULTILINE" value="000 000000&#10;0&#10;000 000000")", "edit", 80);
    DoubleClick({50, 18});
    EXPECT_EQ(Selection(), Range(4, 10));
    const std::pair<const char*, Range> steps[] = {
        {"Left", {4, 4}},        {"Ctrl+Left", {0, 0}},   {"Ctrl+Right", {4, 4}}, {"Down", {13, 13}},
        {"Down", {19, 19}},      {"Shift+End", {19, 25}}, {"Home", {15, 15}},     {"Left", {13, 13}},
        {"Ctrl+Left", {12, 12}}, {"Shift+PgUp", {0, 12}},
    };
    for (const auto& [key, selection] : steps) {
        Press(key);
        EXPECT_EQ(Selection(), selection) << key;
    }
    Box().SetStringValue(L"\u05D0\u05D1 \u05D2");
    Press("Ctrl+Left");
    EXPECT_EQ(Selection(), Range(3, 3)) << "Hebrew runs to the left";
}

TEST_F(Edit, DoesNotRevealTheWordsOfAPassword)
{
    LoadFocused("", "edit.password");
    Type(L"two words");
    Press("Ctrl+Shift+Left");
    EXPECT_EQ(Selection(), Range(0, 9));
}

TEST_F(Edit, CountsItsLimitInWholeCharacters)
{
    LoadFocused(R"(edit_style_flags="ES_MULTILINE" limit_text="5")");
    PutOnClipboard(L"\U0001F600\r\n\U0001F600\U0001F600\U0001F600");
    Press("Ctrl+V");
    EXPECT_EQ(Text(), L"\U0001F600\r\n\U0001F600\U0001F600");
    Press("Backspace");
    Press("Return");
    Type(L"ab");
    EXPECT_EQ(Text(), L"\U0001F600\r\n\U0001F600"
                      L"a");
}

TEST_F(Edit, RunsTheCommandsOfItsMenu)
{
    LoadFocused(R"(value="abc")");
    Choose(L"select_all");
    Choose(L"copy");
    Choose(L"delete");
    EXPECT_EQ(Text(), L"");
    Choose(L"undo");
    Press("End");
    Choose(L"paste");
    EXPECT_EQ(Text(), L"abcabc");
    Press("Shift+Left");
    Choose(L"cut");
    EXPECT_FALSE(Box().is_popup_visible());
    Type(L"!");
    Press("Ctrl+V");
    EXPECT_EQ(Text(), L"abcab!c");
    EXPECT_EQ(LoggedErrors(), Texts{});
}

TEST_F(Edit, OffersOnlyCommandsThatCanAct)
{
    LoadFocused("");
    PutOnClipboard(L"");
    EXPECT_EQ(EnabledEntries(), Texts{});
    PutOnClipboard(L"x");
    Type(L"a");
    EXPECT_EQ(EnabledEntries(), (Texts{L"undo", L"paste", L"select_all"}));

    LoadFocused(R"(value="abc" edit_style_flags="ES_READONLY")");
    Press("Ctrl+A");
    EXPECT_EQ(EnabledEntries(), (Texts{L"copy", L"select_all"}));
}

TEST_F(Edit, HasAMenuThatWorksByKeyboard)
{
    LoadFocused(R"(value="abc")");
    PutOnClipboard(L"x");
    Press("Menu");
    Press("Down");
    Press("Return");
    EXPECT_EQ(Text(), L"abcx");
    EXPECT_EQ(GetFocus(), Box().get_hwnd());
}

TEST_F(Edit, StartsAtItsFirstLine)
{
    LoadEdit(R"(edit_style_flags="ES_MULTILINE" value="1&#10;2&#10;3&#10;4&#10;5")", "edit", 40);
    EXPECT_EQ(EditWindow(Box().get_hwnd()).GetFirstVisibleLine(), 0);
}

TEST_F(Edit, KeepsItsScrollBarInStep)
{
    LoadEdit(R"(edit_style_flags="ES_MULTILINE,ES_AUTOVSCROLL" scrollbars="1")", "edit", 100);
    const ItemPtr barItem = Box().get_scrollbar_item(SB_VERT);
    EXPECT_FALSE(barItem->is_visible());
    constexpr int lines = 6000; // positions and points exceed 16 bits
    std::wstring text;
    for (int line = 1; line < lines; ++line)
        text += L"some text\r\n";
    Box().SetStringValue(text);
    ASSERT_TRUE(barItem->is_visible());

    auto& bar = dynamic_cast<ZriScrollbar&>(*barItem->window_control);
    const EditWindow window(Box().get_hwnd());
    bar.set_position(10);
    EXPECT_EQ(window.GetFirstVisibleLine(), 10);
    TurnWheel(Middle(L"box"), 1);
    EXPECT_EQ(bar.get_position(), 13);
    Click(L"box");
    Press("Ctrl+End");
    EXPECT_EQ(bar.get_position() + bar.get_page(), lines);
    Box().SetStringValue(L"short");
    EXPECT_FALSE(barItem->is_visible());
}

TEST_F(Edit, KeepsAStoredPasswordOutOfItsWindow)
{
    LoadFocused(R"(value="0123456789" remove_regexp="\s")", "edit.password");
    SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
    EXPECT_TRUE(Box().get_style() & ES_PASSWORD);
    EXPECT_EQ(Text(), PasswordEditCtrl::Mask);
    SendMessageW(Box().get_hwnd(), WM_CHAR, VK_ESCAPE, 0);
    wchar_t start[4];
    EXPECT_EQ(Box().GetWindowText(start, 4), 10);
    EXPECT_STREQ(start, L"012");

    Press("Ctrl+A");
    Type(L"n");
    EXPECT_EQ(Box().get_window_text(), L"n");
    Press("Ctrl+Z");
    EXPECT_EQ(Box().get_window_text(), L"0123456789");
    Box().SetStringValue(L"");
    EXPECT_EQ(Box().get_window_text(), L"");
    EXPECT_EQ(changes.values, (Texts{L"n", L""}));
}

TEST_F(Edit, KeepsATypedPasswordWhenItsWindowIsGone)
{
    LoadFocused(R"(value="old")", "edit.password");
    const ControlPtr control = Item(L"box")->window_control;
    Press("Ctrl+A");
    Type(L"new");
    Close();
    EXPECT_EQ(control->get_hwnd(), nullptr);
    EXPECT_EQ(control->get_window_text(), L"new");
}

TEST_F(Edit, NeverLogsAPassword)
{
    const MaxSeverity level(L"DBG3");
    LoadFocused(R"(input_format="REGEX" regexp="\w*")", "edit.password");
    Box().set_properties(ParseShortNode(R"(<props value="hunter1"/>)"));
    EXPECT_EQ(Box().clone()->GetStringValue(), L"hunter1");
    const SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
    emit_signal(&Box(), L"SetStringValue", std::wstring(L"hunter2"));
    Press("Ctrl+A");
    Type(L"hunter3?");
    Choose(L"select_all");
    EXPECT_EQ(Box().get_window_text(), L"hunter3");
    Close();
    EXPECT_GT(CountLogged(L"'string_value_changed' call graph"), 0u);
    EXPECT_EQ(CountLogged(L"hunter"), 0u);
}

TEST_F(Edit, TakesOnlyCompleteIpAddresses)
{
    LoadEdit(R"(validate_trigger="MANUAL")", "edit.ip_address");
    const auto isValid = [&](const wchar_t* address) {
        Box().SetStringValue(address);
        return Box().Validate(true) == 0;
    };
    for (const wchar_t* const address : {L"192.168.0.1", L"0.0.0.0", L"255.255.255.255", L"010.001.000.001"})
        EXPECT_TRUE(isValid(address)) << address;
    for (const wchar_t* const address : {L"", L"256.1.1.1", L"1.2.3", L"1.2.3.4.5", L"1..2.3", L"1.2.3.", L"+1.2.3.4"})
        EXPECT_FALSE(isValid(address)) << address;
}

} // namespace
