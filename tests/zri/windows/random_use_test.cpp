// Random input on windows, popups, dialogs and drags, while slots take away what is being handled. The sanitizers are
// the judge, with a few things that must hold after any use.

#include "common/zri/zri_loader.h"
#include "tests/zri/windows/windowfixture.h"

#include <random>

using namespace ZRILibrary;

namespace {

constexpr const char* Layout = R"(<layout>
    <a class="shape" color="#FF0000" rect="0,0,100,80" active="1" drag="move"><onhover color="#00FF00"/></a>
    <tip class="text" value="A text that is much too long for it" flags="32768" rect="0,80,100,80"/>
    <list control.type="zri_child_window" rect="100,0,150,160" layout.type="column">
        <b class="shape" size="100,70" active="1" drag="move" drop="insert"/>
        <c class="shape" size="100,70" active="1" drag="copy" drop="add"/>
        <nested control.type="zri_child_window" size="200,70" active="1"><d active="1" drop="add"/></nested>
    </list>
    <host control.type="root_zri_control" rect="250,0,150,160"><p n="control.props" scrollbars="1"/>
        <e class="shape" rect="0,0,200,300" active="1" drag="move"><onclick color="#0000FF"/></e>
    </host>
</layout>)";

class RandomUse : public LayoutFixture {
protected:
    size_t Below(size_t limit) { return m_random() % limit; }
    POINT AnyPoint() { return {LONG(Below(420)) - 10, LONG(Below(240)) - 10}; }

    ItemPtr AnyItem()
    {
        const std::vector<ItemPtr> items = Root().get_items()->collect({});
        return items.empty() ? nullptr : items[Below(items.size())];
    }

    // The root window, a hosted control, or the open popup.
    ControlPtr AnyControl()
    {
        const ItemPtr item = Below(3) ? AnyItem() : Root().get_popup_item();
        return item && item->window_control ? item->window_control : Root().shared_from_this();
    }

    ItemPtr MakePopup(const std::string& tag)
    {
        return Root().make_loader()->load_item_from_node(
            ParseShortNode(R"(<popup size="160,120" control.type=")" + tag +
                           R"("><ok class="shape" rect="0,0,160,50" onclick="action:popup_accept"/></popup>)"));
    }

    void Reload()
    {
        Root().load_layout(m_file.Path());
        for (const ItemPtr& item : Root().get_items()->collect({})) {
            for (const wchar_t* const signal :
                 {L"onhover", L"onhoverleave", L"onbeforeclick", L"onclick", L"onclickrevoked", L"oncontextmenu",
                  L"on_got_focus", L"on_lost_focus"}) {
                m_reactions.emplace_back(item.get(), signal, [this] { React(); });
                SignalBatch(item.get(), signal).set_signal_options(false, true, 0);
            }
        }
    }

    void React()
    {
        constexpr int deepestNesting = 3; // a reaction raises signals too
        if (m_nesting == deepestNesting || Below(m_nesting ? 2 : 6))
            return;
        ++m_nesting;
        const ItemPtr item = AnyItem();
        const std::function<void()> reactions[] = {
            [&] { Reload(); },
            [&] { Root().set_item_visible_state(item, Below(2)); },
            [&] { Root().set_item_state(item, ZRItemState::disable, Below(2)); },
            [&] { Root().get_items()->remove(item); },
            [&] { DestroyWindow(item ? item->hwnd : nullptr); },
            [&] { AnyControl()->show_context_menu(MakePopup("zri_popup_window")); },
            [&] { AnyControl()->show_popup(MakePopup("zri_modal_popup_window")); },
            [&] { AnyControl()->show_dialog(MakePopup(Below(2) ? "zri_dialog" : "zri_modal_dialog")); },
            [&] { AnyControl()->show_popup(item); },
            [&] { AnyControl()->set_popup_target_item(item); },
            [&] { AnyControl()->set_popup_pos(int32_t(Below(200)) - 10, int32_t(Below(200)) - 10); },
            [&] { AnyControl()->change_kbd_focus(item); },
            [&] { AnyControl()->close_popup(); },
            [&] { ReleaseCapture(); },
        };
        reactions[Below(std::size(reactions))]();
        --m_nesting;
    }

    void Act()
    {
        static const char* const keys[] = {"Tab", "Shift+Tab", "Return", "Escape", "Escape", "Down", "Menu"};
        const std::function<void()> actions[] = {
            [&] { MoveTo(AnyPoint()); },
            [&] { Click(AnyPoint()); },
            [&] { Click(AnyPoint(), Button::Right); },
            [&] { DoubleClick(AnyPoint()); },
            [&] { Drag(AnyPoint(), AnyPoint()); },
            [&] { TurnWheel(AnyPoint(), int(Below(5)) - 2); },
            [&] { Press(keys[Below(std::size(keys))]); },
            [&] { Press(keys[Below(std::size(keys))]); },
            [&] { MoveWindow(Root().get_hwnd(), 100, 100, 300 + int(Below(100)), 150 + int(Below(100)), TRUE); },
        };
        actions[Below(std::size(actions))]();
    }

    const LayoutFile m_file{ExpandShortLayout(Layout)};
    std::deque<Reaction> m_reactions;
    std::mt19937 m_random{uint32_t(testing::UnitTest::GetInstance()->random_seed() * GTEST_FLAG_GET(shuffle))};
    int m_nesting = 0;
};

TEST_F(RandomUse, LeavesAWindowThatWorks)
{
    Load(Layout);
    const size_t windows = CountWindows();
    Reload();
    for (int step = 0; step < 2000; ++step) {
        Act();
        ASSERT_EQ(GetCapture(), nullptr) << "step " << step;
        ASSERT_EQ(Root().DragDropInProgress(), 1) << "step " << step;
    }

    m_reactions.clear();
    Root().load_layout(m_file.Path());
    SignalSpy<> clicks(Item(L"a").get(), L"onclick");
    Click(L"a");
    EXPECT_EQ(clicks.count, 1);
    EXPECT_EQ(CountWindows(), windows);
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

} // namespace
