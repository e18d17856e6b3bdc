// Root and child windows: creation, painting, input, and their end.

#include "common/zri/windows/dialogs.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_storage.h"
#include "platform/clock.h"
#include "tests/zri/windows/windowfixture.h"

#include <malloc.h>

#ifdef __SANITIZE_ADDRESS__
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

using namespace ZRILibrary;
using zri::signals::raise_at_window;

namespace {

using Windows = LayoutFixture;

constexpr const char* TwoWindows = R"(<layout>
    <a class="shape" color="#FF0000" rect="10,10,50,30" active="1"/>
    <b control.type="zri_child_window" rect="100,10,200,100">
        <inner class="shape" color="#0000FF" rect="10,10,50,30" active="1"><onhover color="#FF0000"/></inner>
    </b>
</layout>)";

size_t AllocatedBytes()
{
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    return mallinfo2().uordblks;
#endif
}

TEST_F(Windows, PaintTheirItemsAndRaiseTheirClicks)
{
    Load(TwoWindows);
    EXPECT_EQ(See().At(20, 20), Red);
    EXPECT_EQ(See().At(120, 30), Blue);
    EXPECT_EQ(See().At(350, 200), White);

    SignalSpy<> outer(Item(L"a").get(), L"onclick"), inner(Item(L"inner").get(), L"onclick");
    Click(L"a");
    Click(L"inner");
    EXPECT_EQ(outer.count, 1);
    EXPECT_EQ(inner.count, 1);
    EXPECT_EQ(See().At(120, 30), Red);
    MoveTo({350, 200});
    EXPECT_EQ(See().At(120, 30), Blue);
    EXPECT_TRUE(LoggedErrors().empty());
}

TEST_F(Windows, TakeTheirStylesFromTheProperties)
{
    Load(R"(<layout>
        <plain control.type="zri_child_window" visible="0"/>
        <styled control.type="zri_child_window" visible="0">
            <p n="control.props" window_style_flags="WS_TABSTOP, nonsense 0x20000" scrollbars="2"
               window_style_flags_ex="WS_EX_ACCEPTFILES"/>
        </styled>
    </layout>)");
    EXPECT_EQ(DWORD(ControlAt(L"plain").get_style()), ChildStyle.always);
    auto& styled = ControlAt<ZriWindowBaseImpl>(L"styled");
    EXPECT_EQ(DWORD(styled.get_style()), ChildStyle.always | WS_TABSTOP | WS_GROUP | WS_HSCROLL | WS_VSCROLL);
    EXPECT_EQ(DWORD(styled.get_ex_style()), WS_EX_ACCEPTFILES);
    EXPECT_EQ(styled.create_window(), Item(L"styled")->hwnd);
    EXPECT_EQ(ZriWindowBaseImpl::from_window(styled.get_hwnd()), &styled);
}

TEST_F(Windows, ReportTheirKindAndSoDoTheirClones)
{
    struct Case {
        const wchar_t* tag;
        bool root, popup, modal, child, closes;
    };
    Load("<layout><a/></layout>");
    for (const Case& test : {Case{L"zri_child_window", false, false, false, true, false},
                             Case{L"zri_popup_window", true, true, false, false, false},
                             Case{L"zri_modal_popup_window", true, true, true, false, false},
                             Case{L"zri_dialog", true, true, false, true, true},
                             Case{L"zri_modal_dialog", true, true, true, true, true}}) {
        SCOPED_TRACE(testing::PrintToString(test.tag));
        const ControlPtr control = ControlFactory().create_child_control(test.tag, {})->clone();
        control->set_hwnd(Root().get_hwnd());
        ASSERT_TRUE(control->on_init());
        const HWND window = control->get_hwnd();
        EXPECT_TRUE(is_zri_window(window));
        EXPECT_EQ(is_root_window(window), test.root);
        EXPECT_EQ(is_popup_window(window), test.popup);
        EXPECT_EQ(is_modal_dialog_window(window), test.modal);
        EXPECT_EQ(bool(IsChild(Root().get_hwnd(), window)), test.child);
        EXPECT_EQ(SignalBatch(control.get(), L"RequestClosing").has_connected_slot(), test.closes);
    }
}

