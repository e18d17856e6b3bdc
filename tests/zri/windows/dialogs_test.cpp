// Popups and dialogs, as the message filter of their root window treats them.

#include "common/zri/app/message_boxes.h"
#include "common/zri/controlcore/dialog_wrapper.h"
#include "common/zri/items/animation_manager.h"
#include "common/zri/zri_loader.h"
#include "platform/user/input.h"
#include "tests/zri/windows/windowfixture.h"

using namespace ZRILibrary;

namespace {

class Popups : public LayoutFixture {
protected:
    void SetUp() override
    {
        Load(R"(<layout>
            <behind class="shape" color="#FF0000" rect="10,10,50,30" active="1"/>
            <page control.type="zri_child_window" rect="300,0,100,100"/>
        </layout>)");
        menu = LoadPopup(R"(<menu control.type="zri_popup_window" size="80,60">
            <entry class="shape" color="#0000FF" rect="0,0,80,30" onclick="action:popup_accept"/></menu>)");
        dialog = LoadPopup(R"(<dialog control.type="zri_modal_dialog" size="200,100">
            <ok class="shape" color="#0000FF" rect="10,60,50,30" onclick="action:popup_accept"/></dialog>)");
    }

    ItemPtr LoadPopup(std::string_view node) { return Root().make_loader()->load_item_from_node(ParseShortNode(node)); }

    void OpenAt(ZriControlBase& owner, const ItemPtr& popup, POINT corner)
    {
        owner.set_popup_pos(corner.x, corner.y);
        owner.show_popup(popup);
        RunPending();
    }

    static bool IsOpen(const ItemPtr& popup) { return bool(IsWindowVisible(popup->hwnd)); }
    POINT Corner(const ItemPtr& popup) const { return FromClient(popup->hwnd, {}); }

