#include "common/zri/app/window_relations.h"
#include "common/zri/controls/combobox/combobox.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/windows/popups.h"
#include "common/zri/zri_loader.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;
using zri::signals::emit_signal;
using Texts = std::vector<std::wstring>;

const std::string Fruit = R"(values="[a:Apple|b:Banana|c:Cherry]" )";
const std::string ReadOnly = R"(readonly="1" )";
const std::string Checkable = R"(checkable="1" )";

Texts ListOf(const HVNodePtr& node, const wchar_t* name)
{
    Texts texts;
    node.GetStringListAttribute(name, texts);
    return texts;
}

class Combobox : public LayoutFixture {
protected:
    void LoadBox(const std::string& properties, const std::string& attributes = "")
    {
        Load(R"(<layout><box rect="20,20,200,32" control.type="combobox" )" + attributes + "><control.props " +
             properties + R"(/></box><next class="shape" rect="300,20,40,32" active="1"/></layout>)");
    }
    void LoadNumbers(int count, const std::string& properties)
    {
        LoadBox(properties);
        for (int number = 0; number < count; ++number)
            Box().AddItem(std::to_wstring(number));
    }

    CZriCombobox& Box() const { return ControlAt<CZriCombobox>(L"box"); }
    std::wstring Text() const { return Box().GetStringValue(); }
    bool IsOpen() const { return Box().is_popup_visible(); }
    void Open() { Click(L"box/button"); }

    RECT ListOnScreen() const
    {
        RECT rect{};
        GetWindowRect(Box().get_popup_hwnd(), &rect);
        return rect;
    }
    // Separators lie between the rows.
    ItemPtr CheckBox(size_t row) const { return Item(L"border/content")->child_at(2 * row)->find_child(L"checkbox"); }
    POINT RowPoint(int row) const { return FromClient(Box().get_popup_hwnd(), {60, 18 + 35 * row}); }
};

TEST(ComboboxValues, AreReadFromAListOrFromAChild)
{
    const ComboboxChoices expected{{L"1", L"One"}, {L"One", L"One"}, {L"2", L"Two"},
                                   {L"3", L"ab"},  {L"4", L""},      {L"\"5:x\"", L"\"5:x\""}};
    EXPECT_EQ(parse_values(ParseShortNode(R"(<p values='[1:One|One|2:"Two"|3:a:b|4:|"5:x"]'/>)")), expected);
    EXPECT_EQ(parse_values(ParseShortNode(R"(<p><values s="Seven" e="Eight"/></p>)")),
              (ComboboxChoices{{L"e", L"Eight"}, {L"s", L"Seven"}}));
    EXPECT_TRUE(parse_values(ParseShortNode("<p/>")).empty());
}

TEST_F(Combobox, OnlyACheckableOneDropsDuplicateIds)
{
    for (const auto& [mode, first] : {std::pair{Checkable, L"B"}, {ReadOnly, L"A"}}) {
        LoadBox(mode + R"(values="[a:A|b:B|a:C]")");
        Box().SetIntValue(0);
        EXPECT_EQ(Text(), first);
    }
}

TEST_F(Combobox, AClickOnARowPicksItAndCloses)
{
    for (const std::string& mode : {ReadOnly, std::string()}) {
        LoadBox(Fruit + mode);
        const SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
        Open();
        ASSERT_TRUE(IsOpen());
        EXPECT_FALSE(CheckBox(0)->find_child(L"check")->is_visible());
        Click(RowPoint(1));
        EXPECT_FALSE(IsOpen());
        EXPECT_EQ(changes.values, Texts{L"Banana"});
        EXPECT_EQ(Box().GetIntValue(), 1);

        Open();
        Open(); // closes, and does not open it again
        EXPECT_FALSE(IsOpen());
        EXPECT_EQ(Text(), L"Banana");
    }
    Type(L"s");
    EXPECT_EQ(Text(), L"Bananas");
    EXPECT_EQ(Box().GetIntValue(), -1);
    EXPECT_TRUE(LoggedErrors().empty());
}

TEST_F(Combobox, WorksByKeyboardAlone)
{
    for (const std::string& mode : {ReadOnly, std::string()}) {
        LoadBox(Fruit + mode);
        for (const char* key : {"Tab", "F4", "Down", "Down", "Return"})
            Press(key);
        EXPECT_EQ(Text(), L"Banana") << mode;
        for (const char* closer : {"Escape", "F4", "Ctrl+Return"}) {
            Press("Ctrl+Down");
            ASSERT_TRUE(IsOpen()) << mode << closer;
            Press("Down");
            Press(closer);
            EXPECT_FALSE(IsOpen());
            EXPECT_EQ(Text(), L"Banana");
        }
        Press("Tab");
        EXPECT_EQ(Root().get_focus_item(), Item(mode == ReadOnly ? L"next" : L"button"));
    }
}

