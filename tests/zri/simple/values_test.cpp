// The controls that show or edit one value. The slider has a file of its own.

#include "common/zri/controls/datetimepickerctrl.h"
#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "platform/controls.h"
#include "tests/zri/simple/simplefixture.h"

using namespace ZRILibrary;

namespace {

constexpr COLORREF Blue = RGB(0x0C, 0x70, 0xB8);

using ProgressBar = SimpleFixture;

TEST_F(ProgressBar, FillsItsShareAndReportsIt)
{
    LoadControl("progressbar", "rect='0,0,200,10'", "");
    SignalSpy<int> percents(&It(), L"PercentChanged");
    SignalSpy<std::wstring> texts(&It(), L"string_value_changed");
    const auto filled = [&] { return See().Count(Blue, {0, 5, 400, 6}); };
    EXPECT_EQ(filled(), 0u);
    Call(L"SetValue", 50);
    Call(L"SetIntValue", 50);
    EXPECT_EQ(filled(), 50u);
    Call(L"SetMaxValue", 150);
    Call(L"SetMinValue", 50);
    EXPECT_EQ(filled(), 0u);
    Call(L"SetValue", 100);
    EXPECT_EQ(filled(), 100u);
    Item(L"it")->set_layout_width(300);
    It().invalidate();
    EXPECT_EQ(filled(), 150u);
    Call(L"SetMaxValue", 80);
    EXPECT_EQ(Value(), 80);
    EXPECT_EQ(percents.values, (std::vector{25, 50, 100}));
    EXPECT_EQ(texts.values.front(), L"25 %");
}

TEST_F(ProgressBar, KeepsAnInitialValueOnlyWithAMaximum)
{
    LoadControl("progressbar", "rect='0,0,200,10'", "value='30' max_value='60'");
    EXPECT_EQ(Width(L"progress"), 100);
    LoadControl("progressbar", "rect='0,0,200,10'", "value='30'");
    EXPECT_EQ(Value(), 0);
}

using SingleItemView = SimpleFixture;

TEST_F(SingleItemView, ShowsAnItemForEachBit)
{
    LoadControl("single_item_view", "", "", "<a/><b visible='0'/><c/><d/>");
    EXPECT_EQ(Shown(L"it"), L"a c d ");
    Call(L"set_state", 5, 0);
    EXPECT_EQ(Shown(L"it"), L"a c ");
    Call(L"change_state", 2, 3);
    EXPECT_EQ(Shown(L"it"), L"b c ");
    Call(L"set_state", 0, 0);
    EXPECT_EQ(Shown(L"it"), L"");
}

TEST_F(SingleItemView, ComparesMasksAfterTheInitialState)
{
    LoadDocument(R"(<nr><n n="layout"><a n="background_rect" v="0,0,100,100"/><n n="it">
        <n n="control" t="single_item_view"><a n="state" v="2"/>
            <a n="item_masks" t="260"><v v="1"/><v v="2"/><v v="3"/><v v="2"/></a></n>
        <n n="a"/><n n="b"/><n n="c"/><n n="d"/><n n="e"/></n></n></nr>)");
    EXPECT_EQ(Shown(L"it"), L"b ");
    Call(L"set_state", 2, 0);
    EXPECT_EQ(Shown(L"it"), L"b d ");
    Call(L"change_state", 1, 0);
    EXPECT_EQ(Shown(L"it"), L"c ");
}

using SpinEdit = SimpleFixture;

TEST_F(SpinEdit, StepsTheNumberInItsEdit)
{
    LoadControl("spin_edit", "rect='10,10,220,24'", "step='10'");
    SignalSpy<std::wstring> changes(&It(), L"string_value_changed");
    EXPECT_EQ(It().get_window_text(), L"0");
    DoubleClick(Middle(L"up_button"));
    EXPECT_EQ(changes.values, (std::vector<std::wstring>{L"10", L"20"}));

    Click(L"edit");
    Press("End");
    Type(L"5");
    Click(L"down_button");
    EXPECT_EQ(Value(), 195);
    Call(L"SetStringValue", std::wstring());
    Click(L"down_button");
    EXPECT_EQ(It().GetStringValue(), L"-10");
}

TEST_F(SpinEdit, HandsLimitsToItsEdit)
{
    LoadControl("spin_edit", "rect='10,10,220,24'", "value='41' max_value='50'");
    const auto isValid = [&](std::wstring text) {
        return ControlAt<CSimpleEditCtrl>(L"edit").ValidateText(text, true);
    };
    EXPECT_EQ(Value(), 41);
    EXPECT_FALSE(isValid(L"51"));
    EXPECT_TRUE(isValid(L"19"));
    Call(L"SetMinValue", int64_t(20));
    EXPECT_FALSE(isValid(L"19"));
}

TEST_F(SpinEdit, ACopyOfOneInUseIsIndependent)
{
    LoadControl("spin_edit", "rect='10,10,220,24'", "value='1'");
    const ItemPtr copy = Root().get_items()->insert_clone(It().get_host_item());
    Root().init_item(copy);
    const SignalSpy<std::wstring> changes(&It(), L"string_value_changed");
    Call(L"SetMaxValue", int64_t(5));
    copy->window_control->SetIntValue(9);
    EXPECT_EQ(copy->window_control->GetIntValue(), 9);
    EXPECT_EQ(changes.count, 0);
}

class DatePicker : public SimpleFixture {
protected:
    static constexpr int64_t Day = 864'000'000'000;
    static constexpr int64_t Year2000 = 125'911'584'000'000'000;

