// Scrolling, as a user does it, in a windowless control and in a child window.

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/zri_loader.h"
#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;

namespace {

constexpr COLORREF Red = RGB(0xFF, 0, 0);
constexpr COLORREF Blue = RGB(0, 0, 0xFF);
constexpr COLORREF Thumb = RGB(0x7B, 0x94, 0xA8);
constexpr COLORREF HoveredThumb = RGB(0x4A, 0x61, 0x75);
constexpr RECT ViewPlace{20, 30, 220, 258}; // leaves the vertical bar a track of 200

class Scrolling : public LayoutFixture, public testing::WithParamInterface<const char*> {
protected:
    // A red block of the given size, and a blue one of 50 x 20 below it.
    void LoadView(int width, int height)
    {
        Load(std::string(R"(<layout><view rect="20,30,200,228" clip="1" layout.type="column" layout.spacing="0"
                                          control.type=")") +
             GetParam() + R"(">
                <control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>
                <block class="shape" color="#FF0000" size=")" +
             std::to_string(width) + "," + std::to_string(height - 20) + R"("/>
                <last class="shape" color="#0000FF" size="50,20" active="1"/>
             </view></layout>)");
    }

    ZriControlBase& View() const { return ControlAt(L"view"); }
    int Offset() const { return View().get_scroll_offset().y; }
    bool Shows(int bar) const { return View().get_scrollbar_item(bar)->is_visible(); }
    ZriScrollbar& Bar(int bar = SB_VERT) const
    {
        return dynamic_cast<ZriScrollbar&>(*View().get_scrollbar_item(bar)->window_control);
    }
    RECT Part(const wchar_t* name, int bar = SB_VERT) const
    {
        const RECT rect = Bar(bar).find_item_by_path(name)->rect();
        return rect_at(FromClient(View().get_hwnd(), {rect.left, rect.top}), rect_size(rect));
    }
    POINT PointOn(const wchar_t* name, int bar = SB_VERT) const
    {
        const RECT rect = Part(name, bar);
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }
};

INSTANTIATE_TEST_SUITE_P(, Scrolling, testing::Values("zri_control", "zri_child_window"),
                         [](const auto& type) { return std::string(type.param); });

TEST_P(Scrolling, ShowsOnlyTheBarsThatAreNeeded)
{
    const struct {
        SIZE content;
        bool horizontal;
        bool vertical;
    } cases[] = {
        {{200, 228}, false, false}, {{188, 229}, false, true}, {{189, 229}, true, true},
        {{201, 216}, true, false},  {{201, 217}, true, true},  {{-1, 1000}, false, true},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.content.cx << " x " << each.content.cy);
        LoadView(each.content.cx, each.content.cy);
        EXPECT_EQ(Shows(SB_HORZ), each.horizontal);
        EXPECT_EQ(Shows(SB_VERT), each.vertical);
        EXPECT_EQ(View().GetClientSize().cx, each.vertical ? 188 : 200);
        EXPECT_EQ(View().GetClientSize().cy, each.horizontal ? 216 : 228);
        EXPECT_EQ(See().Count(Thumb, ViewPlace) > 0, each.horizontal || each.vertical);
    }
    EXPECT_TRUE(LoggedErrors().empty());
}

