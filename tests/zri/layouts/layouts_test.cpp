// Layouts, on plain rectangles. A rectangle is written "x,y wxh".

#include "common/zri/layouts/layout.h"

#include "common/zri/markup/copy_options.h"
#include "tests/zri/support/shortlayout.h"

#include <gtest/gtest.h>

#include <random>

using namespace ZRILibrary;
using namespace layout_flag;

namespace {

struct Box {
    SIZE size{unset_size, unset_size};
    uint16_t flags = 0;
    POINT pos{};
    SIZE min{};
    SIZE max{};
    Margins margins{};
    SIZE span{1, 1};
    const wchar_t* rules = L"";
    bool visible = true;
    bool wraps = false;   // its height follows from its width
    bool shrinks = false; // it takes the width of its content
};

// Content that covers 2000 pixels, and is 50 wide when it can choose.
class Paragraph final : public IContentMeasurer {
    SIZE natural_size(const LayoutItem& record, const RECT& rect) const override
    {
        const LONG width = record.calc_width ? 50 : rect_width(rect);
        return {width, record.calc_height ? height_for_width(record, width) : rect_height(rect)};
    }
    LONG height_for_width(const LayoutItem&, LONG width) const override { return 2000 / std::max(width, 1); }
};

std::string Text(const RECT& rect)
{
    return std::to_string(rect.left) + "," + std::to_string(rect.top) + " " + std::to_string(rect_width(rect)) + "x" +
           std::to_string(rect_height(rect));
}

LayoutListPtr ReadLayout(const std::string& attributes)
{
    return load_layout_list(ParseShortNode("<list " + attributes + "/>"), create_initial_layout());
}

ZRItemLayout BlockOf(const Box& box)
{
    ZRItemLayout block{
        .flags = box.flags, .rect = rect_at(box.pos, box.size), .min = box.min, .max = box.max, .margins = box.margins};
    block.col_span = uint8_t(box.span.cx) & 0xF;
    block.row_span = uint8_t(box.span.cy) & 0xF;
    parse_resizedata(box.rules, block);
    return block;
}

struct Outcome {
    std::string places;
    RECT extent;
};

// The container was designed as 200 x 100.
Outcome Arrange(const Layout& layout, const RECT& area, const std::vector<Box>& boxes)
{
    static const Paragraph paragraph;
    std::vector<ZRItemLayout> blocks;
    blocks.reserve(boxes.size());
    std::vector<LayoutItem> records;
    for (const Box& box : boxes) {
        LayoutItem& record = records.emplace_back(blocks.emplace_back(BlockOf(box)));
        record.visible = box.visible;
        record.calc_height = box.wraps;
        record.calc_width = box.shrinks;
        record.measurer = &paragraph;
    }
    Outcome outcome{.places = {}, .extent = layout.arrange(records, {.rect = area, .designed = {0, 0, 200, 100}})};
    for (const LayoutItem& record : records)
        outcome.places += (outcome.places.empty() ? "" : " | ") + Text(record.rect);
    return outcome;
}

struct Case {
    const char* what;
    const char* attributes;
    std::vector<Box> boxes;
    const char* places;
    RECT area{0, 0, 300, 100};
};

void Check(const std::vector<Case>& cases)
{
    for (const Case& each : cases) {
        const LayoutListPtr layout = ReadLayout(each.attributes);
        EXPECT_EQ(Arrange(*layout, each.area, each.boxes).places, each.places) << each.what;
        EXPECT_EQ(Arrange(*layout->clone(), each.area, each.boxes).places, each.places) << each.what << ", cloned";
    }
}

// clang-format off
TEST(Layouts, FollowTheContainerByResizeRules)
{
    Check({
        {"positions count from the container", "", {{.size{10, 10}, .pos{5, 6}}}, "25,36 10x10", {20, 30, 220, 130}},
        {"half of the growth, cut", "", {{.size{10, 10}, .rules = L"SizeX%50,MoveY"}}, "0,20 60x10", {0, 0, 301, 120}},
        {"percentages are bytes", "", {{.size{10, 10}, .rules = L"SizeX%300"}, {.size{10, 10}, .rules = L"MoveX%150"}},
         "0,0 54x10 | 100,0 10x10"},
        {"the maximum wins", "", {{.size{10, 10}, .min{90, 0}, .max{40, 0}, .rules = L"SizeX"}}, "0,0 40x10"},
        {"margins are no shrinkage", R"(layout.margins="10,10,10,10")", {{.size{180, 80}, .rules = L"SizeX,SizeY"}},
         "10,10 280x80"},
        {"unknown rules", "", {{.size{10, 10}, .rules = L"sizex,SizeX%1%2"}}, "0,0 10x10"},
    });
}

TEST(Layouts, Align)
{
    Check({
        {"to the far side", "", {{.size{100, 20}, .flags = right | bottom, .margins{10, 10, 10, 10}}}, "190,70 100x20"},
        {"centred", "", {{.size{100, 20}, .flags = center}}, "100,40 100x20"},
        {"no size fills", "", {{.margins{1, 2, 3, 4}}}, "1,2 296x94"},
        {"an own position stays", "", {{.size{10, 10}, .flags = right, .pos{0, 5}}}, "0,5 10x10"},
        {"hidden: placed, not limited", "", {{.max{50, 50}, .visible = false}, {.max{50, 50}}}, "0,0 300x100 | 0,0 50x50"},
        {"again after measuring", "", {{.size{10, 10}, .flags = right, .shrinks = true}}, "250,0 50x10"},
        {"an empty type has no align layout", R"(layout.type="")", {{.size{10, 10}, .flags = right}}, "0,0 10x10"},
    });
}

TEST(Layouts, RowsAndColumns)
{
    const char* row = R"(layout.type="row")";
    const char* column = R"(layout.type="column" layout.spacing="0")";
    Check({
        {"the remainder goes to the last", row, {{}, {}, {}}, "0,0 94x100 | 102,0 95x100 | 205,0 95x100"},
        {"fixed and flexible", row, {{.size{50, 20}}, {}, {.size{30, 20}, .flags = vcenter}},
         "0,0 50x20 | 58,0 204x100 | 270,40 30x20"},
        {"stretch factors", R"(layout.type="row" layout.spacing="0" layout.stretch="1,2")", {{}, {}},
         "0,0 100x100 | 100,0 200x100"},
        {"limits of flexible tracks", R"(layout.type="row" layout.spacing="0")", {{.min{200, 0}}, {.max{20, 0}}, {}},
         "0,0 200x100 | 200,0 20x100 | 220,0 80x100"},
        {"hidden items leave no gap", column, {{.size{9, 30}, .visible = false}, {.size{9, 30}}}, "0,0 9x30 | 0,0 9x30"},
        {"too little room squeezes nothing", column, {{.size{9, 80}}, {.size{9, 80}}}, "0,0 9x80 | 0,80 9x80"},
        {"heights follow widths", column, {{.size{-1, 1}, .wraps = true}, {}}, "0,0 100x20 | 0,20 100x80", {0, 0, 100, 100}},
    });
}

TEST(Layouts, Grids)
{
    const char* twoColumns = R"(layout.type="grid" layout.cols="2")";
    const Box cell{.size{100, 20}};
    Check({
        {"spare width goes to the last column", twoColumns, {cell, {.size{100, 20}, .flags = right}, cell},
         "0,0 100x20 | 200,0 100x20 | 0,28 100x20"},
        {"a column span", R"(layout.type="grid")", {{.size{100, 20}, .span{2, 1}}, cell}, "0,0 100x20 | 100,0 100x20"},
        {"a row span", twoColumns, {{.size{100, -1}, .span{1, 2}}, cell, cell, cell},
         "0,0 100x48 | 108,0 100x20 | 108,28 100x20 | 0,56 100x20"},
        {"a full table", R"(layout.type="grid" layout.cols="2" layout.rows="1")", {cell, cell, cell},
         "0,0 100x20 | 108,0 100x20 | 0,0 100x20"},
        {"any negative limit is none", R"(layout.type="grid" layout.cols="-2" layout.rows="-7")", {cell, cell},
         "0,0 100x20 | 108,0 100x20"},
        {"no columns", R"(layout.type="grid" layout.cols="0")", {cell, cell}, "0,0 100x20 | 0,0 100x20"},
    });
}

TEST(Layouts, Dock)
{
    const char* dock = R"(layout.type="dock")";
    Check({
        {"strips and the rest", dock, {{.size{-1, 30}, .flags = top}, {.size{50, -1}, .flags = left},
                                       {.size{-1, 10}, .flags = bottom}, {.size{40, -1}, .flags = right}, {}},
         "0,0 300x30 | 0,30 50x70 | 50,90 250x10 | 260,30 40x60 | 50,30 210x60"},
        {"nothing is left after filling", dock, {{.flags = fill}, {}}, "0,0 300x100 | 300,100 0x0"},
        {"the fill-free area ignores a corner", dock, {{.size{50, 30}, .flags = left | top}, {.size{-1, 20}, .flags = fill_free},
                                                       {.size{-1, 20}}},
         "0,0 50x30 | 0,30 300x20 | 50,50 250x20"},
    });
}

TEST(Layouts, Flow)
{
    const char* down = R"(layout.type="flow")";
    const Box tile{.size{120, 40}};
    Check({
        {"wraps into columns", down, {tile, {.size{130, 40}}, tile}, "0,0 120x40 | 0,48 130x40 | 138,0 120x40"},
        {"wraps into rows", R"(layout.type="flow" layout.flags="2")", {tile, tile, tile}, "0,0 120x40 | 128,0 120x40 | 0,48 120x40"},
        {"without wrapping", R"(layout.type="flow" layout.flow.options="none" layout.spacing="0")", {tile, tile, tile},
         "0,0 120x40 | 0,40 120x40 | 0,80 120x40"},
        {"a tall first item", down, {{.size{10, 500}}}, "0,0 10x500"},
        {"the last takes the rest", down, {{.size{-1, 1}, .wraps = true}, {}}, "0,0 100x20 | 0,28 100x72", {0, 0, 100, 100}},
        {"no direction", R"(layout.type="flow" layout.direction="up")", {tile, tile}, "0,0 120x40 | 0,0 120x40"},
    });
}
// clang-format on

TEST(Layouts, ReportTheExtentOfTheirItems)
{
    const LayoutListPtr column = ReadLayout(R"(layout.type="column" layout.margins="5,5,5,5")");
    EXPECT_EQ(Text(Arrange(*column, {0, 0, 300, 100}, {{.size{20, 80}}, {.size{40, 80}}}).extent), "5,5 40x168");
    EXPECT_EQ(Text(Arrange(*column, {0, 0, 300, 100}, {}).extent), "5,5 290x90");
}

TEST(Layouts, AreReadFromAndWrittenToNodes)
{
    const LayoutListPtr list =
        ReadLayout(R"(layout.type="grid, row,other,flow" layout.cols="3" layout.row_stretch="1,-2"
        layout.spacing="4" layout.direction="left_to_right" layout.flags="0x10" layout.animation.type="pos,size"
        layout.animation.trigger="change" layout.animation.recursive="0")");
    ASSERT_EQ(list->layouts().size(), 5U);
    EXPECT_EQ(list->animation_type(), CopyOption::pos | CopyOption::size);
    EXPECT_EQ(list->animation_trigger(), animate_on_change);
    EXPECT_FALSE(list->animation_recursive());
    EXPECT_TRUE(ReadLayout(R"(layout.animation.recursive="yes")")->animation_recursive()) << "no number";

    HVNodePtr node = ParseShortNode("<list/>");
    for (const LayoutPtr& layout : list->layouts())
        layout->write(node);
    std::wstring written;
    for (const std::wstring& name : node.GetAttributeNames())
        written += name + L"=" + node.GetStringAttribute(name) + L" ";
    EXPECT_EQ(written, L"layout.cols=3 layout.direction=left_to_right layout.flags=0x10 layout.row_stretch=1,-2 "
                       L"layout.spacing=4 ");
}

TEST(Layouts, ShareNothingWithTheirClones)
{
    const LayoutListPtr original = ReadLayout(R"(layout.type="row")");
    const LayoutPtr copy = original->clone();
    copy->set_spacing(3);
    EXPECT_EQ(copy->get_spacing(), 3);
    EXPECT_EQ(original->get_spacing(), 8);
}

// Most useful under the undefined-behaviour sanitizer.
TEST(Layouts, StayInRangeWithAbsurdNumbers)
{
    std::mt19937 random(1);
    const auto length = [&] { return std::array{-1'000'000, -1, 0, 1, 1'000'000}[random() % 5]; };
    std::vector<Box> boxes(3000);
    for (const char* kind :
         {"absolute,size,move", "row", "column", "grid", "flow", "dock", "align", "row,column,dock,flow"}) {
        for (const char* stretch : {"", "2000000000,2000000000,-2000000000", "1000000,-999999"}) {
            for (Box& box : boxes) {
                box = {.size{length(), length()},
                       .flags = uint16_t(random() % 8 ? random() & ~0xFU : random()),
                       .min{length(), length()},
                       .max{length(), length()},
                       .span{LONG(random() % 16), LONG(random() % 16)},
                       .wraps = random() % 4 == 0};
            }
            const LayoutListPtr layout =
                ReadLayout(std::string(R"(layout.spacing="65535" layout.cols="7" layout.type=")") + kind +
                           R"(" layout.stretch=")" + stretch + '"');
            const RECT extent = Arrange(*layout, {0, 0, 1'000'000, 1'000'000}, boxes).extent;
            for (const LONG edge : {extent.left, extent.top, extent.right, extent.bottom})
                EXPECT_LE(std::abs(edge), coordinate_limit) << kind;
        }
    }
}

} // namespace
