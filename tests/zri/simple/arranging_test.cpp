// The controls in which the user arranges items: the splitter and the tile board.

#include "common/zri/app/window_relations.h"
#include "common/zri/controls/zritileboard.h"
#include "platform/user/droppedfiles.h"
#include "tests/zri/simple/simplefixture.h"

using namespace ZRILibrary;

namespace {

class Splitter : public SimpleFixture {
protected:
    using Edges = std::vector<LONG>;

    // A from 0 to 100, the handle to 104, B to 300.
    void LoadRow(const std::string& a = "width='100'", const std::string& b = "")
    {
        LoadControl("splitter", "rect='0,0,300,100' layout.type='row' layout.spacing='0'", "",
                    "<a " + a + "/><splitter_handle width='4'><grip/></splitter_handle><b " + b + "/>");
    }
    void DragHandleTo(LONG left) { Drag({Place(L"splitter_handle").left + 1, 50}, {left + 1, 50}); }
    Edges Panes() const { return {Place(L"a").right, Place(L"b").left, Place(L"b").right}; }
};

TEST_F(Splitter, SharesTheRoomWithinTheMinimumSizes)
{
    const struct {
        std::string a, b;
        LONG dragTo, handle;
    } cases[] = {
        {"width='100'", "", 150, 150},
        {"", "width='196'", 150, 150},
        {"", "", 60, 60},
        {"width='100'", "width='196'", 60, 60},
        {"width='100'", "splitter.item.min_size='120'", 250, 176},
        {"width='150' splitter.item.min_size='120'", "splitter.item.min_size='120'", 100, 120},
        {"width='100' splitter.item.min_size='200'", "splitter.item.min_size='200'", 110, 96},
    };
    for (const auto& [a, b, dragTo, handle] : cases) {
        LoadRow(a, b);
        DragHandleTo(dragTo);
        MoveTo({20, 20});
        Root().update_layout(true);
        EXPECT_EQ(Panes(), (Edges{handle, handle + 4, 300})) << a << " / " << b;
    }
}

TEST_F(Splitter, MovesPanesThatHaveTheirOwnPositions)
{
    LoadControl("splitter", "rect='0,0,100,300'", "orientation='vertical'",
                "<a rect='0,0,100,100'/><splitter_handle rect='0,100,100,4'/><b rect='0,104,100,196'/>");
    const auto edges = [&] {
        return Edges{Place(L"a").bottom, Place(L"splitter_handle").top, Place(L"b").top, Place(L"b").bottom};
    };
    Drag({50, 101}, {50, 151});
    EXPECT_EQ(edges(), (Edges{150, 150, 154, 300}));
    Drag({50, 151}, {50, 0});
    EXPECT_EQ(Shown(L"it"), L"splitter_handle b ");
    const LONG left = Place(L"splitter_handle").top; // by the last movement before the pane closed
    EXPECT_GT(left, 0);
    Drag({50, left + 1}, {50, 61});
    EXPECT_EQ(Shown(L"it"), L"a splitter_handle b ");
    EXPECT_EQ(edges(), (Edges{60, 60, 64, 300}));
}

TEST_F(Splitter, OpensAgainOnlyThePanesThatItClosed)
{
    for (const char* const b : {"", "width='196'"}) {
        LoadRow("width='100'", b);
        for (const LONG end : {-30, 350}) {
            DragHandleTo(end);
            EXPECT_EQ(Shown(L"it"), end < 0 ? L"splitter_handle b " : L"a splitter_handle ");
            Root().update_layout(true);
            DragHandleTo(120);
            EXPECT_EQ(Shown(L"it"), L"a splitter_handle b ");
            EXPECT_EQ(Panes(), (Edges{120, 124, 300}));
        }
    }
    It().set_item_visible_by_path(L"b", false);
    DragHandleTo(60);
    EXPECT_FALSE(Item(L"b")->is_visible());
}

TEST_F(Splitter, ChangesOnlyThePanesBesideTheHandle)
{
    const struct {
        const char* layout;
        const char* width; // of each pane
        const wchar_t* handle;
        LONG dragTo;
        Edges ends; // of the panes that are left
    } cases[] = {
        {"", "-1", L"splitter_handle_2", 268, {97, 268, 300}},
        {"", "-1", L"splitter_handle", 20, {90, 198, 300}},
        {"", "-1", L"splitter_handle", 250, {194, 300}},
        {"", "-1", L"splitter_handle_2", 20, {97, 300}},
        {"", "-1", L"splitter_handle_2", 350, {97, 296}},
        {"layout.stretch='2,0,1,0,1'", "-1", L"splitter_handle_2", 250, {146, 250, 300}},
        {"", "96", L"splitter_handle_2", 150, {96, 150, 296}},
        {"", "96", L"splitter_handle_2", 20, {96, 296}},
    };
    const auto ends = [&] {
        Edges shown;
        for (const wchar_t* const name : {L"a", L"b", L"c"})
            if (Item(name)->is_visible())
                shown.push_back(Place(name).right);
        return shown;
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.layout << " " << each.width << ": to " << each.dragTo);
        const std::string pane = std::string(" width='") + each.width + "'/>";
        LoadControl("splitter", std::string("rect='0,0,300,100' layout.type='row' layout.spacing='0' ") + each.layout,
                    "",
                    "<a splitter.item.min_size='90'" + pane + "<splitter_handle width='4'/><b" + pane +
                        "<splitter_handle_2 width='4'/><c" + pane);
        const Edges before = ends();
        const LONG start = Place(each.handle).left;
        Drag({start + 1, 50}, {each.dragTo + 1, 50});
        EXPECT_EQ(ends(), each.ends);
        Drag({Place(each.handle).left + 1, 50}, {start + 1, 50});
        EXPECT_EQ(ends(), before);
    }
}