TEST_F(Windows, OnlyARootControlHandlesTheMouseWithoutAWindow)
{
    EXPECT_TRUE(ZriRootControl().accepts_mouse_input());
    EXPECT_FALSE(ZriRootControl().clone()->accepts_mouse_input());

    Load(R"(<layout><host control.type="root_zri_control" rect="10,10,190,90">
        <button class="shape" rect="10,10,50,30" active="1"/></host></layout>)");
    SignalSpy<> clicks(Item(L"button").get(), L"onclick");
    Click(L"button");
    EXPECT_EQ(clicks.count, 1);
}

TEST_F(Windows, MoveTheFocusByKeysAndFollowTheirChildren)
{
    Load(TwoWindows);
    SignalSpy<> outer(Item(L"a").get(), L"onclick"), inner(Item(L"inner").get(), L"onclick");
    Press("Tab");
    EXPECT_EQ(Root().get_focus_item(), Item(L"a"));
    Press("Return");
    EXPECT_EQ(outer.count, 1);
    Press("Tab");
    Press("Space");
    EXPECT_EQ(inner.count, 1);

    Item(L"b")->active = true;
    raise_at_window<std::wstring>(Root().get_hwnd(), L"set_focused_item", L"a");
    EXPECT_EQ(Root().get_focus_item(), Item(L"a"));
    SetFocus(Item(L"b")->hwnd);
    EXPECT_EQ(Root().get_focus_item(), Item(L"b"));

    SendMessageW(Root().get_hwnd(), WM_ZRI_MESSAGE, WPARAM(Item(L"b")->hwnd), ZRM_CLEAR_FOCUS);
    EXPECT_EQ(Root().get_focus_item(), Item(L"b"));
    Click(POINT{350, 200});
    EXPECT_EQ(Root().get_focus_item(), nullptr);
}

TEST_F(Windows, RouteContextMenus)
{
    Load(TwoWindows);
    SignalSpy<> background(&Root(), L"oncontextmenu"), item(Item(L"a").get(), L"oncontextmenu");
    Click(POINT{350, 200}, Button::Right);
    Press("Menu");
    EXPECT_EQ(background.count, 2);
    Click(L"a", Button::Right);
    Root().set_focused_item(L"a");
    Press("Menu");
    EXPECT_EQ(item.count, 2);
    EXPECT_EQ(background.count, 2);
}

