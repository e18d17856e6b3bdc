// The keyboard focus, and keys that click items.

#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;

namespace {

class Keyboard : public LayoutFixture {
protected:
    // The name of the focused item after each key; "-" for none.
    std::wstring FocusAfter(std::initializer_list<const char*> keys)
    {
        std::wstring names;
        for (const char* key : keys) {
            Press(key);
            const ItemPtr focused = Root().get_focus_item();
            names += focused ? focused->name : L"-";
        }
        return names;
    }
};

TEST_F(Keyboard, TabVisitsTheUsableItemsInTheirOrderAndWraps)
{
    Load(R"(<layout>
        <a active="1"/><hidden visible="0"><x active="1"/></hidden><y active="1" disable="1"/>
        <group><b active="1"/><z/></group><c active="1"/>
    </layout>)");
    SignalSpy<ItemPtr> lost(&Root(), L"item_lost_focus");
    SignalSpy<ItemPtr> got(Item(L"b").get(), L"on_got_focus");
    EXPECT_EQ(FocusAfter({"Tab", "Tab"}), L"ab");
    EXPECT_EQ(lost.values, std::vector{Item(L"b")}); // it names the item that gets the focus
    EXPECT_EQ(got.count, 1);
    EXPECT_EQ(FocusAfter({"Tab", "Tab", "Shift+Tab", "Shift+Tab", "Ctrl+Tab"}), L"cacbb");
    Click(POINT{300, 200});
    EXPECT_FALSE(Root().get_focus_item());
}

TEST_F(Keyboard, TabFollowsThePairsOfTheLayout)
{
    Load(R"(<layout>
        <a active="1"/><group><b active="1"/><c active="1"/></group><d active="1"/><e active="1"/><p/><q/>
    </layout>)");
    Root().get_load_context().tabOrder = {{L"missing", L"d"}, {L"d", L"group"}, {L"group", L"a"}, {L"a", L"e"}};
    EXPECT_EQ(FocusAfter({"Tab", "Tab", "Tab", "Tab", "Tab", "Shift+Tab"}), L"dbcaea");

    // A circle of items that take no focus ends in the order of the tree.
    Root().get_load_context().tabOrder = {{L"a", L"p"}, {L"p", L"q"}, {L"q", L"p"}};
    EXPECT_EQ(FocusAfter({"Tab"}), L"a");
}

TEST_F(Keyboard, ArrowsMoveWithinRowsAndColumns)
{
    Load(R"(<layout><grid rect="0,0,100,100" arrow_keys_container="1">
        <a rect="0,0,50,50" active="1"/><b rect="50,0,50,50" active="1"/>
        <c rect="0,50,50,50" active="1"/><d rect="50,50,50,50" active="1"/>
    </grid></layout>)");
    EXPECT_EQ(FocusAfter({"Down", "Right", "Right", "Down", "Down", "Left", "Up", "End", "Home"}), L"abbddcada");
}

TEST_F(Keyboard, EnterClicksTheFocusedButtonOrElseTheDefaultOne)
{
    Load(R"(<layout>
        <cancel active="1" key="141"><label/></cancel><ok active="1" key="13"/><help active="1" key="240"/>
        <hidden visible="0"><other key="13"/></hidden>
    </layout>)");
    SignalSpy<> cancel(Item(L"label").get(), L"onclick");
    SignalSpy<> ok(Item(L"ok").get(), L"onclick");
    SignalSpy<> help(Item(L"help").get(), L"onclick");
    SignalSpy<> other(Item(L"other").get(), L"onclick");
    const auto clicks = [&] { return std::array{cancel.count, ok.count, help.count, other.count}; };

    FocusAfter({"Return", "Space", "F1"});
    EXPECT_EQ(clicks(), (std::array{0, 1, 0, 0}));
    FocusAfter({"Tab", "Return", "Space", "Ctrl+Return"});
    EXPECT_EQ(clicks(), (std::array{2, 1, 0, 0}));
    FocusAfter({"Tab", "Return", "Tab", "F1"});
    EXPECT_EQ(clicks(), (std::array{2, 2, 1, 0}));
}

TEST_F(Keyboard, EnterDoesNotClickAButtonWhosePanelIsHiddenOrDisabled)
{
    Load(R"(<layout><panel><button active="1"/></panel></layout>)");
    SignalSpy<> clicks(Item(L"button").get(), L"onclick");
    FocusAfter({"Tab", "Return"});
    ASSERT_EQ(clicks.count, 1);

    Root().set_item_visible_by_path(L"panel", false);
    FocusAfter({"Return"});
    EXPECT_EQ(clicks.count, 1);
    Root().set_item_visible_by_path(L"panel", true);
    Root().set_item_state_by_path(L"panel", ZRItemState::disable, true);
    FocusAfter({"Return", "Space"});
    EXPECT_EQ(clicks.count, 1);
}

TEST_F(Keyboard, AHeldKeyClicksOnce)
{
    Load(R"(<layout><ok active="1" key="13"/></layout>)");
    SignalSpy<> clicks(Item(L"ok").get(), L"onclick");
    const auto repeat = [&](WPARAM key) {
        constexpr LPARAM keyWasDown = LPARAM(1) << 30;
        PostMessageW(Root().get_hwnd(), WM_KEYDOWN, key, keyWasDown);
        RunPending();
    };
    Press("Return");
    repeat(VK_RETURN);
    repeat(VK_TAB); // moving the focus does repeat
    Press("Space");
    repeat(VK_SPACE);
    EXPECT_EQ(clicks.count, 2);
}

TEST_F(Keyboard, AHostedWindowLearnsOfTheFocusInsideIt)
{
    Load(R"(<layout>
        <pane rect="0,0,100,100" control.type="zri_child_window"><a rect="0,0,20,20" active="1"/></pane><b active="1"/>
    </layout>)");
    ZriControlBase& pane = ControlAt(L"pane");
    SignalSpy<> got(&pane, L"got_focus");
    SignalSpy<> lost(&pane, L"lost_focus");

    ASSERT_EQ(FocusAfter({"Tab"}), L"a");
    EXPECT_EQ(pane.get_focus_item(), Item(L"a"));
    EXPECT_EQ(GetFocus(), pane.get_hwnd());
    ASSERT_EQ(FocusAfter({"Tab"}), L"b");
    EXPECT_FALSE(pane.get_focus_item());
    EXPECT_EQ(GetFocus(), Root().get_hwnd());
    EXPECT_EQ(std::pair(got.count, lost.count), std::pair(1, 1));
}

} // namespace