TEST_F(Combobox, AReadOnlyOneShowsItsPlaceholderAfterDelete)
{
    LoadBox(Fruit + ReadOnly + R"(value="Apple" placeholder_text="Choose")");
    const SignalSpy<std::wstring> changes(&Box(), L"string_value_changed");
    Box().SetText(L"Apple");
    EXPECT_FALSE(Item(L"placeholder_text")->is_visible());
    for (const char* key : {"Tab", "Delete", "Delete"})
        Press(key);
    EXPECT_EQ(changes.values, Texts{L""});
    EXPECT_TRUE(Item(L"placeholder_text")->is_visible());
    const Screenshot before = See();
    emit_signal<std::wstring>(&Box(), L"SetPlaceholderText", L"Pick one");
    RunPending();
    EXPECT_NE(See(), before);
}

TEST_F(Combobox, CompletesFromItsChoicesAndKeepsTypedTextOverTheList)
{
    LoadBox(Fruit + R"(auto_complete="1")");
    emit_signal<std::wstring, std::wstring>(&Box(), L"AddItem", L"Date", L"d");
    Press("Tab");
    Type(L"Ch");
    EXPECT_EQ(Text(), L"Cherry");
    Box().Clear();
    Type(L"D");
    EXPECT_EQ(get_string_attribute(Box().GetNodeValue(), L"current_id"), L"d");

    Box().Clear();
    Type(L"Kiw");
    Press("F4");
    Click(L"next");
    Type(L"i");
    EXPECT_EQ(Text(), L"Kiwi");

    emit_signal(&Box(), L"RemoveAllItems");
    Box().Clear();
    Type(L"Ch");
    Open();
    EXPECT_EQ(Text(), L"Ch");
    EXPECT_FALSE(IsOpen());
}

TEST_F(Combobox, TheTextFollowsTheCheckMarks)
{
    for (const std::string& mode : {ReadOnly, std::string()}) {
        LoadBox(Fruit + Checkable + mode + R"(value="Cherry")");
        Open();
        EXPECT_TRUE(CheckBox(2)->is_checked());
        Click(RowPoint(0));
        EXPECT_EQ(Text(), L"Apple, Cherry");
        Click(RowPoint(2));
        EXPECT_EQ(Text(), L"Apple");
        const POINT mark{RowPoint(2).x - 43, RowPoint(2).y - 4};
        Click(L"cmd_SelectAll");
        const COLORREF checked = See().At(mark.x, mark.y);
        EXPECT_EQ(Text(), L"Apple, Banana, Cherry");
        Click(L"cmd_DeselectAll");
        EXPECT_NE(See().At(mark.x, mark.y), checked);
        EXPECT_EQ(Text(), L"");
        for (const char* key : {"End", "Space", "Escape"})
            Press(key);
        EXPECT_FALSE(IsOpen());
        EXPECT_EQ(Text(), L"Cherry");
    }
}

TEST_F(Combobox, ACheckableSelectionSurvivesItsOwnNode)
{
    LoadBox(Fruit + Checkable + R"(value=" Banana ,, Cherry,Kiwi")");
    const HVNodePtr node = Box().GetNodeValue();
    EXPECT_EQ(get_string_attribute(node, L"current_id"), L"b");
    EXPECT_EQ(ListOf(node, L"selected_ids"), (Texts{L"b", L"c", L"Kiwi"}));
    EXPECT_EQ(ListOf(node, L"selected_values"), (Texts{L"Banana", L"Cherry", L"Kiwi"}));
    EXPECT_EQ(get_string_attribute(node.GetChild(L"values"), L"c"), L"Cherry");

    Box().Clear();
    Box().SetNodeValue(node);
    EXPECT_EQ(Text(), L"Banana, Cherry, Kiwi");
    Box().SetText(L"");
    EXPECT_TRUE(Box().GetNodeValue().GetAttributeNames().empty());
    Box().SetText(L"Apple, "); // as while typing
    EXPECT_EQ(get_string_attribute(Box().GetNodeValue(), L"current_id"), L"a");
}

