// The parts of a list view that need no window: columns, selection and data providers.

#include "common/zri/controls/zrilistview/grouplvdataprovider.h"
#include "common/zri/controls/zrilistview/lvcore.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;
using ListData = LayoutFixture;
using Shares = std::vector<double>;

Shares SharesOf(const ListViewColumnSet& columns)
{
    Shares shares;
    for (const ZRItemLayout& column : columns.Columns())
        shares.push_back(to_percent(column.size_x));
    return shares;
}

std::wstring RowNames(const IZriDataProvider& provider)
{
    std::wstring names;
    for (int32_t row = 0; row < provider.GetRowCount(); ++row)
        names += provider.GetDataNodeByRowIndex(row).GetName();
    return names;
}

TEST_F(ListData, SharesOfALineAddUpToAHundred)
{
    const std::pair<CellShares, Shares> cases[] = {
        {{}, {33, 33, 34}},
        {{{1, from_percent(50)}}, {33, 50, 17}},
        {{{0, from_percent(80)}, {1, from_percent(80)}}, {80, 20, 0}},
    };
    for (const auto& [overrides, expected] : cases) {
        ListViewColumnSet columns;
        columns.Build(ListViewLayout({3}), overrides);
        EXPECT_EQ(SharesOf(columns), expected);
    }
}

TEST_F(ListData, EveryLineEndsAtTheWidthOfTheWidest)
{
    ListViewColumnSet columns;
    columns.SetMetrics({.cellWidths = {40, 40, 100}, .lineHeight = 20});
    columns.Build(ListViewLayout({2, 2}), {});
    EXPECT_EQ(columns.RowWidth(), 150);
    EXPECT_EQ(columns.Columns()[1].rect.right, 150);
    EXPECT_EQ(columns.Columns()[3].rect.left, 100);
    EXPECT_EQ(columns.Columns()[3].rect.top, 20);
}

TEST_F(ListData, ResizingMovesWidthBetweenNeighbours)
{
    ListViewColumnSet columns;
    columns.Build(ListViewLayout({3}), {});
    columns.Resize(0, 20, 150);
    columns.Resize(0, 20, 100);
    EXPECT_EQ(SharesOf(columns), (Shares{33, 33, 34})) << "there is no width to share";
    columns.Resize(0, 20, 350);
    EXPECT_EQ(SharesOf(columns), (Shares{43, 23, 34}));
    EXPECT_EQ(to_percent(columns.Columns()[1].move_x), 43);
    columns.Resize(0, 500, 350);
    EXPECT_EQ(SharesOf(columns), (Shares{65, 1, 34}));
    columns.Resize(0, -500, 350);
    EXPECT_EQ(SharesOf(columns), (Shares{1, 65, 34}));
}

TEST_F(ListData, ReadsRowsAndStyles)
{
    ListViewLayout layout;
    CellShares shares;
    row_cell_layout(
        ParseShortNode(R"(<rows><a cell_sizex="2500,50"/><b cell_count="1"/><c cell_sizex="[200|0]"/></rows>)"), layout,
        shares);
    EXPECT_EQ(layout, ListViewLayout({2, 1, 2}));
    EXPECT_EQ(shares, (CellShares{{0, 2}, {1, 32767}, {2, 65535}, {3, 0}}));
    layout.SetCellCount(7);
    EXPECT_EQ(layout, ListViewLayout({4, 1, 2}));
    layout.SetCellCount(3);
    EXPECT_EQ(layout, ListViewLayout({3}));

    uint32_t flags = 1;
    EXPECT_FALSE(list_view_style_names(L"unknown", flags));
    EXPECT_TRUE(list_view_style_names(L"NOSTATUSBAR 16", flags));
    EXPECT_EQ(flags, 0x410U);
}

TEST_F(ListData, ABackslashSortsBeforeEveryOtherCharacter)
{
    EXPECT_EQ(ComparePaths(L"a\\z", L"a b"), -1);
    EXPECT_EQ(ComparePaths(L"a b", L"a\\z"), 1);
    EXPECT_EQ(ComparePaths(L"a", L"a\\z"), -1);
    EXPECT_EQ(ComparePaths(L"a", L"A"), 1);
    EXPECT_EQ(ComparePaths(L"a\\x", L"a\\y", 2), 0);
}

