#include "common/zri/zri_utils.h"
#include "platform/text.h"
#include "tests/zri/listview/listfixture.h"

namespace {

using namespace ZRILibrary;
using Indices = std::vector<int32_t>;

constexpr COLORREF Highlight = RGB(182, 223, 252);
constexpr char TwoLines[] = R"(<rows><a cell_count="2"/><b cell_count="1"/></rows>)";

class ListView : public ListFixture {
protected:
    COLORREF ColorOfRow(int row) { return See().At(OnRow(row).x, OnRow(row).y); }
    LONG ColumnWidth(int column) { return List().CellItem(0, column)->get_width(); }
    void ClickWith(bool control, bool shift, int row)
    {
        Hold(control, shift);
        Click(OnRow(row));
        Hold(false, false);
    }

    // Column 2 has buttons and an edit; the texts of the current row are red. Each row hosts a window, and cannot
    // expand.
    void LoadWithButtons(int rowCount)
    {
        m_templates.emplace(ExpandShortLayout(R"(<templates>
            <setTemplate_Header template="file://listview.xml/templates/setTemplate_Header"/>
            <setTemplate_Row1Line rect="0,0,50,25">
                <hosted control.type="zri_child_window" rect="40,0,5,5"><control.props scrollbars="0"/></hosted>
            </setTemplate_Row1Line>
            <setTemplate_Expanded_Row1Line rect="0,0,50,100"/>
            <setTemplate_Row1CellItem rect="0,0,50,25">
                <celltext class="text" rect="0,0,50,25" color="#000000" resizedata="SizeX"/>
                <onclick><celltext color="#FF0000"/></onclick>
            </setTemplate_Row1CellItem>
            <setTemplate_RowCellItem2 rect="0,0,160,25">
                <cmdDelete class="shape" rect="0,0,20,20" active="1"/><cmdEdit class="shape" rect="20,0,20,20" active="1"/>
                <btn_menu class="shape" rect="40,0,20,20" active="1"/>
                <check class="shape" rect="60,0,20,20" color="#000000" onclick.color="#00FF00"/>
                <entry control.type="edit" rect="80,0,60,20" active="1"/>
            </setTemplate_RowCellItem2></templates>)"));
        LoadList("xml='file://" + Utf8FromWide(m_templates->Path()) + "'", Rows(rowCount));
    }

    // The details of an expanded row hold the edit "note".
    void LoadWithDetails(int rowCount)
    {
        m_templates.emplace(ExpandShortLayout(R"(<templates>
            <setTemplate_Header template="file://listview.xml/templates/setTemplate_Header"/>
            <setTemplate_Row1Line template="file://listview.xml/templates/setTemplate_Row1Line"/>
            <setTemplate_Row1CellItem template="file://listview.xml/templates/setTemplate_Row1CellItem"/>
            <setTemplate_Expanded_Row1Line rect="0,0,50,60">
                <_inside_expanded_rowpanel rect="0,0,50,25"/><note control.type="edit" rect="10,30,100,20" active="1"/>
            </setTemplate_Expanded_Row1Line></templates>)"));
        LoadList("xml='file://" + Utf8FromWide(m_templates->Path()) + "'", Rows(rowCount));
    }

    std::optional<LayoutFile> m_templates;
};

TEST_F(ListView, ShowsItsDataSortedAndCounted)
{
    LoadList(R"(sort.attrname="name" styles="SORTDESCENDING")", Rows(30));
    EXPECT_EQ(HeaderItem(2, L"caption")->props.text, L"Note");
    EXPECT_FALSE(HeaderItem(2, L"delimeter"));
    EXPECT_TRUE(HeaderItem(0, L"imgsortdown")->is_visible());
    EXPECT_EQ(Text(0) + Text(0, 1) + Text(0, 2), L"1029a");
    EXPECT_EQ(ItemCount(), L"30");
    EXPECT_EQ(HeaderItem(1, L"caption")->rect().left, List().CellItem(0, 1)->find_child(L"celltext")->rect().left);
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

TEST_F(ListView, TakesCaptionsAndDataFromDocuments)
{
    const LayoutFile file(ExpandShortLayout(Rows(2) + "<other><rows><only name='x'/></rows></other>"));
    const std::string path = Utf8FromWide(file.Path());
    LoadList("headers='" + path + "' data_root='file://" + path + "/other/rows'", "");
    EXPECT_EQ(ItemCount() + Text(0), L"1x");
    LoadList("", R"(<rows cell_count="2" row_count="3"/>)");
    EXPECT_EQ(View().DataProvider().GetDataNodeByRowIndex(2).GetName(), L"row 2");
}

TEST_F(ListView, IncompleteLayoutsGiveAnEmptyView)
{
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"", "<data_root><a/></data_root>"},
        {"data_root='missing.xml' sort.column='7'", Headers},
        {"xml='missing.xml'", Rows(3)},
        {"", "<rows><a cell_count='1'/><b cell_count='1'/><c cell_count='1'/></rows>" + Rows(3)},
    };
    for (const char* type : {"listview", "grouplistview"}) {
        for (const auto& [properties, nodes] : cases) {
            LoadList(properties, nodes, type);
            DoubleClick({100, 40});
            for (const char* key : {"Down", "PgDown", "End", "Right", "Return", "Delete"})
                Press(key);
            View().UpdateListView();
            View().hide_column();
            EXPECT_EQ(List().RowCount(), 0) << properties << nodes;
        }
    }
}

TEST_F(ListView, CaptionsSortUnlessTheStyleForbidsIt)
{
    LoadList("", Rows(4));
    Click(InHeader(1));
    EXPECT_EQ(Text(0) + Text(1), L"10011003");
    Click(InHeader(1));
    EXPECT_EQ(Text(0) + Text(1), L"10001002");
    EXPECT_TRUE(HeaderItem(1, L"imgsortdown")->is_visible());
    Click(InHeader(0));
    EXPECT_FALSE(HeaderItem(1, L"imgsortdown")->is_visible());
    EXPECT_TRUE(HeaderItem(0, L"imgsortup")->is_visible());

    LoadList("styles='NOSORTHEADER'", Rows(4));
    Click(InHeader(1));
    EXPECT_EQ(Text(0), L"1000");
    LoadList("styles='NOCOLUMNHEADER,NOSTATUSBAR'", Rows(4));
    EXPECT_EQ(List().get_client_rect().bottom, 320);
}

TEST_F(ListView, ColumnsAreDraggedAndFitted)
{
    LoadList("", Rows(3));
    const LONG width = ColumnWidth(0);
    POINT from = InHeader(0, L"delimeter");
    MouseDown(from);
    MoveTo({from.x + 40, from.y});
    EXPECT_EQ(See().At(from.x + 40, 200), RGB(185, 215, 252));
    Press("Escape");
    MouseUp({from.x + 40, from.y});
    EXPECT_EQ(ColumnWidth(0), width);
    EXPECT_EQ(See().At(from.x + 40, 200), RGB(255, 255, 255));

    Drag(from, {from.x + 40, from.y});
    EXPECT_NEAR(ColumnWidth(0), width + 40, 3);
    EXPECT_EQ(View().HeaderControl().get_items()->front()->get_width(), ColumnWidth(0));

    DoubleClick(InHeader(0, L"delimeter"));
    const ItemPtr caption = HeaderItem(0, L"caption");
    EXPECT_NEAR(caption->get_width(), get_text_extent(caption->props.font, L"Name", nullptr).cx + 2, 2);
}

TEST_F(ListView, FittingTheLastColumnLeavesNoGap)
{
    LoadList("", Rows(3));
    const auto fitLast = [&](const wchar_t* note) {
        for (const int row : {0, 1, 2})
            View().DataProvider().GetDataNodeByRowIndex(row).SetStringAttribute(L"note", note);
        View().UpdateListView();
        ChooseFromMenu(2, L"item_size_to_fit");
        const ItemPtr cell = List().CellItem(0, 2);
        const ItemPtr text = cell->find_child(L"celltext");
        EXPECT_NEAR(cell->rect().right, List().ContentWidth(), 1);
        EXPECT_NEAR(text->get_width(), get_text_extent(text->props.font, note, nullptr).cx + 2, 3);
    };
    fitLast(L"A note longer than the column");
    fitLast(L"Short");
}

TEST_F(ListView, FittingMeasuresRowsOutOfView)
{
    LoadList("", Rows(100));
    View().DataProvider().GetDataNodeByRowIndex(99).SetStringAttribute(L"name", L"A name longer than the others");
    ChooseFromMenu(0, L"item_size_to_fit");
    const ItemPtr text = List().CellItem(99, 0)->find_child(L"celltext");
    EXPECT_NEAR(text->get_width(), get_text_extent(text->props.font, text->props.text, nullptr).cx + 2, 2);
}

TEST_F(ListView, FittingLeavesOutGroupRows)
{
    const std::string rows = "<data_root><g showinrow='1' name='A title that spans all columns'><a name='x'/></g>";
    LoadList("", Headers + rows + "</data_root>", "grouplistview");
    const LONG before = List().CellItem(1, 0)->get_width();
    ChooseFromMenu(0, L"item_size_to_fit");
    EXPECT_LT(List().CellItem(1, 0)->get_width(), before);
}

TEST_F(ListView, TheHeaderMenuSortsAndHidesColumns)
{
    for (const char* type : {"listview", "grouplistview"}) {
        LoadList("", Rows(4), type);
        ChooseFromMenu(1, L"item_sort_ascending");
        EXPECT_EQ(Text(0, 1), L"a");
        ChooseFromMenu(0, L"item_hide_column");
        EXPECT_EQ(HeaderItem(0, L"caption")->props.text + Text(0) + ItemCount(), L"Kinda4");
        EXPECT_TRUE(HeaderItem(0, L"imgsortup")->is_visible());
        ChooseFromMenu(0, L"item_sort_descending");
        EXPECT_EQ(Text(0), L"b");
        ChooseFromMenu(1, L"item_hide_column");
        Click(InHeader(0), Button::Right);
        EXPECT_FALSE(Item(L"item_hide_column")->is_enabled());
        EXPECT_NEAR(Place(L"item_sort_ascending").top, InHeader(0).y, 2);
        Press("Escape");
        EXPECT_FALSE(View().is_popup_visible());
    }
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

TEST_F(ListView, KeysMoveTheCurrentRowAndKeepItInView)
{
    LoadList("", Rows(1000));
    Press("Tab");
    const std::pair<const char*, int> steps[] = {{"Up", 0},     {"Down", 1},   {"PgDown", 11}, {"End", 999},
                                                 {"Down", 999}, {"PgUp", 989}, {"Home", 0},    {"PgUp", 0}};
    for (const auto& [key, row] : steps) {
        Press(key);
        ASSERT_EQ(List().SelectedIndex(), row) << key;
        EXPECT_EQ(Text(row), std::to_wstring(1000 + row));
        EXPECT_EQ(ColorOfRow(row), Highlight) << key;
        EXPECT_LE(List().get_items()->size(), 13U);
    }
    EnableWindow(View().get_hwnd(), FALSE);
    EXPECT_EQ(ColorOfRow(0), RGB(225, 225, 225));
}

TEST_F(ListView, ScrollsByWholeRows)
{
    LoadList("", Rows(100));
    List().SetScrollPos(SB_VERT, 30, true);
    EXPECT_EQ(List().get_scroll_offset().y, 50);
    MoveTo({100, 100});
    TurnWheel({100, 100}, 5);
    EXPECT_EQ(ColorOfRow(20), RGB(222, 241, 255)) << "the row that is now under the pointer";
    EXPECT_EQ(List().get_scroll_offset().y, 17 * 25);
    EXPECT_EQ(Text(26), L"1026");
}

TEST_F(ListView, AScrollBarMovesNoColumnAndCoversNothing)
{
    LoadList("", TwoLines + Rows(4));
    const LONG column = InHeader(1).x;
    EXPECT_FALSE(List().get_scrollbar_item(SB_VERT)->is_visible());
    LoadList("", TwoLines + Rows(50));
    EXPECT_TRUE(List().get_scrollbar_item(SB_VERT)->is_visible());
    EXPECT_EQ(InHeader(1).x, column);
    EXPECT_LE(ShownRow(0)->find_child(L"cmdExpandCollapse")->rect().right, List().get_client_rect().right);

    LoadList("", "<rows cell_count='10'/>" + Rows(50)); // 500 pixels
    Click(OnRow(0));
    Press("End");
    List().SetScrollPos(SB_HORZ, 500, true);
    const POINT offset = List().get_scroll_offset();
    EXPECT_EQ(List().RowRect(49).bottom - offset.y, List().get_client_rect().bottom);
    EXPECT_EQ(List().RowRect(49).right - offset.x, List().get_client_rect().right);
}

TEST_F(ListView, ScrollsSidewaysWhenTheColumnsDoNotFit)
{
    LoadList("", "<rows cell_count='10'/>" + Rows(3)); // 500 pixels
    const auto offset = [this] { return List().get_scroll_offset().x; };
    EXPECT_TRUE(List().get_scrollbar_item(SB_HORZ)->is_visible());
    Click(OnRow(0));
    Press("Right");
    EXPECT_EQ(offset(), 25);
    TurnWheel({100, 100}, 1);
    EXPECT_EQ(offset(), 50);
    EXPECT_EQ(List().CellItem(0, 9)->rect().right - offset(), 450);
    EXPECT_EQ(HeaderItem(9, L"_captionpanel")->rect().right, 450);
    Click(POINT{25, 12});
    EXPECT_EQ(View().SortColumn(), 1);
    Press("Down");
    EXPECT_EQ(offset(), 50);

    View().ClearRows();
    ChooseFromMenu(2, L"item_hide_column");
    EXPECT_FALSE(List().get_scrollbar_item(SB_HORZ)->is_visible());
    EXPECT_EQ(HeaderItem(0, L"_captionpanel")->rect().left, 0);
}

TEST_F(ListView, AButtonThatGetsTheFocusComesIntoView)
{
    LoadList("", "<rows><a cell_count='12'/><b cell_count='1'/></rows>" + Rows(3));
    Click(OnRow(0));
    Press("Right");
    Press("Space");
    EXPECT_LE(InRow(0, L"cmdExpandCollapse").x - List().get_scroll_offset().x, 450);
    EXPECT_EQ(List().ExpandedIndex(), 0);
}

TEST_F(ListView, PaintsOnlyWhatChangesAndMissesNothing)
{
    LoadList("", "<rows cell_count='12'/>" + Rows(100));
    Click(OnRow(3)); // the pointer stays on the rows
    for (const char* key : {"Down", "Right", "PgDown", "Down", "Left", "Up", "End", "PgUp", "Up"}) {
        Press(key);
        EXPECT_FALSE(HasStalePixels()) << key;
    }
    TurnWheel(OnRow(84), -1);
    EXPECT_FALSE(HasStalePixels());

    // Nothing invalidates this row, so it must keep its old text on the screen.
    MoveTo(InHeader(0));
    List().CellItem(84, 0)->find_child(L"celltext")->set_text(L"");
    Press("Down");
    List().Scroll(SB_VERT, SB_LINEUP);
    EXPECT_TRUE(HasStalePixels());
}

TEST_F(ListView, SelectsSeveralRowsWithCtrlAndShift)
{
    LoadList("multiselect='1'", Rows(12));
    Click(OnRow(2));
    EXPECT_EQ(ColorOfRow(2), Highlight) << "also under the pointer";
    ClickWith(true, false, 5);
    EXPECT_EQ(List().SelectedRows(), (Indices{2, 5}));
    EXPECT_EQ(ColorOfRow(2), Highlight);
    ClickWith(true, false, 5);
    EXPECT_EQ(List().SelectedRows(), (Indices{2}));
    Click(OnRow(7));
    ClickWith(false, true, 5);
    EXPECT_EQ(List().SelectedRows(), (Indices{5, 6, 7}));
    ClickWith(false, true, 9);
    EXPECT_EQ(List().SelectedRows(), (Indices{7, 8, 9}));
    Press("Ctrl+A");
    EXPECT_EQ(List().SelectedRows().size(), 12U);

    View().DataProvider().SetDataNode(ParseShortNode("<data><a/><b/></data>"));
    View().StartFill(CZriListCtrl::AllRows);
    EXPECT_EQ(List().SelectedRows(), (Indices{0, 1}));
    EXPECT_EQ(List().SelectedIndex(), 1);
}

TEST_F(ListView, ABurstOfSelectionChangesGivesOneSignal)
{
    LoadList("", Rows(5));
    SignalSpy<int32_t> changes(&View(), L"list_item_selection_changed");
    for (const int row : {1, 2, 3})
        List().SelectRow(row, true);
    ASSERT_TRUE(RunUntil([&] { return changes.count > 0; }));
    EXPECT_EQ(changes.values, Indices{3});
    List().SelectRow(0, true);
    Close(); // with a signal pending
}

TEST_F(ListView, OneRowAtATimeIsExpanded)
{
    LoadList("", TwoLines + Rows(6));
    SignalSpy<int32_t> doubleClicks(&View(), L"list_item_dbl_click");
    Click(InRow(1, L"cmdExpandCollapse"));
    EXPECT_EQ(ShownRow(1)->get_height(), 180);
    EXPECT_TRUE(ShownRow(1)->find_child(L"cmdExpandCollapse")->is_checked());
    EXPECT_EQ(ShownRow(2)->rect().top, 240);
    EXPECT_EQ(Text(1), L"1001");

    DoubleClick(OnRow(0));
    EXPECT_EQ(List().ExpandedIndex(), 0);
    EXPECT_FALSE(ShownRow(1)->find_child(L"cmdExpandCollapse")->is_checked());
    Press("Return");
    EXPECT_EQ(List().ExpandedIndex(), -1);
    EXPECT_EQ(doubleClicks.values, (Indices{0, 0}));
    Press("Right");
    Press("Space");
    EXPECT_EQ(List().ExpandedIndex(), 0);
    View().Refresh();
    EXPECT_EQ(List().ExpandedIndex(), -1);
    EXPECT_EQ(List().SelectedIndex(), 0);

    LoadList("styles='EXPANDONCLICK'", Rows(6));
    Click(OnRow(2));
    EXPECT_EQ(List().ExpandedIndex(), 2);
}

TEST_F(ListView, ButtonsOfARowRaiseSignals)
{
    LoadWithButtons(5);
    SignalSpy<int32_t> edits(&View(), L"list_item_edit");
    SignalSpy<> menus(&View(), L"list_show_context_menu");
    Click(InRow(0, L"btn_menu"));
    EXPECT_EQ(menus.count, 1);
    Click(InRow(3, L"cmdEdit"));
    EXPECT_EQ(edits.values, Indices{3});
    Click(InRow(1, L"cmdDelete"));
    EXPECT_EQ(ItemCount() + Text(1), L"41002");
    List().set_item_state(List().RowItem(1)->find_child(L"cmdDelete"), ZRItemState::disable, true);
    Press("Delete");
    EXPECT_EQ(ItemCount(), L"4");

    ChooseFromMenu(0, L"item_hide_column");
    EXPECT_TRUE(List().CellItem(0, 1)->find_child(L"cmdEdit")) << "a cell keeps its own template";
}

TEST_F(ListView, TheLookOfTheCurrentRowMovesAndAClickedButtonKeepsItsState)
{
    LoadWithButtons(100);
    const auto textColor = [&](int row) { return ShownRow(row)->find_child(L"celltext")->props.color; };
    Click(InRow(1, L"check"));
    EXPECT_EQ(textColor(1), RGB(255, 0, 0));
    Click(OnRow(2));
    EXPECT_EQ(textColor(1), RGB(0, 0, 0));
    EXPECT_EQ(textColor(2), RGB(255, 0, 0));
    EXPECT_EQ(Text(1) + Text(2), L"10011002");
    Press("End");
    Press("Home");
    EXPECT_TRUE(ShownRow(1)->find_child(L"check")->is_checked());
}

TEST_F(ListView, WhatTheUserEntersInARowStaysWithItsData)
{
    LoadWithButtons(100);
    const auto entry = [&](int row) { return ShownRow(row)->find_child(L"entry")->get_window_text(); };
    Click(InRow(2, L"entry"));
    Type(L"typed");
    TurnWheel({100, 100}, 20);
    Type(L"!");
    EXPECT_LE(List().get_items()->size(), 13U) << "the other rows lose their items";
    TurnWheel({100, 100}, -20);
    EXPECT_EQ(entry(2), L"typed!");

    View().Refresh();
    Type(L"?");
    EXPECT_EQ(entry(2), L"typed!?");
    Click(InRow(1, L"check"));
    View().SortBy(0, true);
    EXPECT_EQ(entry(2), L"");
    View().DeleteItem(0);
    TurnWheel({100, 100}, 40);
    EXPECT_EQ(entry(96) + Text(96), L"typed!?1002");
    EXPECT_TRUE(ShownRow(97)->find_child(L"check")->is_checked());

    const HVNodePtr reloaded = View().GetNodeValue().Clone();
    View().SetNodeValue(reloaded);
    TurnWheel({100, 100}, 40);
    EXPECT_EQ(entry(96), L"typed!?");
    View().SetNodeValue(ParseShortNode("<data><other/></data>"));
    EXPECT_EQ(entry(0), L"");
    EXPECT_EQ(List().get_items()->size(), 1U);
}

TEST_F(ListView, TheSelectionFollowsItsEntry)
{
    LoadList("sort.column='0'", Rows(6));
    Click(OnRow(3));
    View().GetNodeValue().AddChild(ParseShortNode("<added name='0999'/>"));
    View().UpdateListView();
    EXPECT_EQ(List().SelectedIndex(), 4);
    Click(InHeader(0));
    EXPECT_EQ(List().SelectedIndex(), 2);
    Press("Delete");
    EXPECT_EQ(Text(1) + Text(2), L"10041002");
    EXPECT_EQ(List().SelectedIndex(), 2) << "the next entry";

    for (const bool isChanged : {false, true}) {
        HVNodePtr reloaded = make_node(L"data");
        reloaded.AddChild(ParseShortNode(isChanged ? "<second name='9'/>" : "<first name='9'/>")); // above
        for (const HVNodePtr& node : View().GetNodeValue().GetChildren()) {
            HVNodePtr entry = node.Clone();
            if (isChanged)
                entry.SetStringAttribute(L"note", L"changed");
            reloaded.AddChild(entry);
        }
        View().SetNodeValue(reloaded);
        EXPECT_EQ(Text(List().SelectedIndex()), L"1002") << isChanged;
    }
}

TEST_F(ListView, DeletingTheLastRowSelectsTheOneAbove)
{
    LoadList("", Rows(30));
    Click(OnRow(0));
    Press("End");
    for (const wchar_t* selected : {L"1028", L"1027"}) {
        Press("Delete");
        EXPECT_EQ(Text(List().SelectedIndex()), selected);
    }
}

TEST_F(ListView, TheSelectionFollowsAnEntryThatASlotMoves)
{
    const std::pair<const wchar_t*, std::function<void()>> actions[] = {
        {L"list_item_dbl_click", [this] { DoubleClick(OnRow(0)); }},
        {L"list_item_dbl_click", [this] { Press("Return"); }},
        {L"onclick", [this] { Click(InRow(0, L"check")); }},
    };
    for (const auto& [signal, act] : actions) {
        LoadWithButtons(4);
        View().SortBy(0, false);
        Click(OnRow(0));
        void* const check = ShownRow(0)->find_child(L"check").get();
        const Reaction rename(signal == std::wstring(L"onclick") ? check : &View(), signal, [this] {
            View().DataProvider().GetDataNodeByRowIndex(0).SetStringAttribute(L"name", L"9999");
            View().UpdateListView();
        });
        act();
        EXPECT_EQ(Text(List().SelectedIndex()), L"9999");
        Press("Delete");
        EXPECT_EQ(Text(0) + Text(2), L"10011003");
    }
}

TEST_F(ListView, TypingGoesOnWhenTheEntryIsLoadedAgain)
{
    LoadWithButtons(3);
    Click(InRow(1, L"entry"));
    Type(L"one");
    const HVNodePtr reloaded = View().GetNodeValue().Clone();
    reloaded.GetChild(L"r1").SetStringAttribute(L"name", L"changed");
    View().SetNodeValue(reloaded);
    Type(L" two");
    EXPECT_EQ(ShownRow(1)->find_child(L"entry")->get_window_text() + L'|' + Text(1), L"one two|changed");
}

TEST_F(ListView, TextsInTheDetailsStayWithTheirEntry)
{
    LoadWithDetails(100);
    const auto note = [&](int row) {
        DoubleClick(OnRow(row));
        const std::wstring text = ShownRow(row)->find_child(L"note")->get_window_text();
        DoubleClick(OnRow(row));
        return text;
    };
    DoubleClick(OnRow(2));
    Click(InRow(2, L"note"));
    Type(L"typed");
    DoubleClick(OnRow(2));
    EXPECT_EQ(note(3) + L'|' + note(2), L"|typed");
    TurnWheel({100, 100}, 20);
    EXPECT_LE(List().get_items()->size(), 14U) << "the other rows lose their items";
    TurnWheel({100, 100}, -20);

    DoubleClick(OnRow(2));
    View().SortBy(0, true);
    TurnWheel({100, 100}, 40);
    EXPECT_EQ(note(97) + L'|' + note(96), L"typed|");
    View().SetNodeValue(View().GetNodeValue().Clone());
    EXPECT_EQ(note(97), L"typed");
}

TEST_F(ListView, TheEndOfTheDetailsMayChangeTheList)
{
    LoadWithDetails(3);
    DoubleClick(OnRow(0));
    const Reaction refresh(ShownRow(0)->find_child(L"note")->window_control.get(), L"free",
                           [this] { View().Refresh(); });
    View().DeleteItem(0);
    EXPECT_EQ(ItemCount() + Text(0), L"21001");
}

TEST_F(ListView, ARefreshDuringAClickDoesNotLoseIt)
{
    LoadWithButtons(5);
    SignalSpy<int32_t> edits(&View(), L"list_item_edit");
    MouseDown(InRow(3, L"cmdEdit"));
    View().Refresh();
    MouseUp(InRow(3, L"cmdEdit"));
    EXPECT_EQ(edits.values, Indices{3});
}

TEST_F(ListView, DeleteRemovesTheRowThatIsShown)
{
    const auto load = [&] {
        LoadList("sort.column='0'", Headers + std::string(R"(<data_root>
                     <z showinrow="1" name="z"><z1 name="z1"/></z><a showinrow="1" name="a"><a1 name="a1"/></a>
                 </data_root>)"),
                 "grouplistview");
    };
    const std::string changes[] = {R"(<z showinrow="1" name="z"><z1 name="new"/></z>)",
                                   R"(<a showinrow="1" name="a"><a1 name="a1"/><a2 name="a2"/></a>)"};
    for (const std::string& change : changes) {
        load();
        EXPECT_TRUE(View().DataProvider().UpdateNode(ParseShortNode(change)));
        Click(OnRow(0));
        Press("Delete");
        EXPECT_EQ(Text(0), L"z") << change;

        load();
        EXPECT_TRUE(View().DataProvider().UpdateNode(ParseShortNode(change)));
        Click(OnRow(2));
        Press("Delete");
        EXPECT_EQ(ItemCount() + Text(0), change[1] == 'z' ? L"2a" : L"3a");
    }
}

TEST_F(ListView, WindowsInRowsFollowTheirRows)
{
    LoadWithButtons(100);
    List().SetScrollPos(SB_VERT, 1000, true);
    RECT place{};
    RECT list{};
    GetWindowRect(ShownRow(42)->find_child(L"hosted")->hwnd, &place);
    GetWindowRect(List().get_hwnd(), &list);
    EXPECT_EQ(place.top - list.top, 50);
}

TEST_F(ListView, AnExpandedTemplateWithoutAPlaceForTheRowChangesNothing)
{
    LoadWithButtons(3);
    EXPECT_FALSE(View().ExpandRow(1));
    EXPECT_EQ(CountLogged(L"ExpandRow() failed: "), 1U);
    EXPECT_EQ(ShownRow(2)->rect().top, 50);
}

TEST_F(ListView, FillsInChunks)
{
    LoadList("", Rows(120));
    const HVNodePtr data = View().GetNodeValue();
    View().ClearRows();
    EXPECT_EQ(ItemCount(), L"");
    View().DataProvider().SetDataNode(data);
    View().StartFill(0);
    RunPending();
    EXPECT_EQ(List().RowCount(), 0);
    View().FillNext(50);
    EXPECT_EQ(ItemCount(), L"50");
    RunPending();
    EXPECT_EQ(ItemCount(), L"120");
}

TEST_F(ListView, AGroupRowShowsItsTextInPlaceOfCells)
{
    LoadList("", Headers + std::string("<data_root><g showinrow='1' name='Group'><a name='x'/></g></data_root>"),
             "grouplistview");
    EXPECT_EQ(Text(0) + Text(1), L"Groupx");
    EXPECT_FALSE(List().CellItem(0, 0)->is_visible());
    EXPECT_TRUE(List().CellItem(1, 0)->is_visible());
    EXPECT_TRUE(std::dynamic_pointer_cast<CZriGroupListView>(View().clone()));
}

class Remover {
public:
    explicit Remover(ItemListPtr items) : m_items(std::move(items))
    {
        m_signalObject.add_slot(make_slot<&Remover::Remove>(L"remove").for_class<Remover>());
    }

private:
    void Remove() { m_items->clear(); }

    ItemListPtr m_items;
    SignalObject m_signalObject{this, L"Remover"};
};

TEST_F(ListView, ASlotMayDestroyTheView)
{
    LoadList("", Rows(3));
    Remover remover(Root().get_items());
    connect_signal(&View(), L"list_item_dbl_click", &remover, L"remove");
    const ControlWeakPtr view = View().weak_from_this();
    DoubleClick(OnRow(1));
    EXPECT_TRUE(view.expired());
}

} // namespace