TEST_F(Combobox, AValueIsReadBackAsItWasWritten)
{
    const std::string people = R"(values="[2:Smith, John|10:Smith|1:Doe, Jane]" )";
    for (const std::string& mode : {std::string(), ReadOnly, Checkable, ReadOnly + Checkable}) {
        LoadBox(people + mode);
        const bool checkable = mode.find(Checkable) != mode.npos;
        for (const auto& [text, ids] : {std::pair{L"Smith, John", Texts{L"2"}},
                                        {L"Kiwi", {L"Kiwi"}},
                                        {L"Smith, Doe, Jane", {L"10", L"1"}},
                                        {L"Smith, John, Kiwi", {L"2", L"Kiwi"}}}) {
            if (ids.size() > 1 && !checkable)
                continue;
            Box().SetText(text);
            const HVNodePtr node = Box().GetNodeValue();
            EXPECT_EQ(ListOf(node, L"selected_ids"), ids) << mode;
            Box().Clear();
            Box().SetNodeValue(node);
            EXPECT_EQ(Text(), text) << mode;
            EXPECT_EQ(ListOf(Box().GetNodeValue(), L"selected_ids"), ids) << mode;
        }
    }
}

TEST_F(Combobox, ATextThatIsSetChecksItsRows)
{
    LoadBox(Fruit + ReadOnly + Checkable + R"(value="Apple")");
    Box().SetStringValue(L"Banana, Cherry");
    Open();
    EXPECT_EQ(Text(), L"Banana, Cherry");
}

TEST_F(Combobox, ANodeSelectsByIdsOrByTexts)
{
    LoadBox(Fruit + ReadOnly);
    const SignalSpy<HVNodePtr> nodes(&Box(), L"node_value_changed");
    Box().SetNodeValue(nullptr);
    EXPECT_EQ(nodes.count, 0);
    for (const auto& [node, text] : {std::pair{R"(<v selected_ids="[b|z]"/>)", L"Banana"},
                                     {R"(<v current_id="z"/>)", L"Banana"},
                                     {R"(<v selected_values="[X|Y]"/>)", L"X, Y"},
                                     {R"(<v selected_ids="[b]" current_id="c"/>)", L"Cherry"},
                                     {R"(<v selected_ids="[b]"><values a="Other"/></v>)", L"Apple"}}) {
        Box().SetNodeValue(ParseShortNode(node));
        EXPECT_EQ(Text(), text) << node;
    }
    Box().SetIntValue(-1);
    Box().SetIntValue(3);
    Box().SetNodeValue(nullptr);
    EXPECT_EQ(Text(), L"Apple");
    ASSERT_EQ(nodes.count, 6);
    EXPECT_FALSE(nodes.values.back());
}

TEST_F(Combobox, EscapeDoesNotCommitButClosingDoes)
{
    LoadBox(Fruit + ReadOnly);
    Box().SetNodeValue(ParseShortNode(R"(<v note="kept"/>)"));
    Open();
    Press("Escape");
    EXPECT_TRUE(Box().GetNodeValue().HasAttribute(L"note"));
    EXPECT_EQ(Box().close_popup(), 0);
    Open();
    EXPECT_EQ(Box().close_popup(), 1);
    EXPECT_FALSE(Box().GetNodeValue().HasAttribute(L"note"));
}

TEST_F(Combobox, TheListIsAsHighAsItsRowsUpToALimit)
{
    for (const auto& [count, properties, width, height] : {std::tuple{1, ReadOnly, 200, 36},
                                                           {1, Checkable, 200, 76},
                                                           {3, R"(dropdown_width="120")", 120, 106},
                                                           {10, ReadOnly, 200, 282}}) {
        LoadNumbers(count, properties);
        Open();
        EXPECT_EQ(rect_width(ListOnScreen()), width) << properties;
        EXPECT_EQ(rect_height(ListOnScreen()), height) << properties;
        EXPECT_EQ(FromClient(Box().get_popup_hwnd(), {}).y, Place(L"box").bottom);
        EXPECT_EQ(ControlAt(L"border/content").get_scrollbar_item(SB_VERT)->is_visible(), count == 10) << properties;
    }
}

TEST_F(Combobox, ALongListScrollsByWheelKeysAndBar)
{
    LoadNumbers(40, ReadOnly);
    Open();
    TurnWheel(RowPoint(0), 200);
    Click(RowPoint(7));
    EXPECT_EQ(Text(), L"39");

    Open();
    Press("End");
    Click(RowPoint(6));
    EXPECT_EQ(Text(), L"38");

    Open();
    const POINT thumb = FromClient(Box().get_popup_hwnd(), {192, 30});
    Drag(thumb, {thumb.x, thumb.y + 240});
    ASSERT_TRUE(IsOpen());
    Click(RowPoint(5));
    EXPECT_EQ(Text(), L"37");
}

