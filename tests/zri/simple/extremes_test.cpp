// Extreme values and incomplete layouts. Overflows and divisions by zero show under the sanitizers.

#include "common/errorhandling/errorhandling.h"
#include "tests/zri/simple/simplefixture.h"

using namespace ZRILibrary;

namespace {

const std::string Max = "'2147483647'";
const std::string Min = "'-2147483648'";

struct Case {
    std::string type;
    std::string properties;
    int64_t afterLowest; // the value after INT32_MIN has been set
    int64_t afterHighest;
    std::string content = {};
};

std::string Panes(const std::string& attributes)
{
    return "<a " + attributes + "/><splitter_handle rect='100,0,4,40'/><b rect='104,0,96,40' " + attributes + "/>";
}

const Case Cases[] = {
    {"slider", "orientation='1' min_value='5' max_value='5'", 5, 5},
    {"slider", "orientation='1' min_value='9' max_value='2' notch_step='0'", 9, 9},
    {"slider", "orientation='1' show_buttons='1' max_value='2000000000' notch_step=" + Max, 0, 2'000'000'000},
    {"slider", "orientation='1' min_value=" + Min + " max_value=" + Max + " notch_step=" + Min, INT32_MIN, INT32_MAX},
    {"slider", "orientation='1' min_value='2147483640' notch_step='7' max_value=" + Max, INT32_MAX - 7, INT32_MAX},
    {"slider", "orientation='7' max_value='3' thumb_size=" + Max + " value=" + Max, 0, 3},
    {"slider", "max_value='3' thumb_size='0' show_buttons='1' value=" + Min, 0, 3},
    {"slider", "min_value=" + Max + " max_value=" + Min, INT32_MAX, INT32_MAX},
    {"progressbar", "min_value='5' max_value='5'", 5, 5},
    {"progressbar", "min_value='9' max_value='2' value='4'", 2, 2},
    {"progressbar", "min_value=" + Min + " max_value=" + Max, INT32_MIN, INT32_MAX},
    {"spin_edit", "step='0'", INT32_MIN, INT32_MAX},
    {"spin_edit", "step=" + Min + " value='9223372036854775807'", INT32_MIN, INT32_MAX},
    {"spin_edit", "step=" + Max + " value='-9223372036854775808'", INT32_MIN, INT32_MAX},
    {"spin_edit", "value='3'", 0, 0, "<up_button/>"}, // its own items are replaced
    {"single_item_view", "state=" + Min, 0, 0, "<a loader.count='40'/>"},
    {"single_item_view", "state='-1'", 0, 0},
    {"datetime_picker", "style_flags=" + Max + " format=''", 0, 0},
    {"splitter", "", 0, 0, Panes("splitter.item.min_size=" + Max)},
    {"splitter", "", 0, 0, Panes("splitter.item.min_size=" + Min + " width=" + Max)},
    {"splitter", "orientation='0'", 0, 0, "<splitter_handle/><splitter_handle_2/>"},
};

const char* const Sizes[] = {"rect='0,0,200,40'", "rect='1,1,0,0'", "rect='0,0,1,1'", "rect='0,0,5000,3'"};

class Extremes : public SimpleFixture {
protected:
    void UseEverywhere()
    {
        for (const POINT point : {POINT{5, 5}, POINT{101, 20}, POINT{195, 5}, POINT{195, 35}}) {
            Click(point);
            Press("Escape"); // closes the picker's calendar
            Drag(point, {30000, 30000});
            Drag(point, {-30000, -30000});
        }
        Root().change_kbd_focus(Item(L"it"));
        for (const char* const key : {"End", "Right", "Left", "Home", "Left", "Right"})
            Press(key);
    }

    void ExpectInside(const std::wstring& part)
    {
        const ItemPtr item = Item(L"it")->find_child(part);
        if (!item || !item->is_visible())
            return;
        EXPECT_GE(item->rect().left, Item(L"track")->rect().left);
        EXPECT_LE(item->rect().left, Item(L"track")->rect().right);
        EXPECT_LE(item->rect().top, Item(L"track")->rect().bottom);
    }
};

TEST_F(Extremes, LeaveEveryControlUsable)
{
    for (const Case& each : Cases) {
        for (const char* const size : Sizes) {
            SCOPED_TRACE(each.type + " " + each.properties + " " + size);
            ASSERT_NO_THROW(LoadControl(each.type, size, each.properties, each.content));
            UseEverywhere();
            for (const auto& [set, expected] :
                 {std::pair{INT32_MIN, each.afterLowest}, {INT32_MAX, each.afterHighest}}) {
                Call(L"SetIntValue", set);
                EXPECT_EQ(Value(), expected);
                ExpectInside(L"thumb");
                ExpectInside(L"progress");
            }
        }
    }
}

TEST_F(Extremes, ASpinEditStopsAtTheLimitsOf64Bits)
{
    LoadControl("spin_edit", "rect='0,0,200,24'", "step='5'");
    for (const auto& [button, limit] : {std::pair{L"up_button", INT64_MAX}, {L"down_button", INT64_MIN}}) {
        It().SetInt64Value(limit - limit % 3);
        Click(button);
        EXPECT_EQ(It().GetInt64Value(), limit);
    }
}

TEST_F(Extremes, ATileBoardTakesATileWithAnyCells)
{
    for (const std::string& config :
         {std::string("cell_size='7'"), std::string("cell_size='1,1' spacing='1'"), "spacing=" + Min, "spacing=" + Max,
          "cell_width=" + Max + " cell_height=" + Min, std::string("cell_size='0,-4' spacing='5'")}) {
        for (const std::string size : {"20,20", "1000000,1000000"}) {
            SCOPED_TRACE(config + " " + size);
            Load("<layout><new drag='copy' rect='320,10," + size +
                 "'/><it control.type='tile_board' rect='0,0,60,60'><control.props><config draw_grid='1' " + config +
                 "/></control.props></it></layout>");
            Drag({321, 11}, {40, 40});
            EXPECT_LE(It().get_items()->size(), 1u);
            MouseDown({321, 11});
            for (const POINT point : {POINT{322, 11}, POINT{321, 11}, POINT{322, 11}, POINT{10, 10}})
                MoveTo(point);
            MouseUp({10, 10});
            EXPECT_GE(It().get_items()->size(), 1u);
        }
    }
}

TEST_F(Extremes, AControlWithoutItsNamedItemsDoesNotLoad)
{
    for (const char* const type : {"slider", "progressbar"})
        EXPECT_THROW(LoadControl(type, "", "", "<track/>"), HRX) << type;
}

} // namespace