TEST_F(Splitter, GivesRoomToAPaneThatIsShownAfterADrag)
{
    LoadControl("splitter", "rect='0,0,300,100' layout.type='row' layout.spacing='0'", "",
                "<a/><splitter_handle width='4'/><b/><late visible='0'/>");
    DragHandleTo(100);
    It().set_item_visible_by_path(L"late", true);
    It().update_layout(true);
    EXPECT_GT(rect_width(Place(L"late")), 50);
}

TEST_F(Splitter, KeepsMinimumsWhenTheyOrItsSizeChange)
{
    LoadRow();
    Call(L"SetItemMinSize", std::wstring(L"a"), 140);
    Call(L"SetItemMinSize", std::wstring(L"b"), 100);
    EXPECT_EQ(Panes(), (Edges{140, 144, 300}));
    Item(L"it")->set_layout_width(200);
    EXPECT_EQ(Panes(), (Edges{96, 100, 200}));
}

TEST_F(Splitter, ShowsTheResizeCursorOverAHandle)
{
    LoadRow();
    const auto cursorAt = [&](LONG x) {
        MoveTo({x, 50});
        return SetCursor(LoadCursorW(nullptr, IDC_WAIT));
    };
    const HCURSOR resize = LoadCursorW(nullptr, L"IDC_SPLITTER_HORZ");
    ASSERT_NE(resize, nullptr);
    EXPECT_EQ(cursorAt(101), resize);
    EXPECT_EQ(cursorAt(102), resize);
    MouseDown({102, 50});
    ReleaseCapture(); // ends the drag
    EXPECT_EQ(cursorAt(200), LoadCursorW(nullptr, IDC_ARROW));
}

class TileBoard : public SimpleFixture {
protected:
    using Cell = std::pair<LONG, LONG>;
    static constexpr COLORREF White = RGB(255, 255, 255);

    // The board lies at (0, 0). The item "new" outside it is two cells wide.
    void LoadBoard(const std::string& config = "", const std::string& tiles = "")
    {
        Load(R"(<layout><new class="shape" color="#FF0000" rect="320,10,60,30" drag="copy,move"/>
                <it control.type="tile_board" rect="0,0,300,200"><gone size="30,30"/>
                    <control.props window_style_flags_ex="WS_EX_ACCEPTFILES"><config )" +
             config + "><tiles>" + tiles + "</tiles></config></control.props></it></layout>");
    }

    // Takes the item by its corner, and holds that corner at the point.
    void Carry(POINT from, POINT to)
    {
        Click(POINT{390, 290}); // so that the press is no double click
        MoveTo(from);
        MouseDown(from);
        for (const POINT point : {POINT{from.x + 1, from.y}, from, POINT{from.x + 1, from.y}, to})
            MoveTo(point);
    }
    void Drop(POINT from, POINT to)
    {
        Carry(from, to);
        MouseUp(to);
    }
    void DropNew(POINT to) { Drop({320, 10}, to); }

    std::vector<Cell> Corners() const
    {
        std::vector<Cell> corners;
        for (const ItemPtr& tile : *It().get_items())
            corners.emplace_back(tile->rect().left, tile->rect().top);
        return corners;
    }
};

