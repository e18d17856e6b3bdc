// The life cycle of a control, its work on items, and the slots that every layout can use.

#include "common/zri/graphics/fonts.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_utils.h"
#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;
using zri::signals::emit_signal;

namespace {

using Text = std::wstring;

class Gauge : public ZriControl {
public:
    ControlPtr clone() override { return clone_as<Gauge>(); }
    using ZriControl::load_layout_file;

    void SetIntValue(int32_t value) override { values.push_back(std::to_wstring(value)); }
    void SetStringValue(const Text& value) override { values.push_back(value); }
    void link_clicked(const Text& url) override { values.push_back(url); }

    std::vector<Text> values;
};

class GaugeWindow : public ZriRootWindowBaseImpl {
    ControlPtr create_child_control(const Text& type, const HVNodePtr& node) override
    {
        return type == L"gauge" ? std::make_shared<Gauge>() : ZriRootWindowBaseImpl::create_child_control(type, node);
    }
};

class Control : public LayoutFixture {
protected:
    template <class... Arguments>
    void Call(const wchar_t* slot, const Arguments&... arguments)
    {
        EXPECT_EQ(emit_signal(static_cast<ZriControlBase*>(&Root()), slot, arguments...), 0);
    }

    Text VisibleChildren(const ZRItemList& list) const
    {
        Text names;
        for (const ItemPtr& item : list)
            names += item->is_visible() ? item->name : L"";
        return names;
    }

