// States, copies, texts and windows of items that were loaded from a layout.

#include "common/zri/zri_utils.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;

constexpr COLORREF black = RGB(0, 0, 0);
constexpr COLORREF red = RGB(255, 0, 0);
constexpr COLORREF green = RGB(0, 255, 0);
constexpr COLORREF blue = RGB(0, 0, 255);
constexpr COLORREF grey = RGB(128, 128, 128);

class Items : public LayoutFixture {
protected:
    void SetState(const std::wstring& name, uint8_t bits, bool on)
    {
        Root().get_items()->set_item_state(name, bits, on, &Root());
        Root().invalidate();
        RunPending();
    }

    COLORREF ColorOf(const std::wstring& path)
    {
        const POINT middle = Middle(path);
        return See().At(middle.x, middle.y);
    }

    // Each has a black mark that is red when hovered, green when pressed and grey when disabled.
    void LoadChoices(std::string_view items)
    {
        Load(R"(<layout layout.type="row">)" + std::string(items) + R"(</layout>
            <choice size="40,40">
                <mark class="shape" size="40,40" color="#000000"/>
                <onhover><mark color="#FF0000"/></onhover>
                <ondisable><mark color="#808080"/></ondisable>
                <onclick><mark color="#00FF00"/></onclick>
            </choice>)");
    }
};

TEST_F(Items, ChildrenTakeTheirLooksFromTheParentsStateItems)
{
    LoadChoices(R"(<a template="\choice"/>)");
    const struct {
        uint8_t bit;
        bool on;
        COLORREF color;
    } steps[] = {
        {ZRItemState::hovered, true, red},   {ZRItemState::hovered, false, black}, {ZRItemState::pressed, true, green},
        {ZRItemState::hovered, true, red},   {ZRItemState::disable, true, grey},   {ZRItemState::disable, false, green},
        {ZRItemState::pressed, true, black}, // pressing again releases
    };
    for (const auto& [bit, on, color] : steps) {
        SetState(L"a", bit, on);
        EXPECT_EQ(ColorOf(L"a/mark"), color) << int(bit) << ' ' << on;
    }
    EXPECT_EQ(Item(L"a")->state, ZRItemState::visible);
}

TEST_F(Items, AGroupHasOnePressedMemberAndAGroupOfOneToggles)
{
    LoadChoices(R"(<a template="\choice" groupid="1" pressed="1"/><b template="\choice" groupid="1"/>
                   <off template="\choice" groupid="1" disable="1"/><lone template="\choice" groupid="2"/>)");
    SignalSpy<> released(Item(L"a").get(), L"on_item_unchecked");
    for (const bool loneIsPressed : {true, false}) {
        SetState(L"b", ZRItemState::pressed, true);
        SetState(L"lone", ZRItemState::pressed, true);
        EXPECT_EQ(ColorOf(L"a"), black);
        EXPECT_EQ(ColorOf(L"b"), green);
        EXPECT_EQ(ColorOf(L"off"), grey);
        EXPECT_EQ(Item(L"lone")->is_checked(), loneIsPressed);
    }
    EXPECT_EQ(released.count, 1);

    set_item_pressed(Root().get_items().get(), Item(L"lone"), false, false, &Root());
    EXPECT_FALSE(Item(L"lone")->is_checked());
}

TEST_F(Items, ReleasingKeepsThePlaceThatTheItemGotWhilePressed)
{
    LoadChoices(R"(<first size="50,40"/><a template="\choice"/>)");
    SetState(L"a", ZRItemState::pressed, true);
    Item(L"a")->move_to(200, 100, true);
    SetState(L"a", ZRItemState::pressed, false);
    EXPECT_EQ(Place(L"a").left, 200);
    EXPECT_EQ(Place(L"a/mark").left, 200);
}