TEST_F(Windows, LookDisabledWhileTheyAre)
{
    Load(R"(<layout><a class="shape" color="#FF0000" rect="10,10,50,30"><ondisable color="#0000FF"/></a></layout>)");
    EnableWindow(Root().get_hwnd(), FALSE);
    EXPECT_EQ(See().At(20, 20), Blue);
    EnableWindow(Root().get_hwnd(), TRUE);
    EXPECT_EQ(See().At(20, 20), Red);
}

TEST_F(Windows, ScrollAnItemIntoView)
{
    Load(R"(<layout><view control.type="zri_child_window" rect="0,0,200,100">
        <first class="shape" color="#FF0000" rect="0,0,50,30"/><last class="shape" color="#0000FF" rect="0,470,50,30"/>
    </view></layout>)");
    ZriControlBase& view = ControlAt(L"view");
    EXPECT_FALSE(view.ensure_visible(Item(L"first")));
    EXPECT_TRUE(view.ensure_visible(Item(L"last")));
    EXPECT_EQ(view.get_scroll_offset().y, 400);
    EXPECT_EQ(See().At(20, 90), Blue);
    EXPECT_TRUE(view.ensure_visible(Item(L"first")));
    EXPECT_EQ(See().At(20, 10), Red);
}

TEST_F(Windows, ShowOneTooltipForATextThatDoesNotFit)
{
    Load(R"(<layout><cut class="text" value="A text that is far too long" color="#000000" flags="32768"
                         rect="10,10,40,20" text_options="DT_SINGLELINE"/></layout>)");
    const size_t windows = CountWindows();
    MoveTo({20, 20});
    MoveTo({21, 20});
    EXPECT_EQ(CountWindows(), windows + 1);
    EXPECT_TRUE(RunUntil([] { return IsWindowVisible(FindWindowW(L"tooltips_class32", nullptr)); }));
    Root().set_tooltip_text(int64_t(Root().get_hwnd()), L"Another");
    EXPECT_EQ(CountWindows(), windows + 1);
    MoveTo({200, 200});
    EXPECT_EQ(CountWindows(), windows);

    MoveTo({20, 20});
    MoveTo({-20, 20});
    MoveTo({200, 200});
    EXPECT_EQ(CountWindows(), windows) << "the pointer left the window from the text";
}

TEST_F(Windows, LetASlotMoveTheFocusThatIsBeingLost)
{
    Load(R"(<layout><a active="1"/><b active="1"/><c active="1"/></layout>)");
    Root().change_kbd_focus(Item(L"a"));
    int losses = 0;
    const Reaction redirection(Item(L"a").get(), L"on_lost_focus", [&] {
        if (++losses < 5)
            Root().change_kbd_focus(Item(L"c"));
    });
    Press("Tab");
    EXPECT_EQ(losses, 1);
    EXPECT_EQ(Root().get_focus_item(), Item(L"c"));
}

TEST_F(Windows, OutliveASlotThatReleasesThem)
{
    Load(R"(<layout><page control.type="zri_child_window" rect="0,0,100,100">
        <inner control.type="zri_control"/></page></layout>)");
    ZriControlBase* const page = &ControlAt(L"page");
    const ControlWeakPtr watched = page->weak_from_this();
    bool alive = false;
    const Reaction release(&ControlAt(L"inner"), L"free", [&] {
        Root().get_items()->clear();
        alive = !watched.expired();
    });
    zri::signals::emit_signal(page, L"clear_sub_items");
    EXPECT_TRUE(alive);
    EXPECT_TRUE(watched.expired());
}

// Whether the loop comes to rest: no message for longer than the period of any timer that the pointer starts.
bool FallsAsleep(Scene& scene)
{
    constexpr UINT silence = 600;
    for (const uint64_t end = GetTickCount64() + 10'000; GetTickCount64() < end;) {
        const UINT_PTR alarm = SetTimer(nullptr, 0, silence, nullptr);
        MSG message{};
        scene.MessageLoop().RunOnce(message);
        KillTimer(nullptr, alarm);
        if (!message.hwnd && message.message == WM_TIMER && message.wParam == alarm)
            return true;
    }
    return false;
}

TEST_F(Windows, CauseNoWakeUpsWhileIdle)
{
    Load(R"(<layout>
        <button class="shape" color="#0000FF" rect="10,10,50,30" active="1"><onhover color="#FF0000"/></button>
        <page control.type="zri_child_window" rect="100,0,100,100"><tall rect="0,0,50,5000"/></page>
        <view control.type="zri_control" rect="250,0,100,100"><control.props scrollbars="1"/>
            <tall rect="0,0,50,5000"/></view>
    </layout>)");
    EXPECT_TRUE(FallsAsleep(*this));

    Click(L"button");
    EXPECT_TRUE(FallsAsleep(*this)) << "the pointer rests on an item";

    constexpr POINT outside{-50, 200};
    for (const wchar_t* const name : {L"page", L"view"}) {
        const POINT arrow{Place(name).right - 6, Place(name).bottom - 6};
        MoveTo(arrow);
        MouseDown(arrow);
        MoveTo(outside);
        MouseUp(outside);
        EXPECT_GT(ControlAt(name).get_scroll_offset().y, 0) << name;
    }
    EXPECT_TRUE(FallsAsleep(*this)) << "the pointer has left from pressed scroll arrows";
}

TEST_F(Windows, LoadTheNextDocumentAfterAFailedOne)
{
    Load(TwoWindows);
    const size_t windows = CountWindows();
    EXPECT_THROW(Root().load_layout(L"no_such_layout.xml"), HRX);
    EXPECT_TRUE(Root().get_items()->empty());
    EXPECT_EQ(CountWindows(), windows - 1);

    const LayoutFile next(ExpandShortLayout(R"(<layout><all class="shape" color="#0000FF"/></layout>)"));
    ASSERT_TRUE(Root().load_layout(next.Path()));
    EXPECT_EQ(See().At(390, 290), Blue);
}

TEST_F(Windows, AreFreedOnceWhenTheirParentIsDestroyed)
{
    Load(TwoWindows);
    const ControlPtr child = Item(L"b")->window_control;
    SignalSpy<> childFreed(child.get(), L"free"), rootFreed(&Root(), L"free");
    DestroyWindow(Root().get_hwnd());
    EXPECT_FALSE(child->is_window());
    EXPECT_FALSE(child->on_free());
    EXPECT_EQ(childFreed.count, 1);
    EXPECT_EQ(rootFreed.count, 1);
}

// The sanitizers are the judge here.
TEST_F(Windows, MayBeDestroyedByAnyOfTheirSignals)
{
    const LayoutFile other(ExpandShortLayout(TwoWindows));
    const std::function<void()> destructions[] = {
        [&] { Root().get_items()->clear(); },
        [&] { Root().load_layout(other.Path()); },
        [&] { DestroyWindow(Root().get_hwnd()); },
    };
    for (const auto& destroy : destructions) {
        for (const wchar_t* const name : {L"a", L"inner"}) {
            for (const wchar_t* const signal :
                 {L"onhover", L"onbeforeclick", L"onclick", L"oncontextmenu", L"on_got_focus", L"onhoverleave"}) {
                SCOPED_TRACE(testing::PrintToString(signal));
                Load(TwoWindows);
                MoveTo({350, 200});
                const POINT point = Middle(name);
                int runs = 0;
                const Reaction reaction(Item(name).get(), signal, [&] {
                    if (runs++ == 0)
                        destroy();
                });
                SignalBatch(Item(name).get(), signal).set_signal_options(false, true, 0);
                Click(point);
                Click(point, Button::Right);
                Press("Tab");
                Press("Tab");
                MoveTo({350, 200});
                EXPECT_GE(runs, 1);
                EXPECT_EQ(GetCapture(), nullptr);
            }
        }
    }
    EXPECT_TRUE(LoggedErrors().empty());
}

// Without the fixture's log, which grows.
TEST(WindowLife, AThousandWindowsLeaveNothingBehind)
{
    Scene scene;
    const LayoutFile file(ExpandShortLayout(R"(<layout background_rect="0,0,120,80">
        <button class="text" value="Text" color="#000000" rect="0,0,40,20" onclick="action:update_layout"/>
        <child control.type="zri_child_window" rect="40,0,80,80"><tall class="shape" rect="0,0,20,300"/></child>
        <dialog control.type="zri_modal_dialog" size="40,30" visible="0"><ok onclick="action:popup_accept"/></dialog>
    </layout>)"));
    const auto live = [&](bool freeFirst) {
        auto root = std::make_shared<ZriRootWindowBaseImpl>();
        ASSERT_TRUE(root->load_layout(file.Path()));
        root->show_centered();
        ASSERT_TRUE(root->start_timer(1) && root->get_item_control(L"child")->start_timer(1));
        root->set_tooltip_text(int64_t(root->get_hwnd()), L"Tip");
        root->show_dialog(root->find_item_by_path(L"dialog"));
        root->update_window();
        void* const address = root.get();
        void* const button = root->find_item_by_path(L"button").get();
        if (freeFirst)
            root->on_free();
        root.reset();
        scene.RunPending();
        ASSERT_FALSE(signal_slot_holder()->is_object_alive(address));
        ASSERT_FALSE(signal_graph()->signal_exists(address, L"close_popup"));
        ASSERT_FALSE(signal_graph()->signal_exists(button, L"onclick"));
    };
    const auto liveMany = [&](int count) {
        for (int round = 0; round < count && !HasFatalFailure(); ++round)
            live(round % 2);
    };

    const ZRItemList
        keepsPictures; // as a main window does; each reloaded picture would enter the cache of small copies
    const size_t windows = CountWindows();
    liveMany(50); // fills the caches
    const size_t bytes = AllocatedBytes();
    liveMany(1000);
    EXPECT_LT(AllocatedBytes(), bytes + 16 * 1000); // less than the smallest block for each window
    EXPECT_EQ(CountWindows(), windows);
    MSG timer;
    EXPECT_FALSE(PeekMessageW(&timer, nullptr, WM_TIMER, WM_TIMER, PM_REMOVE) && timer.wParam > 0xFF00);
}

} // namespace