    ItemPtr MakeItem(std::string_view node) { return Root().make_loader()->load_item_from_node(ParseShortNode(node)); }
};

TEST_F(Control, MergesPropertiesAndHandsOutCopies)
{
    ZriControl control;
    control.set_properties({});
    EXPECT_FALSE(control.get_control_props());

    control.create_storage(ParseShortNode(R"(<props n="control.props" kept="1" changed="1"/>)"));
    control.set_properties(ParseShortNode(R"(<other changed="2"><child/></other>)"));
    control.get_control_props().SetLongAttribute(L"kept", 9);

    const HVNodePtr props = control.get_control_props();
    EXPECT_EQ(get_int_attribute(props, L"kept"), 1);
    EXPECT_EQ(get_int_attribute(props, L"changed"), 2);
    EXPECT_TRUE(props.GetChild(L"child"));
}

TEST_F(Control, ClonesItsClassNamePropertiesAndContext)
{
    Gauge gauge;
    gauge.set_name(L"gauge");
    gauge.set_properties(ParseShortNode(R"(<props max="7"/>)"));
    gauge.get_load_context().documentPath = L"gauge.xml";

    const ControlPtr copy = gauge.clone();
    EXPECT_TRUE(std::dynamic_pointer_cast<Gauge>(copy));
    EXPECT_EQ(copy->name(), L"gauge");
    EXPECT_EQ(get_int_attribute(copy->get_control_props(), L"max"), 7);
    EXPECT_EQ(copy->get_load_context().documentPath, L"gauge.xml");
}

TEST_F(Control, LeavesNoConnectionToTheNextObjectAtItsAddress)
{
    std::optional<ZriControlBase> control(std::in_place);
    const SignalSpy<> inits(&*control, L"init");
    control.emplace();
    control->on_init();
    EXPECT_EQ(inits.count, 0);
}

TEST_F(Control, KeepsARectangleAndIsFreedOnlyWhenInitialised)
{
    ZriControl control;
    const SignalSpy<> inits(&control, L"init");
    const SignalSpy<> frees(&control, L"free");
    control.get_items()->add_new_item(L"item");
    control.set_rect({1, 2, 31, 42}, true);
    EXPECT_EQ(control.get_rect().right, 0);
    EXPECT_FALSE(control.on_free());

    EXPECT_TRUE(control.on_init());
    control.set_rect({1, 2, 31, 42}, true);
    EXPECT_EQ(control.get_client_rect().bottom, 40);
    EXPECT_TRUE(control.on_free());
    EXPECT_FALSE(control.on_free());
    EXPECT_TRUE(control.get_items()->empty());
    EXPECT_EQ(inits.count, 1);
    EXPECT_EQ(frees.count, 1);
}

TEST_F(Control, HasScrollBarsWhenItIsAWindowUnlessItsPropertiesDecide)
{
    Load(R"(<layout>
        <window control.type="zri_child_window"/>
        <plain control.type="zri_control"/>
        <bare_window control.type="zri_child_window"><props n="control.props" scrollbars="0"/></bare_window>
        <scrolling control.type="zri_control"><props n="control.props" scrollbars="1"/></scrolling>
    </layout>)");
    EXPECT_TRUE(ControlAt(L"window").get_scrollbar_layer());
    EXPECT_FALSE(ControlAt(L"plain").get_scrollbar_layer());
    EXPECT_FALSE(ControlAt(L"bare_window").get_scrollbar_layer());
    EXPECT_TRUE(ControlAt(L"scrolling").get_scrollbar_layer());
}

TEST_F(Control, LoadsItsOwnLayoutFileAndBecomesItsDefaultTarget)
{
    const LayoutFile file(ExpandShortLayout(R"(
        <layout layout.type="row"><link customdata=" a.example&#10;"><onclick action="link_item_clicked"/></link></layout>
        <templates><notch/></templates>)"));
    const auto gauge = std::make_shared<Gauge>();
    EXPECT_TRUE(gauge->load_layout_file(file.Path())->get_node(L"\\templates\\notch"));

    const ItemPtr link = gauge->find_item_by_path(L"link");
    ASSERT_TRUE(link);
    emit_item_signal(link.get(), L"onclick", link);
    EXPECT_EQ(gauge->values, std::vector<Text>{L"a.example"});
    EXPECT_THROW(gauge->load_layout_file(L"no_such_layout.xml"), HRX);
    EXPECT_EQ(gauge.use_count(), 1);
}

TEST_F(Control, AppliesTheStatesOfTheLayoutOnceWhenInitialised)
{
    Load(R"(<layout><box class="shape" rect="0,0,20,20" color="#FF0000" pressed="1">
        <onclick color="#00FF00" copy_options="color"/>
        <on_item_checked action="item_add_sub_item"><params t="string,item" value="log"><item/></params></on_item_checked>
    </box><log/></layout>)");
    EXPECT_TRUE(Item(L"box")->is_checked());
    EXPECT_EQ(See().At(5, 5), RGB(0, 255, 0));
    EXPECT_EQ(Item(L"log")->child_count(), 1U);
}

TEST_F(Control, ResizesATextOnlyOnRequest)
{
    Load(R"(<layout><label class="text" rect="0,0,30,20" color="#000000" value="a"/></layout>)");
    Root().set_item_text_at(L"label", L"a much longer text than before");
    EXPECT_EQ(Item(L"label")->get_width(), 30);
    Root().set_item_text_at(L"label", L"a much longer text than before", true);
    EXPECT_GT(Item(L"label")->get_width(), 100);
    EXPECT_FALSE(Item(L"label")->calc_width);

    Root().set_item_text_at(L"missing", L"lost");
    EXPECT_EQ(CountLogged(L"find_item_by_path failed - 'missing'"), 1U);
}

TEST_F(Control, LoadsFurtherItemsOnce)
{
    Load(R"(<layout><pages rect="0,0,100,100"/></layout>)");
    const HVNodePtr request = ParseShortNode(R"(<params target_item="pages">
        <page control.type="zri_child_window" size="50,50"><dot class="shape" size="10,10" color="#FF0000"/></page>
        <onclick action="close_popup"/>
    </params>)");
    Call(L"load_items", request);
    Call(L"load_items", request);
    RunPending();
    EXPECT_EQ(Item(L"pages")->child_count(), 1U);
    EXPECT_EQ(See().At(5, 5), RGB(255, 0, 0));
}

TEST_F(Control, SwitchesPagesAndTakesTheFocusFromThem)
{
    Load(R"(<layout><body><a><button active="1"/></a><b visible="0"/><c/></body><footer active="1"/></layout>)");
    const SignalSpy<ItemPtr> changes(&Root(), L"sub_items_visibility_changed");
    const ZRItemList& pages = *Item(L"body")->children;

    Call(L"item_set_focus", Text(L"footer"), false);
    Call(L"item_show_sub_item", Text(L"body"), Text(L"b"), false);
    EXPECT_EQ(VisibleChildren(pages), L"abc");
    EXPECT_EQ(Root().get_focus_item(), Item(L"footer"));

    Call(L"set_kbd_focus", Text(L"button"), false);
    Call(L"item_show_sub_item_and_hide_others", Text(L"body"), Text(L"b"));
    EXPECT_EQ(VisibleChildren(pages), L"b");
    EXPECT_FALSE(Root().get_focus_item());

    Call(L"item_hide_sub_items", Text(L"body"));
    EXPECT_EQ(VisibleChildren(pages), L"");

    Call(L"item_hide_sub_items", Text(L"missing"));
    Call(L"item_show_sub_item_and_hide_others", Text(), Text(L"footer"));
    EXPECT_EQ(VisibleChildren(*Root().get_items()), L"footer");
    Call(L"item_show_item_and_hide_others", Text(L"body"));
    EXPECT_EQ(VisibleChildren(*Root().get_items()), L"body");
    EXPECT_EQ(changes.values, (std::vector<ItemPtr>{Item(L"body"), Item(L"body"), Item(L"body"), nullptr}));
}

TEST_F(Control, SetsStatesByNameAndByNumber)
{
    Load(R"(<layout layout.type="column" layout.spacing="0"><first size="10,30"/><second size="10,30"/></layout>)");
    const ItemPtr first = Item(L"first");
    for (const wchar_t* refused : {L"Visible", L"visible,disable", L""}) {
        Call(L"item_set_string_state", Text(L"first"), Text(refused), false);
        EXPECT_TRUE(first->is_visible());
    }
    Call(L"item_set_string_state", Text(L"first"), Text(L"visible"), false);
    EXPECT_EQ(Place(L"second").top, 0);

    Call(L"set_slot_target_item", Text(L"first"));
    Call(L"target_item_set_state", 10);
    EXPECT_EQ(first->state, 0);
    Call(L"target_item_set_state", 256 + 8);
    Call(L"item_set_int_state", Text(L"first"), 256 + 2);
    EXPECT_EQ(first->state, ZRItemState::visible | ZRItemState::disable);
}

TEST_F(Control, AppliesAStateTemplateWithItsPressedLook)
{
    Load(R"(<layout><box class="shape" rect="0,0,20,20" color="#FF0000">
        <onclick color="#00FF00" copy_options="color"/>
    </box></layout>)");
    for (const bool pressed : {true, true, false}) {
        Call(L"item_set_state", Text(L"box"), MakeItem(pressed ? R"(<state pressed="1"/>)" : "<state/>"));
        EXPECT_EQ(Item(L"box")->is_checked(), pressed);
        EXPECT_EQ(See().At(5, 5), pressed ? RGB(0, 255, 0) : RGB(255, 0, 0));
    }
}

TEST_F(Control, IsNotHostedByAnItemOfItsOwn)
{
    Load(R"(<layout><host control.type="zri_control" rect="0,0,50,50"><panel><inner size="9,9"/></panel></host>
            </layout>)");
    Call(L"item_set_state", Text(L"inner"), Item(L"host"));
    EXPECT_FALSE(Item(L"inner")->window_control);
    EXPECT_EQ(CountLogged(L"'inner' cannot host the control"), 1U);
}

TEST_F(Control, LogsAFailingSlotOfItsBaseUnderTheBase)
{
    ZriControl control; // it has no window for the message box
    const HVNodePtr dialog = ParseShortNode(R"(<dialog template="/absent"/>)");
    EXPECT_EQ(emit_signal(static_cast<ZriControlBase*>(&control), L"show_dialog", dialog), 0);
    EXPECT_EQ(CountLogged(L"MethodCaller<class ZRILibrary::ZriControlBase,long,class HVNodePtr const &>::call_method "
                          L"failed: "),
              1U);
}

TEST_F(Control, WritesNumbersAndFontSizes)
{
    Load(R"(<layout><label class="text" font_name="Segoe UI" font_size="10" font_bold="700"/></layout>)");
    const ItemPtr label = Item(L"label");
    Call(L"item_set_value", Text(L"label"), -1);
    EXPECT_EQ(label->props.text, L"18446744073709551615");
    Call(L"item_set_item_font_size", Text(L"label"), 9);
    EXPECT_EQ(get_item_font(label).height, 9);

    Call(L"set_slot_target_item", Text(L"label"));
    Call(L"target_item_set_int_value", -1);
    Call(L"target_item_set_font_size", 9);
    EXPECT_EQ(get_item_font(label).height, -12);
    EXPECT_EQ(get_item_font(label).weight, 700);

    Call(L"set_slot_target_item", Text(L"missing"));
    Call(L"target_item_set_value", 5);
    EXPECT_EQ(label->props.text, L"-1");
}

TEST_F(Control, TakesACopyOfItsOwnItem)
{
    Load(R"(<layout><panel rect="0,0,100,100"><view control.type="zri_child_window" rect="10,10,50,50"/></panel>
            </layout>)");
    const ItemPtr view = Item(L"panel/view");
    view->window_control->add_sub_item(Item(L"panel"));
    Root().update_layout(true);
    EXPECT_TRUE(view->has_window());
    EXPECT_FALSE(view->children->back()->child_at(0)->has_window());
}

TEST_F(Control, AddsCopiesThatAreInactiveAndUnconnected)
{
    Load(R"(<layout><list rect="0,0,100,100"/></layout>)");
    const ItemPtr row = MakeItem(R"(<row active="1"/>)");
    const SignalSpy<> clicks(row.get(), L"onclick");
    Call(L"item_add_sub_item", Text(L"list"), row);
    Call(L"add_sub_item", row);
    for (const ItemPtr& copy : {Item(L"list/row"), Root().get_items()->back()}) {
        EXPECT_NE(copy, row);
        EXPECT_FALSE(copy->is_active());
        emit_signal(copy.get(), L"onclick");
    }
    EXPECT_EQ(clicks.count, 0);

    Call(L"item_clear_sub_items", Text(L"list"));
    EXPECT_FALSE(Item(L"list")->has_children());
    Call(L"clear_sub_items");
    EXPECT_TRUE(Root().get_items()->empty());
}

TEST_F(Control, ForwardsValuesAndSignalsToTheTargetsControl)
{
    Load(R"(<layout><gauge control.type="gauge"/><plain/></layout>)", std::make_shared<GaugeWindow>());
    for (const wchar_t* target : {L"gauge", L"plain"}) {
        Call(L"set_slot_target_item", Text(target));
        Call(L"target_item_control_set_int_value", 5);
        Call(L"target_item_control_set_string_value", Text(L"six"));
        Call(L"target_item_control_invoke_signal",
             ParseShortNode(R"(<call action="SetIntValue"><params t="int" value="7"/></call>)"));
    }
    EXPECT_EQ(ControlAt<Gauge>(L"gauge").values, (std::vector<Text>{L"5", L"six", L"7"}));
}

TEST_F(Control, ScrollsThroughItsSlots)
{
    Load(R"(<layout><view control.type="zri_child_window" rect="0,0,100,100"><tall size="20,500"/></view></layout>)");
    ZriControlBase& view = ControlAt(L"view");
    emit_signal(&view, L"update_scrollbars");
    emit_signal(&view, L"set_scroll_pos", SB_VERT, 50);
    EXPECT_EQ(view.get_scroll_offset().y, 50);
    emit_signal(&view, L"scroll_to_end", SB_VERT);
    EXPECT_EQ(view.get_scroll_offset().y, 400);
}

} // namespace