TEST_F(TileBoard, SnapsTilesToFreeCells)
{
    LoadBoard();
    SignalSpy<> changes(&It(), L"layout_changed");
    DropNew({45, 10});
    DropNew({44, 100});
    DropNew({95, 5}); // the second cell of the first tile
    EXPECT_EQ(Corners(), (std::vector<Cell>{{30, 90}, {60, 0}}));
    EXPECT_EQ(changes.count, 2);
    EXPECT_TRUE(RunUntil([&] { return See().Count(RGB(255, 0, 0), {30, 90, 90, 120}) == 60 * 30; }));

    Drop({60, 0}, {31, 2}); // it overlaps its former place, and is no longer copied
    EXPECT_EQ(Corners(), (std::vector<Cell>{{30, 0}, {30, 90}}));
}

TEST_F(TileBoard, BeginsItsCellsAtItsMargins)
{
    Load(R"(<layout><new rect="320,10,60,30" drag="copy"/>
                <it control.type="tile_board" rect="0,0,300,200" layout.margins="20,5,0,0"/></layout>)");
    DropNew({30, 10});
    DropNew({70, 10});
    EXPECT_EQ(Corners(), (std::vector<Cell>{{20, 5}, {80, 5}}));
}

TEST_F(TileBoard, NeverLosesATile)
{
    LoadBoard();
    DropNew({0, 0});
    DropNew({60, 60});
    const std::vector<Cell> before = Corners();
    for (const POINT refused : {POINT{30, 0}, POINT{350, 250}, POINT{-40, -40}}) {
        Drop({60, 60}, refused);
        EXPECT_EQ(Corners(), before);
    }
    Carry({60, 60}, {150, 90});
    ReleaseCapture();
    MouseUp({150, 90});
    EXPECT_EQ(Corners(), before);
    EXPECT_EQ(See().At(160, 100), White);
}

TEST_F(TileBoard, TakesOverTheWindowsAndControlsOfATile)
{
    Load(R"(<layout><tile rect="310,10,60,60" drag="move">
                <pane control.type="zri_child_window" rect="0,20,60,20"><fill class="shape" color="#FF0000"/></pane>
                <film control.type="movie" rect="0,40,60,20"><one framedelay="1"/><two framedelay="1"/></film></tile>
                <it control.type="tile_board" rect="20,100,280,200"/></layout>)");
    const HWND pane = Item(L"pane")->hwnd;
    ZriControlBase& film = ControlAt(L"film");
    zri::signals::emit_signal(&film, L"Start");
    const auto redPixels = [&](const RECT& area) { return See().Count(RGB(255, 0, 0), area); };

    Carry({310, 10}, {390, 200});
    EXPECT_FALSE(IsWindowVisible(pane)) << "it must not stay behind";
    MouseUp({390, 200}); // beside the board
    EXPECT_EQ(redPixels({310, 30, 370, 50}), 60u * 20);

    Drop({310, 10}, {50, 130});
    EXPECT_EQ(GetParent(pane), It().get_hwnd());
    EXPECT_EQ(film.get_hwnd(), It().get_hwnd());
    EXPECT_EQ(redPixels({50, 150, 110, 170}), 60u * 20);
    SignalSpy<> repetitions(&film, L"started");
    EXPECT_TRUE(RunUntil([&] { return repetitions.count > 0; }));

    Drop({50, 130}, {50, 160}); // onto the former place of its own window
    EXPECT_EQ(redPixels({50, 180, 110, 200}), 60u * 20);
}

