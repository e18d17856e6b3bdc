#include "common/zri/controls/zrislider.h"
#include "tests/zri/simple/simplefixture.h"

using namespace ZRILibrary;

namespace {

class Slider : public SimpleFixture {
protected:
    // The track runs from 3 to 213, and the thumb is 10 long.
    void LoadHorizontal(const std::string& properties)
    {
        LoadControl("slider", "rect='0,0,216,40'", "orientation='horizontal' " + properties);
    }
    int32_t ValueAfter(const std::string& key)
    {
        Press(key);
        return Value();
    }
};

TEST_F(Slider, FollowsThePointerToBothEnds)
{
    LoadHorizontal("show_dial='0' max_value='100' value='50'");
    SignalSpy<int> changes(&It(), L"int_value_changed");
    EXPECT_EQ(Place(L"thumb").left, 103);
    Click(L"thumb");
    EXPECT_EQ(changes.count, 0);

    Click(POINT{48, 20});
    EXPECT_EQ(changes.values, std::vector{20});
    EXPECT_EQ(Middle(L"thumb").x, 48);
    Drag(Middle(L"thumb"), {390, 200});
    EXPECT_EQ(Value(), 100);
    Drag(Middle(L"thumb"), {-20, 20});
    MoveTo({100, 20});
    EXPECT_EQ(Value(), 0);
}

TEST_F(Slider, IsVerticalAndCountsPixelsByDefault)
{
    LoadControl("slider", "rect='0,0,40,216'", "value='70'");
    EXPECT_EQ(Place(L"thumb").top, 73);
    Drag(Middle(L"thumb"), {10, 128});
    EXPECT_EQ(Value(), 120);
    Root().change_kbd_focus(Item(L"it"));
    EXPECT_EQ(ValueAfter("Up"), 120);
    EXPECT_EQ(ValueAfter("End"), 200);
    Call(L"SetMaxValue", 4);
    EXPECT_EQ(Middle(L"thumb").y, Place(L"notch_4").top);
}

TEST_F(Slider, HasANotchUnderTheThumbForEachStepAndEnd)
{
    LoadHorizontal("min_value='3' max_value='12' notch_step='5' value='10'");
    EXPECT_EQ(Shown(L"dial"), L"notch_3 notch_5 notch_10 notch_12 ");
    EXPECT_EQ(Middle(L"thumb").x, Place(L"notch_10").left);
    Click(POINT{Place(L"notch_5").left, 30});
    EXPECT_EQ(Value(), 5);

    Root().set_item_state(Item(L"it"), ZRItemState::disable, true);
    Call(L"SetMinValue", 0);
    Call(L"SetNotchStep", 100);
    EXPECT_EQ(Item(L"notch_12/rect")->props.color, RGB(0xC0, 0xC0, 0xC0));
    EXPECT_EQ(Shown(L"dial"), L"notch_0 notch_12 ");
    Call(L"SetMaxValue", 209); // one pixel for each value
    EXPECT_FALSE(Item(L"dial")->is_visible());
}

TEST_F(Slider, StepsByKeysAndButtons)
{
    LoadHorizontal("show_buttons='1' min_value='-8' max_value='20' notch_step='5' value='7'");
    Press("Tab");
    const std::pair<const char*, int> steps[] = {{"Right", 10}, {"Up", 15},    {"Left", 10}, {"End", 20},
                                                 {"Home", -8},  {"Right", -5}, {"Down", -8}};
    for (const auto& [key, value] : steps)
        EXPECT_EQ(ValueAfter(key), value) << key;
    DoubleClick(Middle(L"right_arrow"));
    EXPECT_EQ(Value(), -6);
    Click(L"left_arrow");
    EXPECT_EQ(Value(), -7);
}

TEST_F(Slider, RaisesOnlyChanges)
{
    LoadHorizontal("max_value='100'");
    SignalSpy<int> changes(&It(), L"int_value_changed");
    for (const wchar_t* const text : {L" +42", L"42", L"7x", L"4294967296", L""})
        Call(L"SetStringValue", std::wstring(text));
    Call(L"SetMinValue", 10);
    Call(L"SetValue", 500);
    ControlAt<CZriSlider>(L"it").set_value(60, false, true);
    EXPECT_EQ(changes.values, (std::vector{42, 0, 10, 100}));
    EXPECT_EQ(Value(), 60);
}

TEST_F(Slider, WorksAsACopyAndInAScrolledView)
{
    Load(R"(<layout><view control.type="zri_control" rect="0,0,200,100"><control.props scrollbars="1"/>
                <label size="100,40"/>
                <it control.type="slider" rect="100,0,216,40"><control.props orientation="1" max_value="100"/></it>
            </view></layout>)");
    ControlAt(L"view").SetScrollPos(SB_HORZ, 100, true);
    RunPending();
    Drag(Middle(L"thumb"), {108, 10});
    EXPECT_EQ(Value(), 50);

    const ItemPtr copy = Root().get_items()->insert_clone(Item(L"it"));
    Root().init_item(copy);
    Root().update_layout(true);
    EXPECT_EQ(copy->find_child(L"dial")->child_count(), 101u);
}

} // namespace