TEST_F(Items, APressedLookChangesOnlyWhatItSets)
{
    const char layout[] = R"(<layout layout.type="row">
        <plain size="60,40"><text class="text" value="first"/><onclick><text color="#00FF00"/></onclick></plain>
        <named size="60,40"><text class="text" value="start" color="#FF0000"/><onclick><text value="stop"/></onclick></named>
    </layout>)";
    Load(layout);
    const ItemPtr plain = Item(L"plain/text");
    const ItemPtr named = Item(L"named/text");
    for (const wchar_t* const text : {L"second", L"third"}) {
        SetState(L"plain", ZRItemState::pressed, true);
        SetState(L"named", ZRItemState::pressed, true);
        EXPECT_EQ(plain->props.color, green);
        EXPECT_EQ(named->props.text, L"stop");
        set_zri_item_text(plain, text, nullptr);
        named->set_color(blue);
        SetState(L"plain", ZRItemState::pressed, false);
        SetState(L"named", ZRItemState::pressed, false);
        EXPECT_EQ(plain->props.text, text);
        EXPECT_EQ(plain->props.color, color_not_set);
        EXPECT_EQ(named->props.text, L"start");
        EXPECT_EQ(named->props.color, blue);
    }
}

TEST_F(Items, AChildThatIsDisabledItselfStaysSoWhenItsParentIsEnabled)
{
    LoadChoices(R"(<panel layout.type="row" size="200,40">
                       <a template="\choice"/><b template="\choice" disable="1"/>
                       <own class="shape" size="40,40" color="#000000"><ondisable color="#0000FF"/></own>
                   </panel>)");
    SetState(L"panel", ZRItemState::disable, true);
    EXPECT_EQ(ColorOf(L"a"), grey);
    EXPECT_EQ(ColorOf(L"own"), blue);
    SetState(L"panel", ZRItemState::disable, false);
    EXPECT_EQ(ColorOf(L"a"), black);
    EXPECT_EQ(ColorOf(L"b"), grey);
    EXPECT_EQ(ColorOf(L"own"), black);
}

TEST_F(Items, StatesWithoutALookAreNotTaken)
{
    Load(R"(<layout><plain size="40,40" active="1"/></layout>)");
    SetState(L"plain", ZRItemState::pressed | ZRItemState::hovered, true);
    EXPECT_EQ(Item(L"plain")->state, ZRItemState::visible);
    EXPECT_FALSE(Root().get_items()->set_item_state(L"missing", ZRItemState::visible, true));
}