TEST_F(TileBoard, PaintsItsGridAndTheDropMarker)
{
    LoadBoard("spacing='4' draw_grid='1' grid_color='#FFFFFF' back_color='#0000FF'");
    EXPECT_EQ(See().Count(White, {0, 5, 68, 6}), 60u);
    const Screenshot before = See();
    Carry({320, 10}, {36, 36});
    const Screenshot during = See();
    for (const LONG x : {33, 34, 97, 98})
        EXPECT_EQ(during.At(x, 35) != before.At(x, 35), x == 34 || x == 97) << x;
}

TEST_F(TileBoard, TakesNothingOutsideEditMode)
{
    LoadBoard("edit_mode='0'");
    It().get_items()->insert_clone(Item(L"new"))->move_layout_rect(30, 30);
    It().update_scrollbars();
    Drop({30, 30}, {120, 120});
    DropNew({120, 120});
    EXPECT_EQ(Corners(), (std::vector<Cell>{{30, 30}}));

    SignalSpy<ItemPtr> clicks(&It(), L"StopClicks");
    Click(POINT{40, 40});
    EXPECT_EQ(clicks.values, std::vector{It().get_items()->front()});
}

TEST_F(TileBoard, ScrollsWhileADragIsOutside)
{
    LoadBoard();
    SignalSpy<> steps(&It(), L"auto_scroll");
    Carry({320, 10}, {200, 100});
    MoveTo({335, 100});
    EXPECT_EQ(It().get_scroll_offset().x % 3, 0);
    ASSERT_TRUE(RunUntil([&] { return It().get_scroll_offset().x >= 30; }));
    MoveTo({30, 30});
    const LONG scrolled = It().get_scroll_offset().x;
    MouseUp({30, 30});
    EXPECT_EQ(Corners(), (std::vector<Cell>{{(scrolled + 45) / 30 * 30, 30}}));
}

TEST_F(TileBoard, ScrollsToATileThatWasDroppedFarAway)
{
    LoadBoard();
    Item(L"new")->set_layout_width(61);
    Carry({320, 10}, {200, 100});
    MoveTo({390, 100});
    ASSERT_TRUE(RunUntil([&] { return It().get_scroll_offset().x == 90; }));
    MoveTo({220, 60});
    MouseUp({220, 60});
    It().SetScrollPos(SB_HORZ, 0, true);
    ASSERT_EQ(Corners(), (std::vector<Cell>{{300, 60}}));

    It().SetScrollPos(SB_HORZ, 90, true);
    EXPECT_TRUE(RunUntil([&] { return See().Count(RGB(255, 0, 0), {210, 60, 271, 90}) == 61 * 30; }));
    Drop({211, 61}, {1, 1});
    EXPECT_EQ(Corners(), (std::vector<Cell>{{90, 0}}));
}

TEST_F(TileBoard, ArrangesTilesByItsConfiguration)
{
    LoadBoard("cell_size='50,20' cell_width='100'", "<b rect='0,0,1,1'/><c rect='0,0,1,1' pos='2,1'/>");
    for (const auto& [name, width] : {std::pair{L"a", 200}, {L"b", 100}, {L"c", 100}, {L"d", 101}, {L"wide", 301}})
        It().get_items()->add_new_item(name)->set_layout_size({width, 20});
    ControlAt<CZriTileBoardControl>(L"it").arrange_tiles();
    EXPECT_EQ(Corners(), (std::vector<Cell>{{100, 0}, {0, 0}, {200, 20}, {0, 20}, {-1, -1}}));
}

TEST_F(TileBoard, TakesDroppedLayoutFilesAndSurvivesBadOnes)
{
    LoadBoard();
    const LayoutFile malformed("<nr><n");
    const LayoutFile good(ExpandShortLayout(R"(<layout class="shape" size="60,60" drag="move"/>)"));
    POINT point{62, 31};
    ClientToScreen(It().get_hwnd(), &point);
    User::DropFiles({.kind = User::InputRecord::Kind::FilesDropped,
                     .window = Root().get_hwnd(),
                     .point = point,
                     .files = {malformed.Path(), good.Path()}});
    RunPending();
    ASSERT_EQ(Corners(), (std::vector<Cell>{{60, 30}}));
    EXPECT_EQ(It().get_items()->front()->name.size(), 38u);
    EXPECT_FALSE(LoggedErrors().empty());
    EXPECT_TRUE(is_message_box_window(Root().get_popup_hwnd()));
}

} // namespace