TEST_F(Combobox, TheListStaysOnTheScreen)
{
    LoadNumbers(10, R"(dropdown_width="360")");
    const RECT screen = get_monitor_rect(Root().get_hwnd(), true);
    for (const POINT corner : {POINT{screen.left, screen.bottom - 100}, {screen.right - 100, screen.top}}) {
        SetWindowPos(Root().get_hwnd(), nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
        Box().ShowDropDown();
        const RECT list = ListOnScreen();
        EXPECT_GE(list.left, screen.left);
        EXPECT_LE(list.right, screen.right);
        EXPECT_GE(list.top, screen.top);
        EXPECT_LE(list.bottom, screen.bottom);
        Box().close_popup();
    }
}

TEST_F(Combobox, TheListFollowsAScrolledPage)
{
    Load(R"(<layout><page rect="0,0,300,200" clip="1"><control t="zri_control" scrollbars="1"/>
                <box rect="20,150,200,32" control.type="combobox"><control.props values="[A]" readonly="1"/></box>
                <filler rect="0,600,10,10"/>
            </page></layout>)");
    ControlAt(L"page").SetScrollOffset(0, 100);
    Open();
    ASSERT_TRUE(IsOpen());
    EXPECT_EQ(FromClient(Box().get_popup_hwnd(), {}).y, 82);
}

TEST_F(Combobox, ADisabledOneIsGreyAndTakesNoInput)
{
    for (const std::string& mode : {ReadOnly, std::string()}) {
        LoadBox(Fruit + mode, R"(disable="1")");
        EXPECT_EQ(See().At(60, 20), RGB(192, 192, 192));
        Open();
        Click(L"box");
        Type(L"x");
        Press("Tab");
        Press("F4");
        EXPECT_FALSE(IsOpen());
        EXPECT_EQ(Text(), L"");
    }
}

TEST_F(Combobox, WithoutChoicesItExchangesItsNodeWithTheCallersPopup)
{
    struct NodePopup : ZriPopupWindowControl {
        HVNodePtr GetNodeValue() override { return value; }
        void SetNodeValue(const HVNodePtr& node) override { value = node; }
        HVNodePtr value;
    };
    LoadBox(ReadOnly + R"(value="Old")");
    const auto control = std::make_shared<NodePopup>();
    const ItemPtr popup = ZRItem::make_named();
    popup->set_layout_size({100, 50});
    popup->window_control = control;

    emit_signal(&Box(), L"ShowDropDown", popup);
    ASSERT_TRUE(IsOpen());
    EXPECT_EQ(ListOf(control->value, L"selected_values"), Texts{L"Old"});
    control->value = ParseShortNode(R"(<v selected_values="[New]"/>)");
    Click(L"next");
    EXPECT_EQ(Text(), L"New");
}

TEST_F(Combobox, ACopyHasItsOwnListAndText)
{
    LoadBox(Fruit + ReadOnly);
    const ItemPtr original = Root().make_loader()->load_item_from_node(ParseShortNode(
        R"(<copy rect="20,100,200,32" control.type="combobox"><control.props readonly="1" values="[Apple]"/></copy>)"));
    const ItemPtr copy = Root().get_items()->insert_clone(original);
    Root().init_item(copy);
    Root().update_layout(true);
    Click(L"copy");
    EXPECT_FALSE(IsOpen());
    Press("Down");
    Press("Return");
    EXPECT_EQ(copy->window_control->GetStringValue(), L"Apple");
    EXPECT_EQ(Text(), L"");
}

TEST_F(Combobox, CopiesOfOneInUseAreIndependent)
{
    for (const std::string& mode : {ReadOnly, std::string()}) {
        LoadBox(Fruit + mode);
        Box().SetText(L"Cherry");
        std::vector<ItemPtr> boxes{Item(L"box")};
        for (const LONG top : {200, 240}) {
            boxes.push_back(Root().get_items()->insert_clone(boxes.front()));
            boxes.back()->name = L"copy" + std::to_wstring(top);
            boxes.back()->set_layout_rect({20, top, 220, top + 32});
        }
        Root().init_item(boxes[1]);
        Root().init_item(boxes[2]);
        Root().update_layout(true);
        EXPECT_EQ(boxes[1]->window_control->GetStringValue(), L"Cherry");
        EXPECT_EQ(boxes[1]->find_child(L"text")->is_visible(), mode == ReadOnly);

        for (const ItemPtr& clicked : boxes) {
            Click(clicked->name + L"/button");
            for (const ItemPtr& box : boxes)
                EXPECT_EQ(box->window_control->is_popup_visible(), box == clicked) << mode;
            Press("Escape");
        }
    }
}

TEST_F(Combobox, ASlotMayRemoveItWhileARowIsClicked)
{
    LoadBox(Fruit + ReadOnly);
    const std::weak_ptr<ZriControlBase> box = Box().weak_from_this();
    connect_signal(&Box(), L"string_value_changed", &Root(), L"clear_sub_items");
    Open();
    Click(RowPoint(0));
    EXPECT_TRUE(box.expired());
}

} // namespace