    void Set(const wchar_t* attribute, int64_t time)
    {
        HVNodePtr node = make_node(L"value");
        node.SetLongLongAttribute(attribute, time);
        Call(L"SetNodeValue", node);
    }
    HWND CalendarWindow() const { return reinterpret_cast<HWND>(SendMessageW(It().get_hwnd(), DTM_GETMONTHCAL, 0, 0)); }
};

TEST_F(DatePicker, ReportsWhatTheUserChoosesWithinItsRange)
{
    LoadControl("datetime_picker", "rect='10,10,200,26'", "format='dd.MM.yyyy'");
    SignalSpy<std::wstring> texts(&It(), L"string_value_changed");
    SignalSpy<HVNodePtr> nodes(&It(), L"node_value_changed");
    Set(L"value", Year2000);
    Set(L"max_date_time_value", Year2000 + Day);
    EXPECT_EQ(It().GetStringValue(), L"01.01.2000");
    Press("Tab");
    Press("Up");
    Press("Up");
    EXPECT_EQ(texts.values, std::vector<std::wstring>{L"02.01.2000"});
    ASSERT_EQ(nodes.count, 1);
    EXPECT_EQ(nodes.values[0].GetType(), L"datetime");
    EXPECT_EQ(nodes.values[0].GetULongLongAttribute(L"value"), uint64_t(Year2000 + Day));
}

TEST_F(DatePicker, ChoosesADateInItsCalendarByKeys)
{
    Load(R"(<layout><it active="1" control.type="datetime_picker" rect="10,10,200,26">
                <control.props format="dd.MM.yyyy"/></it><accept rect="300,10,50,20" key="13"/></layout>)");
    SignalSpy<std::wstring> texts(&It(), L"string_value_changed");
    SignalSpy<> defaultClicks(Item(L"accept").get(), L"onclick");
    Set(L"value", Year2000);
    Set(L"min_date_time_value", Year2000 - Day);
    Press("Tab");
    const struct {
        std::vector<std::string> keys;
        std::wstring date;
    } cases[] = {
        {{"F4", "Right", "Down", "Return"}, L"09.01.2000"},
        {{"Alt+Down", "PgDown", "End", "Space"}, L"29.02.2000"},
        {{"F4", "Home", "Esc"}, L"29.02.2000"},
        {{"F4", "Ctrl+PgDown", "Return"}, L"28.02.2001"},
        {{"F4", "Ctrl+PgUp", "Ctrl+PgUp", "Up", "Return"}, L"31.12.1999"},
    };
    for (const auto& [keys, date] : cases) {
        for (const std::string& key : keys)
            Press(key);
        EXPECT_EQ(It().GetStringValue(), date);
        EXPECT_FALSE(CalendarWindow());
    }
    EXPECT_EQ(texts.count, 4);
    EXPECT_EQ(defaultClicks.count, 0);
}

TEST_F(DatePicker, ChoosesADateInItsCalendarByMouse)
{
    constexpr POINT opener{200, 23};
    const auto cell = [&](LONG row, LONG column) {
        return FromClient(CalendarWindow(), {24 + 36 * column, 20 + 28 * row});
    };
    LoadControl("datetime_picker", "rect='10,10,200,26'", "format='MM.yyyy HH:mm' style_flags='DTS_SHOWNONE'");
    Set(L"value", Year2000 + Day / 2);
    Set(L"max_date_time_value", Year2000 + 45 * Day);
    Set(L"value", 0);
    Click(opener);
    Click(cell(0, 5)); // the next month
    Click(cell(6, 3)); // beyond the range
    ASSERT_TRUE(CalendarWindow());
    EXPECT_FALSE(It().GetNodeValue());
    Click(cell(3, 3));
    EXPECT_EQ(It().GetStringValue(), L"02.2000 12:00");
    EXPECT_TRUE(It().GetNodeValue());

    const std::function<void()> closers[] = {[&] { Click(opener); },
                                             [&] {
                                                 Click(POINT{390, 10});
                                             },
                                             [&] { SetFocus(Root().get_hwnd()); }, [&] { Close(); }};
    for (const auto& close : closers) {
        Click(opener);
        const HWND calendar = CalendarWindow();
        EXPECT_TRUE(IsWindowVisible(calendar));
        close();
        EXPECT_FALSE(IsWindow(calendar));
        EXPECT_EQ(GetCapture(), nullptr);
    }
}

TEST_F(DatePicker, EscapeClosesItsCalendarBeforeItsDialog)
{
    Load(R"(<layout><open size="50,20"><onclick action="show_dialog">
                <params t="item" control.type="zri_modal_dialog" size="300,100">
                    <it active="1" control.type="datetime_picker" rect="10,10,200,26"/>
                </params></onclick></open></layout>)");
    Click(L"open");
    Click(POINT{Place(L"it").right - 10, Middle(L"it").y});
    ASSERT_TRUE(CalendarWindow());
    Press("Esc");
    ASSERT_TRUE(IsWindowVisible(Root().get_popup_hwnd()));
    EXPECT_FALSE(CalendarWindow());
    Press("Esc");
    EXPECT_FALSE(IsWindowVisible(Root().get_popup_hwnd()));
}

TEST_F(DatePicker, MayHaveNoDate)
{
    LoadControl("datetime_picker", "rect='10,10,200,26'", "style_flags='DTS_UPDOWN, DTS_SHOWNONE'");
    EXPECT_EQ(It().get_style() & 0xFF, 3);
    for (const int64_t none : {int64_t(0), Day - 1}) {
        Set(L"value", Year2000);
        EXPECT_TRUE(It().GetNodeValue());
        Set(L"value", none);
        EXPECT_FALSE(It().GetNodeValue());
    }
    DateTimePickerCtrl windowless;
    EXPECT_EQ(windowless.get_window_text(), L"");
    EXPECT_FALSE(windowless.GetNodeValue());
}

} // namespace