    ItemPtr menu;
    ItemPtr dialog;
};

TEST_F(Popups, CloseAtAnyInputElsewhere)
{
    SignalSpy<> clicks(Item(L"behind").get(), L"onclick"), rightClicks(Item(L"behind").get(), L"onrightclick");
    const std::function<void()> closings[] = {
        [&] { Click(L"behind"); }, [&] { Click(L"behind", Button::Right); },
        [&] { Click(L"page"); },   [&] { Press("Escape"); },
        [&] { Click(L"entry"); },
    };
    for (const auto& close : closings) {
        OpenAt(Root(), menu, {100, 100});
        ASSERT_EQ(See().At(110, 110), Blue);
        Press("A"); // the popup has the focus
        Click(POINT{110, 150});
        ASSERT_TRUE(IsOpen(menu));
        close();
        EXPECT_FALSE(IsOpen(menu));
        EXPECT_EQ(GetFocus(), Root().get_hwnd());
    }
    EXPECT_EQ(clicks.count, 0); // the click that closes does nothing else
    EXPECT_EQ(rightClicks.count, 1);
}

TEST_F(Popups, AModalOneStaysUntilEscape)
{
    SignalSpy<> clicks(Item(L"behind").get(), L"onclick");
    const ItemPtr strict = LoadPopup(R"(<strict control.type="zri_modal_popup_window" size="80,60"/>)");
    OpenAt(Root(), strict, {100, 100});
    Click(L"behind");
    EXPECT_TRUE(IsOpen(strict));
    Press("Escape");
    Click(L"behind");
    EXPECT_EQ(clicks.count, 1);
}

TEST_F(Popups, AModalDialogWhitensTheWindowAndKeepsInputAndFocus)
{
    SignalSpy<> clicks(Item(L"behind").get(), L"onclick");
    Root().show_dialog(dialog);
    EXPECT_EQ(See().At(120, 170), Blue);
    EXPECT_NE(See().At(20, 20), Red);
    EXPECT_NE(See().At(20, 20), White);
    Click(L"behind");
    SetFocus(Item(L"page")->hwnd);
    EXPECT_EQ(clicks.count, 0);
    EXPECT_EQ(GetFocus(), dialog->hwnd);

    Press("Tab");
    Press("Return");
    EXPECT_FALSE(IsOpen(dialog));
    EXPECT_EQ(See().At(20, 20), Red);
}

TEST_F(Popups, ACloseRequestClosesTheLastModalDialogFirst)
{
    const auto requestClose = [&] {
        PostMessageW(Root().get_hwnd(), WM_CLOSE, 0, 0);
        RunPending();
    };
    Root().show_dialog(dialog);
    dialog->window_control->message_box(L"On top", MessageBoxError);
    requestClose();
    EXPECT_FALSE(dialog->window_control->is_popup_visible());
    EXPECT_TRUE(IsOpen(dialog));
    requestClose();
    EXPECT_FALSE(IsOpen(dialog));
    EXPECT_TRUE(Root().is_window());
    requestClose();
    EXPECT_FALSE(Root().is_window());
}

TEST_F(Popups, AModalDialogMovesByItsBackgroundAndReturnsToTheMiddle)
{
    Root().show_dialog(dialog);
    Drag({200, 110}, {240, 150});
    EXPECT_EQ(Corner(dialog).x, 140);
    EXPECT_EQ(Corner(dialog).y, 140);
    Drag(Middle(L"ok"), {300, 150});
    EXPECT_EQ(Corner(dialog).x, 140);

    SetWindowPos(Root().get_hwnd(), nullptr, 0, 0, 600, 300, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_EQ(Corner(dialog).x, 200);
    EXPECT_EQ(See().At(220, 170), Blue);
}

TEST_F(Popups, OneOnTopOfADialogTakesClicksAndClosesFirst)
{
    Root().show_dialog(dialog);
    SignalSpy<> clicks(menu->find_child(L"entry").get(), L"onrightclick");
    for (const bool byKey : {false, true}) {
        OpenAt(*dialog->window_control, menu, {170, 80});
        Click(L"entry", Button::Right);
        ASSERT_TRUE(IsOpen(menu));
        byKey ? Press("Escape") : Click(L"behind");
        EXPECT_FALSE(IsOpen(menu));
        EXPECT_TRUE(IsOpen(dialog));
    }
    EXPECT_EQ(clicks.count, 2);
}

TEST_F(Popups, CloseWhenAnotherProgramBecomesActiveUnlessTheyAreModal)
{
    const auto switchToAnotherProgramAndBack = [&] {
        for (const auto change : {User::InputRecord::Kind::Deactivated, User::InputRecord::Kind::Activated}) {
            User::AppendInput({.kind = change, .window = Root().get_hwnd()});
            RunPending();
        }
    };
    OpenAt(Root(), menu, {100, 100});
    switchToAnotherProgramAndBack();
    EXPECT_FALSE(IsOpen(menu));
    EXPECT_EQ(GetFocus(), Root().get_hwnd());

    Root().show_dialog(dialog);
    OpenAt(*dialog->window_control, menu, {170, 80});
    switchToAnotherProgramAndBack();
    EXPECT_FALSE(IsOpen(menu));
    EXPECT_TRUE(IsOpen(dialog));
    EXPECT_EQ(GetFocus(), dialog->hwnd);
}

// Whichever control opened it, and whichever control has shown it before.
TEST_F(Popups, TheLastOneThatOpenedHasTheInput)
{
    OpenAt(Root(), menu, {100, 100});
    Press("Escape");
    Root().show_dialog(dialog);
    for (ZriControlBase* const owner : {&ControlAt(L"page"), dialog->window_control.get()}) {
        for (const bool byKey : {true, false}) {
            OpenAt(*owner, menu, {0, 0});
            ASSERT_TRUE(IsOpen(menu));
            byKey ? Press("Escape") : Click(L"behind");
            EXPECT_FALSE(IsOpen(menu));
            EXPECT_TRUE(IsOpen(dialog));
            EXPECT_EQ(GetFocus(), dialog->hwnd);
        }
    }
}

TEST_F(Popups, TheDialogThatOpenedLastLiesOnTop)
{
    ZriControlBase* const root = &Root();
    ZriControlBase* const page = &ControlAt(L"page");
    const ItemPtr second = LoadPopup(R"(<second control.type="zri_modal_dialog" size="150,80">
        <yes class="shape" color="#0000FF" rect="10,40,50,30" onclick="action:popup_accept"/></second>)");
    for (const auto& [first, next] : {std::pair{root, page}, std::pair{page, root}}) {
        first->show_dialog(dialog);
        next->show_dialog(second);
        Click(FromClient(second->hwnd, {20, 50}));
        EXPECT_FALSE(IsOpen(second));
        root->close_popup();
    }
}

TEST_F(Popups, AModalDialogKeepsTheFocusFromEveryItemBehindIt)
{
    Root().show_dialog(dialog);
    zri::signals::emit_signal(dialog->window_control.get(), L"set_item_kbd_focus", Item(L"page"), false);
    EXPECT_EQ(GetFocus(), dialog->hwnd);
    SetFocus(nullptr);
    SetFocus(Item(L"page")->hwnd);
    EXPECT_EQ(GetFocus(), dialog->hwnd);
}

TEST_F(Popups, ShowNoHoveredEntryWhenTheyOpenAgain)
{
    const ItemPtr entry = menu->find_child(L"entry");
    OpenAt(Root(), menu, {100, 100});
    Click(L"entry");
    MoveTo({20, 250});
    OpenAt(Root(), menu, {100, 100});
    EXPECT_FALSE(entry->test_state(ZRItemState::hovered));
}

TEST_F(Popups, ADialogThatOpensUnderAHeldButtonGetsTheMouse)
{
    const Reaction open(Item(L"behind").get(), L"onbeforeclick", [&] { Root().show_dialog(dialog); });
    Click(L"behind");
    ASSERT_TRUE(IsOpen(dialog));
    Click(L"ok");
    EXPECT_FALSE(IsOpen(dialog));
}

TEST_F(Popups, TheWindowIsFreeAgainWhenADialogGoesWithItsOwner)
{
    ControlAt(L"page").show_dialog(dialog);
    ASSERT_TRUE(IsOpen(dialog));
    ASSERT_NE(See().At(20, 20), Red);
    dialog.reset();
    Root().get_items()->remove_by_name(L"page");
    EXPECT_EQ(See().At(20, 20), Red);
}

TEST_F(Popups, AWaitingDialogEndsWithItsAnswerOrItsWindow)
{
    const LayoutFile file(ExpandShortLayout(R"(<layout control.type="zri_modal_dialog" size="200,100">
        <yes class="shape" rect="10,60,50,30" onclick="action:popup_accept"/></layout>)"));
    const std::pair<std::function<void()>, DialogResult> cases[] = {
        {[&] { Click(L"yes"); }, DialogResult::Accepted},
        {[&] { Press("Escape"); }, DialogResult::Cancelled},
        {[&] { Close(); }, DialogResult::None},
    };
    for (const auto& [action, expected] : cases) {
        const auto wrapper = zri::dialogs::create_dialog(&Root(), L"file://" + file.Path());
        ASSERT_TRUE(wrapper);
        Later(action);
        EXPECT_EQ(wrapper->exec(), expected);
    }
}

// Its animations stand at their start until `running` is cleared.
struct FrozenAnimations final : zri::animation::animation_manager {
    using variable_ptr = zri::animation::variable_ptr;

    struct Variable final : zri::animation::variable {
        Variable(double initial, const bool& isRunning) : start(initial), running(isRunning) {}
        double value() const override { return start; }
        bool in_storyboard() const override { return running; }

        const double start;
        const bool& running;
    };

    struct Storyboard final : zri::animation::storyboard {
        void add_transition(const variable_ptr&, const zri::animation::parabolic_transition&) override {}
        keyframe add_keyframe_after_last_transition() override { return 0; }
        void add_transition_until(const variable_ptr&, const zri::animation::accelerate_decelerate_transition&,
                                  keyframe) override
        {
        }
        void schedule(double) override {}
    };

    variable_ptr create_variable(double initial) override { return std::make_shared<Variable>(initial, running); }
    std::unique_ptr<zri::animation::storyboard> create_storyboard() override { return std::make_unique<Storyboard>(); }
    double current_time() const override { return 0; }
    void update(double) override { --busyUpdates; }
    bool is_busy() const override { return busyUpdates > 0; }

    bool running = true;
    int busyUpdates = 0;
};

TEST_F(Popups, AModalDialogFlashesAFrameWhileTheWindowsKeepPainting)
{
    Root().show_dialog(dialog);
    const Screenshot plain = See();
    const RECT place = rect_at(Corner(dialog), {200, 100});

    const auto animations = std::make_shared<FrozenAnimations>();
    zri::animation::install_manager(animations);
    animations->busyUpdates = 30;
    zri::signals::emit_signal(dialog->window_control.get(), L"Flash");
    EXPECT_TRUE(RunUntil([&] { return !animations->is_busy(); }));
    EXPECT_EQ(See().At(place.left + 100, place.top + 2), Red);
    EXPECT_EQ(See().Count(Red, deflated_rect(place, {5, 5, 5, 5})), 0U);

    animations->running = false;
    dialog->window_control->invalidate();
    EXPECT_TRUE(See() == plain);
}

} // namespace