TEST_F(ListData, CaptionsNameTheCells)
{
    CListViewDataProvider provider;
    provider.SetCaptions(ParseShortNode(R"(<headers><A attrname="a" showimg="1"/><B attrname="b" hidden="1"/>
                                                    <C attrname="c" displayname="Third"/><D attrname="d"/></headers>)"));
    EXPECT_EQ(provider.FindColumn(L"c"), -1);
    provider.SetColumnCount(2);
    EXPECT_EQ(provider.FindColumn(L"c"), 1);
    EXPECT_EQ(provider.FindColumn(L"b"), -1);
    EXPECT_EQ(provider.GetCaptionCount(true), 3);
    EXPECT_EQ(provider.GetCaptionCount(false), 4);
    EXPECT_EQ(provider.GetDefaultCaptions().size(), 2U);
    EXPECT_EQ(provider.GetCaptionText(0) + provider.GetCaptionText(1) + provider.GetCaptionText(9), L"AThird");

    const HVNodePtr row = ParseShortNode(R"(<row a="1" a_imgname="a.png" c_imgname="c.png"/>)");
    EXPECT_EQ(provider.GetCellData(0, row).image, L"a.png");
    EXPECT_EQ(provider.GetCellData(1, row).image, L"");
    EXPECT_EQ(provider.GetCellData(0, nullptr).text, L"");
}

TEST_F(ListData, FlatRowsAreSortedChangedAndFound)
{
    CListViewDataProvider provider;
    EXPECT_FALSE(provider.AddNode(make_node(L"a")));
    provider.SetCaptions(ParseShortNode(R"(<headers><X attrname="x"/><Y attrname="y"/></headers>)"));
    provider.SetDataNode(ParseShortNode(R"(<data><a x="b" y="2"/><b x="A" y="2"/><c x="B" y="1"/></data>)"));
    EXPECT_TRUE(provider.Sort(1, false));
    EXPECT_TRUE(provider.Sort(0, false));
    EXPECT_TRUE(provider.Sort(0, true));
    EXPECT_FALSE(provider.Sort(0, true));
    EXPECT_EQ(RowNames(provider), L"cab");
    EXPECT_FALSE(provider.GetDataNodeByRowIndex(3));

    EXPECT_FALSE(provider.HasEqualNode(ParseShortNode(R"(<b x="A" y="2"/>)")));
    EXPECT_TRUE(provider.HasEqualNode(ParseShortNode(R"(<new x="a" y="2"/>)")));
    EXPECT_FALSE(provider.UpdateNode(make_node(L"missing")));
    EXPECT_TRUE(provider.UpdateNode(ParseShortNode(R"(<a z="1"><child/></a>)")));
    EXPECT_EQ(provider.FindEqualNode(ParseShortNode(R"(<any z="1"><child/></any>)")).GetName(), L"a");
    EXPECT_EQ(RowNames(provider), L"cab");

    EXPECT_TRUE(provider.AddNode(make_node(L"d")));
    EXPECT_TRUE(provider.RemoveNode(make_node(L"b")));
    EXPECT_EQ(RowNames(provider), L"cad") << "the order stays";
}

TEST_F(ListData, GroupedRowsStayUnderTheirParents)
{
    CGroupListViewDataProvider provider;
    provider.SetCaptions(ParseShortNode(R"(<h showinrow.attrname="title"><X attrname="x"/><Y attrname="y"/></h>)"));
    provider.SetDataNode(ParseShortNode(R"(<data><A showinrow="1" title="2" y="1"><p x="2" y="1"/><B x="1" y="2"/></A>
                                                 <B showinrow="1" title="1" y="2"><p/></B></data>)"));
    EXPECT_EQ(provider.GetDataNodeBySortRowIndexWithLevel(2, 0).GetName(), L"A");
    EXPECT_EQ(provider.GetDataNodeBySortRowIndexWithLevel(2, 1).GetName(), L"B");
    EXPECT_FALSE(provider.GetDataNodeBySortRowIndexWithLevel(3, 1));
    EXPECT_EQ(provider.FindRowByName(L"B"), 3);
    EXPECT_EQ(provider.FindRowByName(L"p"), 1);

    provider.Sort(1, true);
    EXPECT_EQ(RowNames(provider), L"ABpBp") << "groups are equal in every column but the first";
    provider.Sort(0, false);
    EXPECT_EQ(RowNames(provider), L"BpABp");
    provider.RemoveNode(provider.GetDataNodeByRowIndex(3));
    EXPECT_EQ(RowNames(provider), L"BpAp") << "the namesake at the top stays";
    provider.UpdateNode(ParseShortNode("<B><q/><r/></B>"));
    EXPECT_EQ(RowNames(provider), L"BqrAp");
    provider.AddNode(ParseShortNode("<C><s><t/></s></C>"));
    EXPECT_EQ(RowNames(provider), L"BqrApCst");
    EXPECT_EQ(provider.GetDataNodeBySortRowIndexWithLevel(7, 0).GetName(), L"C");
    provider.SetDataNode(nullptr);
    EXPECT_EQ(provider.GetRowCount(), 0);
}

} // namespace