TEST_F(Items, WindowsFollowTheirItems)
{
    Load(R"(<layout><panel rect="10,10,200,100"><slot class="window_slot" rect="5,5,80,20"/></panel></layout>)");
    const HWND window = Item(L"slot")->hwnd;
    ASSERT_TRUE(IsWindowVisible(window));
    Item(L"panel")->offset(20, 0, true);
    EXPECT_EQ(FromClient(window, {0, 0}).x, 35);
    set_zri_item_text(Item(L"slot"), L"text", nullptr);
    EXPECT_EQ(Item(L"slot")->get_window_text(), L"text");

    SetState(L"panel", ZRItemState::visible, false);
    SetState(L"panel", ZRItemState::disable, true);
    EXPECT_FALSE(IsWindowEnabled(window));
    SetState(L"panel", ZRItemState::disable, false);
    EXPECT_TRUE(IsWindowEnabled(window));
    EXPECT_FALSE(IsWindowVisible(window));
    SetState(L"panel", ZRItemState::visible, true);
    EXPECT_TRUE(IsWindowVisible(window));

    clone_item(Item(L"panel"));
    EXPECT_TRUE(IsWindow(window));
    Item(L"panel")->clear_children();
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(Items, AHiddenPanelHidesItsWindowsWhateverHappensInside)
{
    Load(R"(<layout><page control.type="zri_control" rect="0,0,400,300"><panel visible="0" rect="10,10,200,100">
                <group><edit control.type="edit" rect="5,5,80,20"/></group></panel></page></layout>)");
    for (const wchar_t* const name : {L"group", L"edit"}) {
        SetState(name, ZRItemState::visible, false);
        SetState(name, ZRItemState::visible, true);
    }
    apply_item_state(Item(L"edit"));
    const ItemPtr added = Item(L"group")->add_child_clone(Item(L"edit"));
    Root().init_item(added);
    EXPECT_FALSE(IsWindowVisible(Item(L"edit")->hwnd));
    EXPECT_FALSE(IsWindowVisible(added->hwnd));
    for (const bool shown : {false, true, false}) {
        SetState(L"panel", ZRItemState::visible, shown);
        for (const HWND window : {Item(L"edit")->hwnd, added->hwnd})
            EXPECT_EQ(IsWindowVisible(window) != FALSE, shown);
    }
}

TEST_F(Items, ACopyHasItsOwnLooksDataAndControlAndTheSameConnections)
{
    LoadChoices(R"(<a template="\choice"><customdata key="1"/><host control.type="zri_control"><in/></host></a>)");
    const ItemPtr source = Item(L"a");
    SignalSpy<> clicks(source.get(), L"onclick");
    const ItemPtr copy = Root().get_items()->insert_clone(source);
    copy->name = L"copy";
    Root().update_layout(true);

    Click(L"copy");
    MoveTo({300, 200});
    EXPECT_EQ(clicks.count, 1);
    EXPECT_EQ(ColorOf(L"copy"), green);
    EXPECT_EQ(source->pressed_item->child_at(0)->loaded_props.color, green);
    EXPECT_NE(copy->data, source->data);
    EXPECT_EQ(copy->data.GetStringAttribute(L"key"), L"1");
    EXPECT_NE(Item(L"copy/host")->window_control, Item(L"a/host")->window_control);
    EXPECT_EQ(ControlAt(L"copy/host").get_items(), Item(L"copy/host")->children);

    source->detach_signal_owner(false);
    Click(L"a");
    EXPECT_EQ(clicks.count, 1);
    EXPECT_FALSE(clone_item(source)->is_attached());
}

TEST_F(Items, TextsResizeOnlyTheAutomaticDimensions)
{
    Load(R"(<layout layout.type="column">
                <free class="text" pos="200,0"/><fixed class="text" size="50,20"/>
                <wrapped class="text" width="60" calc_height="1" text_options="DT_WORDBREAK"/>
                <box calc_size="1" layout.margins="5,5,5,5"><inner class="text" calc_size="1"/></box>
            </layout>)");
    const std::wstring text = L"several words that need room";
    const SIZE line = get_text_extent(nullptr, text, nullptr);
    for (const wchar_t* name : {L"free", L"fixed", L"wrapped", L"inner"})
        set_zri_item_text(Item(name), text, Root().get_hwnd());
    update_item_size(Item(L"box"), nullptr, false);

    EXPECT_EQ(Item(L"free")->get_layout_width(), line.cx);
    EXPECT_EQ(Item(L"fixed")->get_width(), 50);
    EXPECT_EQ(Item(L"wrapped")->get_width(), 60);
    EXPECT_GE(Item(L"wrapped")->get_height(), 3 * line.cy);
    EXPECT_EQ(Item(L"box")->get_width(), line.cx + 10);
    EXPECT_EQ(calc_text_size({0, 0, -1, 0}, nullptr, DT_WORDBREAK, text, nullptr).cy, line.cy);
}

TEST_F(Items, ImagesAreSharedByName)
{
    Load(R"(<layout><a class="picture"/><b class="picture"/><c class="picture" value="check_on.png"/></layout>)");
    set_item_image(Item(L"a"), L"check_on.png");
    EXPECT_EQ(measure_item_image(Item(L"a")).cx, 16);
    set_item_image_from(Item(L"b"), {}, true);
    EXPECT_FALSE(Item(L"b")->props.image);
    set_item_image_from(Item(L"c"), {}, false);
    EXPECT_EQ(Item(L"c")->props.image, Item(L"a")->props.image);

    ImageHolder larger;
    ASSERT_TRUE(larger.load_file(L"info.png", false));
    set_item_image_from(Item(L"c"), std::move(larger), false);
    EXPECT_EQ(measure_item_image(Item(L"a")).cx, 48);
}

} // namespace