TEST_P(Scrolling, ReachesItemsThatLieFarFromTheCorner)
{
    Load(std::string(R"(<layout><view rect="0,0,200,228" control.type=")") + GetParam() + R"(">
            <control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>
            <far rect="190,300,20,20"/></view></layout>)");
    EXPECT_EQ(View().GetTotalSize().cx, 210);
    EXPECT_EQ(View().GetTotalSize().cy, 320);
}

TEST_P(Scrolling, ShowsAndHidesABarAsItemsComeAndGo)
{
    Load(std::string(R"(<layout><view rect="20,30,200,100" layout.type="column" layout.spacing="0" control.type=")") +
         GetParam() + R"("><control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>
            <first class="shape" color="#FF0000" size="-1,80"/><second size="-1,80" visible="0"/></view></layout>)");
    for (const bool shown : {true, false}) {
        zri::signals::emit_signal(&Root(), L"item_set_string_state", std::wstring(L"second"), std::wstring(L"visible"),
                                  shown);
        RunPending();
        EXPECT_EQ(See().Count(Thumb, {208, 30, 220, 130}) > 0, shown);
        EXPECT_EQ(See().Count(Red, {20, 30, 220, 31}), shown ? 188u : 200u);
    }
}

TEST_P(Scrolling, CarriesEditsAndCutsThemOffAtItsEdges)
{
    Load(std::string(R"(<layout><view rect="20,30,200,100" clip="1" layout.type="column" layout.spacing="0"
                                      control.type=")") +
         GetParam() + R"("><control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>
            <above size="-1,40"/>
            <group control.type="zri_control" size="-1,40" layout.type="column">
                <edit control.type="edit" size="-1,-1" active="1"/></group>
            <below size="-1,500"/></view></layout>)");
    const auto cornerOfWindow = [&] { return FromClient(Item(L"edit")->hwnd, {}).y; };
    const auto takesClickAt = [&](LONG y) {
        SetFocus(Root().get_hwnd());
        Click(POINT{60, y});
        return GetFocus() == Item(L"edit")->hwnd;
    };
    EXPECT_EQ(cornerOfWindow(), 70);
    for (const bool relaidOut : {false, true}) {
        View().SetScrollPos(SB_VERT, 60, true);
        if (relaidOut)
            Root().update_layout(true);
        EXPECT_EQ(cornerOfWindow(), 10);
        EXPECT_TRUE(takesClickAt(45));
        EXPECT_FALSE(takesClickAt(20));
        Type(L"caret");
        EXPECT_FALSE(HasStalePixels());
    }
}

TEST_P(Scrolling, StepsByArrowsTrackAndWheel)
{
    LoadView(100, 1000);
    Click(PointOn(L"bottom_arrow"));
    EXPECT_EQ(Offset(), 10);
    Click(PointOn(L"track"));
    EXPECT_EQ(Offset(), 238);
    Click(PointOn(L"top_arrow"));
    EXPECT_EQ(Offset(), 228);
    TurnWheel({60, 100}, 2);
    EXPECT_EQ(Offset(), 288);
    Click(POINT{Part(L"track").left + 5, Part(L"track").top + 2});
    EXPECT_EQ(Offset(), 60);
}

TEST_P(Scrolling, FollowsTheThumbAndShowsAndClicksWhatIsThere)
{
    LoadView(100, 2228);
    SignalSpy<> clicks(Item(L"last").get(), L"onclick");
    EXPECT_EQ(rect_height(Part(L"thumb")), 30) << "the shortest thumb";

    const POINT grip = PointOn(L"thumb");
    MoveTo(grip);
    EXPECT_EQ(See().At(grip.x, grip.y), HoveredThumb);
    MouseDown(grip);
    MoveTo({grip.x - 80, grip.y + 85}); // beside the bar
    EXPECT_EQ(Offset(), 1000);
    MoveTo({grip.x + 80, grip.y + 235}); // outside the control
    MouseUp({grip.x + 80, grip.y + 235});
    EXPECT_EQ(Offset(), 2000);
    EXPECT_FALSE(View().is_scrollbar_dragging());
    MoveTo(grip);
    EXPECT_EQ(Offset(), 2000);

    const Screenshot screen = See();
    EXPECT_EQ(screen.At(30, 237), Red);
    EXPECT_EQ(screen.At(30, 238), Blue);
    EXPECT_NE(screen.At(30, 29), Red) << "above the control";
    EXPECT_EQ(screen.At(grip.x, Part(L"track").bottom - 1), Thumb);
    Click(POINT{30, 250});
    EXPECT_EQ(clicks.count, 1);
}

TEST_P(Scrolling, ScrollsSideways)
{
    LoadView(1000, 1000);
    EXPECT_EQ(See().At(215, 253), RGB(0xFF, 0xFF, 0xFF)) << "the corner between the bars";
    Click(PointOn(L"right_arrow", SB_HORZ));
    EXPECT_EQ(View().get_scroll_offset().x, 10);
    Drag(PointOn(L"thumb", SB_HORZ), {390, 250});
    EXPECT_EQ(View().get_scroll_offset().x, 812);
    EXPECT_EQ(Offset(), 0);
}

TEST_P(Scrolling, RepeatsWhileAnArrowIsHeld)
{
    LoadView(100, 100'000);
    MouseDown(PointOn(L"bottom_arrow"));
    EXPECT_TRUE(RunUntil([&] { return Offset() >= 30; }));
    MouseUp(PointOn(L"bottom_arrow"));

    // A later, slower timer has fired, so the repeat would have too.
    const int offset = Offset();
    static bool elapsed;
    elapsed = false;
    const UINT_PTR timer = SetTimer(nullptr, 0, 150, [](HWND, UINT, UINT_PTR, DWORD) { elapsed = true; });
    EXPECT_TRUE(RunUntil([] { return elapsed; }));
    KillTimer(nullptr, timer);
    EXPECT_EQ(Offset(), offset);
}

TEST_P(Scrolling, ADoubleClickStepsTwiceAndLeavesTheThumbAlone)
{
    LoadView(100, 10'000);
    DoubleClick(PointOn(L"bottom_arrow"));
    EXPECT_EQ(Offset(), 20);
    DoubleClick(PointOn(L"track"));
    EXPECT_EQ(Offset(), 20 + 2 * 228);
    DoubleClick(PointOn(L"thumb"));
    EXPECT_EQ(Offset(), 20 + 2 * 228);
}

TEST_P(Scrolling, TheThumbLosesItsPressedLookHoweverItsPressEnds)
{
    const POINT outside{350, 150};
    const std::function<void()> ends[] = {
        [&] { MouseUp(outside); },
        [&] {
            MoveTo(outside);
            ReleaseCapture(); // as when another window takes it
        },
    };
    for (const bool isSecondPress : {false, true}) {
        for (const auto& end : ends) {
            LoadView(100, 1000);
            const POINT grip = PointOn(L"thumb");
            MoveTo(grip);
            if (isSecondPress) {
                MouseDown(grip);
                MouseUp(grip);
            }
            MouseDown(grip);
            MoveTo({grip.x, grip.y + 20});
            EXPECT_GT(Offset(), 0);
            EXPECT_GT(See().Count(HoveredThumb, ViewPlace), 0u);
            end();
            RunPending();
            EXPECT_EQ(See().Count(HoveredThumb, ViewPlace), 0u) << isSecondPress;
            MouseUp(outside);
        }
    }
}

TEST_P(Scrolling, EndsADragWhoseBarHasGone)
{
    LoadView(100, 1000);
    const POINT grip = PointOn(L"thumb");
    MoveTo(grip);
    MouseDown(grip);
    Item(L"block")->set_layout_height(100);
    View().update_scrollbars();
    MouseUp(grip);
    EXPECT_FALSE(View().is_scrollbar_dragging());
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_P(Scrolling, ClosesAPopup)
{
    LoadView(100, 1000);
    const ItemPtr menu = Root().make_loader()->load_item_from_node(
        ParseShortNode(R"(<menu control.type="zri_popup_window" size="40,40"/>)"));
    View().set_popup_pos(150, 150);
    View().show_popup(menu);
    RunPending();
    ASSERT_TRUE(IsWindowVisible(menu->hwnd));
    TurnWheel({60, 100}, 1);
    EXPECT_EQ(Offset(), 30);
    EXPECT_FALSE(IsWindowVisible(menu->hwnd));
}

TEST_P(Scrolling, ABarObeysThePopups)
{
    LoadView(100, 1000);
    const auto makePopup = [&](const std::string& type) {
        return Root().make_loader()->load_item_from_node(
            ParseShortNode(R"(<popup control.type=")" + type + R"(" size="40,40"/>)"));
    };
    const ItemPtr menu = makePopup("zri_popup_window");
    Root().set_popup_pos(300, 150);
    Root().show_popup(menu);
    Click(PointOn(L"bottom_arrow"));
    EXPECT_FALSE(IsWindowVisible(menu->hwnd));
    EXPECT_EQ(Offset(), 0) << "the click only closes the menu";
    Click(PointOn(L"bottom_arrow"));
    EXPECT_EQ(Offset(), 10);

    const ItemPtr dialog = makePopup("zri_modal_dialog");
    Root().show_dialog(dialog);
    Root().set_popup_pos(300, 150);
    Click(PointOn(L"bottom_arrow"));
    Drag(PointOn(L"thumb"), {210, 250});
    EXPECT_EQ(Offset(), 10);
    EXPECT_TRUE(IsWindowVisible(dialog->hwnd));
}

TEST_P(Scrolling, BringsAnItemIntoView)
{
    LoadView(100, 1000);
    View().ensure_visible(Item(L"last"));
    EXPECT_EQ(Offset(), 772);
    EXPECT_EQ(View().get_scroll_offset().x, 0);
}

TEST_P(Scrolling, ShowsTheItemThatTabReaches)
{
    LoadView(100, 1000);
    Press("Tab");
    EXPECT_EQ(Offset(), 772);
}

TEST_P(Scrolling, ComesBackWhenTheContentShrinks)
{
    LoadView(100, 1000);
    View().SetScrollPos(SB_VERT, 5000, true);
    EXPECT_EQ(Offset(), 772);
    SCROLLINFO info{};
    EXPECT_TRUE(View().GetScrollInfo(SB_VERT, &info));
    EXPECT_EQ(info.nMax, 771);

    Item(L"block")->set_layout_height(100);
    View().update_scrollbars();
    EXPECT_EQ(Offset(), 0);
    EXPECT_FALSE(Shows(SB_VERT));
    EXPECT_EQ(See().At(30, 135), Blue);
    EXPECT_EQ(See().Count(Thumb, ViewPlace), 0U);
}

using Scrollbar = LayoutFixture;

TEST_F(Scrollbar, WorksOnItsOwnWithAnyRange)
{
    Load(R"(<layout><bar control.type="scrollbar" rect="10,10,228,12">
                <control.props orientation="horizontal" content_size="1000" page_size="250" scroll_pos="375"/>
            </bar></layout>)");
    auto& bar = ControlAt<ZriScrollbar>(L"bar");
    EXPECT_EQ(rect_width(Place(L"thumb")), 50);
    EXPECT_EQ(Place(L"thumb").left, 24 + 75);
    Drag(Middle(L"thumb"), {390, 16});
    EXPECT_EQ(bar.GetIntValue(), 750);
    EXPECT_EQ(See().At(220, 16), Thumb);

    for (const int size : {250, 0, -5, INT32_MAX}) {
        bar.set_content_size(size);
        bar.set_position(INT32_MAX);
        Drag(Middle(L"thumb"), {0, 16});
        EXPECT_EQ(bar.get_position(), 0) << size;
        EXPECT_EQ(Place(L"thumb").left, 24) << size;
    }
}

TEST_F(Scrollbar, FollowsThePointerInsideScrolledHosts)
{
    Load(R"(<layout><page control.type="zri_child_window" rect="0,0,400,300">
        <outer control.type="zri_control" rect="0,0,380,900"><control.props scrollbars="1"/>
            <filler rect="0,0,10,2000"/>
            <group control.type="zri_control" rect="0,200,300,40">
                <view control.type="zri_control" rect="0,0,228,40"><control.props scrollbars="1"/>
                    <wide rect="0,0,912,10"/></view></group></outer></page></layout>)");
    ControlAt(L"page").SetScrollPos(SB_VERT, 50, true);
    ControlAt(L"outer").SetScrollPos(SB_VERT, 100, true);
    const ItemPtr bar = ControlAt(L"view").get_scrollbar_item(SB_HORZ);
    const LONG y = bar->rect().top + 6 - 150;
    Drag({30, y}, {80, y});
    EXPECT_EQ(ControlAt(L"view").get_scroll_offset().x, 228);

    // The vertical bar of `outer` is moved by the page alone.
    const RECT thumb =
        ControlAt(L"outer").get_scrollbar_item(SB_VERT)->window_control->find_item_by_path(L"thumb")->rect();
    const POINT grip{thumb.left + 2, thumb.top + 100 - 50};
    Drag(grip, {grip.x - 8, grip.y});
    EXPECT_NEAR(ControlAt(L"outer").get_scroll_offset().y, 100, 3);
}

using Measuring = LayoutFixture;

TEST_F(Measuring, GivesWrappedTextTheHeightThatItNeeds)
{
    const auto heightAt = [&](int width) {
        Load(R"(<layout><box layout.type="column" layout.spacing="0" size=")" + std::to_string(width) + R"(,290">
                <text class="text" size="-1,0" calc_height="1" text_options="DT_WORDBREAK" font_size="11" color="#000000"
                      value="one two three four five six seven eight"/>
                <below size="-1,-1"/></box></layout>)");
        EXPECT_EQ(Place(L"below").top, Place(L"text").bottom);
        return rect_height(Place(L"text"));
    };
    const LONG line = heightAt(400);
    EXPECT_GT(line, 0);
    EXPECT_GE(heightAt(100), 3 * line);
}

TEST_F(Measuring, EndsForDeeplyNestedItemsThatFollowTheirContent)
{
    std::string items = R"(<leaf size="10,10"/>)";
    for (int level = 0; level < 28; ++level)
        items = R"(<box calc_height="1" size="-1,5" layout.type="flow">)" + items + "</box>";
    Load("<layout>" + items + "</layout>");
    EXPECT_EQ(rect_height(Place(L"leaf")), 10);
}

} // namespace
