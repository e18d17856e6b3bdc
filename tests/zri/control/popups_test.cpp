// Popups, context menus, dialogs and message boxes of a control.

#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/dialog_wrapper.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/windows/dialogs.h"
#include "common/zri/zri_loader.h"
#include "tests/zri/support/layoutfixture.h"

#include <thread>

using namespace ZRILibrary;
using zri::signals::emit_signal;

namespace {

class Box : public ZriModalDialogControl {
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override
    {
        MessageMap handlers(*this, message, result);
        handlers.On(WM_ZRI_QUERY_MESSAGE_BOX, [] { return 1; });
        return handlers.Handled() ||
               ZriModalDialogControl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
    }
};

class BoxProvider : public IZriChildControlFactory {
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"box" ? std::make_shared<Box>() : nullptr;
    }
};

std::string DialogDocument(const std::string& controlType)
{
    return ExpandShortLayout(R"(<layout size="200,100" control.type=")" + controlType + R"(">
        <message_text class="text" size="-1,-1" color="#000000"/>
        <yes rect="10,60,40,20"><onclick action="popup_accept"/></yes>
        <no rect="60,60,40,20"><onclick action="popup_reject"/></no>
        <cancel rect="110,60,40,20"><onclick action="popup_close"/></cancel>
    </layout>)");
}

class Popups : public LayoutFixture {
protected:
    Popups()
    {
        Load(R"(<layout>
            <panel rect="20,20,200,100"><button rect="30,10,120,20" active="1"/></panel>
            <view control.type="zri_child_window" rect="250,50,100,100">
                <tall size="10,400"/><row rect="10,300,50,20"/>
            </view>
        </layout>)");
        Root().get_load_context().providers.lock()->add(std::make_shared<BoxProvider>());
    }

    ItemPtr MakePopup(const std::string& attributes = R"(size="80,60")", const char* type = "zri_popup_window")
    {
        const std::string node = "<popup control.type='" + std::string(type) + "' " + attributes +
                                 R"(><entry size="50,40"><onclick action="popup_accept"/></entry></popup>)";
        return Root().make_loader()->load_item_from_node(ParseShortNode(node));
    }

    void ShowAt(const std::wstring& path, const ItemPtr& popup)
    {
        emit_signal(Owner(), L"item_show_popup", path, popup);
        RunPending();
    }

    // Left, top, width and height in the root window.
    std::vector<LONG> PlaceOf(const ItemPtr& popup) const
    {
        RECT rect{};
        GetWindowRect(popup->hwnd, &rect);
        const POINT corner = FromClient(popup->hwnd, {});
        return {corner.x, corner.y, rect_width(rect), rect_height(rect)};
    }

    static std::wstring Reference(const LayoutFile& file) { return L"file://" + file.Path(); }
    ZriControlBase* Owner() const { return &Root(); }

    const LayoutFile m_dialog{DialogDocument("zri_modal_dialog")};
    const LayoutFile m_box{DialogDocument("box")};
};

using Numbers = std::vector<LONG>;

TEST_F(Popups, NeverContainTheControlThatShowsThem)
{
    Load(R"(<layout><outer><first control.type="zri_control"/></outer><second control.type="zri_control"/></layout>)");
    ControlAt(L"second").show_popup(Item(L"outer"));
    EXPECT_TRUE(ControlAt(L"second").get_popup_item());
    for (const wchar_t* const path : {L"outer/first", L"outer", L"second"}) {
        ControlAt(L"outer/first").show_popup(Item(path));
        EXPECT_FALSE(ControlAt(L"outer/first").get_popup_item());
    }
}

TEST_F(Popups, OpenBelowTheirTargetAccordingToTheirFlags)
{
    const std::pair<const char*, Numbers> cases[] = {
        {R"(size="80,60")", {50, 50, 80, 60}},
        {R"(size="80,60" alignment="right")", {90, 50, 80, 60}},
        {R"(size="80,60" alignment="left,right")", {50, 50, 120, 60}},
        {R"(size="80,-1")", {50, 50, 80, 40}},
    };
    for (const auto& [attributes, place] : cases) {
        const ItemPtr popup = MakePopup(attributes);
        ShowAt(L"button", popup);
        EXPECT_EQ(PlaceOf(popup), place) << attributes;
    }
}

TEST_F(Popups, FollowATargetInAScrolledChildWindow)
{
    ControlAt(L"view").update_scrollbars();
    ControlAt(L"view").SetScrollPos(SB_VERT, 220, true);
    const RECT row = Place(L"row");
    ASSERT_EQ(row.top, 50 + 300 - 220);
    for (const char* type : {"zri_popup_window", "zri_dialog"}) {
        const ItemPtr popup = MakePopup(R"(size="80,60")", type);
        ShowAt(L"row", popup);
        EXPECT_EQ(PlaceOf(popup), (Numbers{row.left, row.bottom, 80, 60})) << type;
    }
}

TEST_F(Popups, StayOnTheMonitor)
{
    const RECT monitor = get_monitor_rect(Root().get_hwnd(), true);
    MoveWindow(Root().get_hwnd(), monitor.right - 100, monitor.bottom - 70, 400, 300, TRUE);
    RunPending();
    const ItemPtr popup = MakePopup();
    ShowAt(L"button", popup);
    EXPECT_EQ(PlaceOf(popup), (Numbers{20, 30 - 60, 80, 60}));
}

TEST_F(Popups, ReplaceEachOtherCloseByTheirSignalAndReturnTheFocus)
{
    const ItemPtr first = MakePopup();
    const ItemPtr second = MakePopup();
    const SignalSpy<> before(second->window_control.get(), L"on_before_show");
    const SignalSpy<> after(second->window_control.get(), L"on_after_show");
    ShowAt(L"button", first);
    ShowAt(L"button", second);
    EXPECT_FALSE(IsWindowVisible(first->hwnd));
    EXPECT_EQ(GetFocus(), second->hwnd);
    EXPECT_EQ(before.count, 1);
    EXPECT_EQ(after.count, 1);

    Click(L"entry");
    EXPECT_FALSE(Root().get_popup_item());
    EXPECT_FALSE(IsWindowVisible(second->hwnd));
    EXPECT_EQ(GetFocus(), Root().get_hwnd());
}

TEST_F(Popups, MayBeClosedWhileTheyOpenAndMayLoseTheirWindow)
{
    ItemPtr popup = MakePopup();
    connect_signal(popup->window_control.get(), L"on_before_show", Owner(), L"close_popup");
    ShowAt(L"button", popup);
    EXPECT_FALSE(IsWindowVisible(popup->hwnd));

    popup = MakePopup();
    ShowAt(L"button", popup);
    DestroyWindow(popup->hwnd);
    Root().update_popup_position();
    EXPECT_FALSE(Root().get_popup_item());
}

TEST_F(Popups, ContextMenusOpenAtTheCursorOrInTheMiddleOfTheFocusedWindow)
{
    const HVNodePtr menu = ParseShortNode(R"(<menu control.type="zri_popup_window" size="80,60"/>)");
    Click(POINT{30, 200});
    EXPECT_EQ(emit_signal(Owner(), L"show_context_menu", menu), 0);
    EXPECT_EQ(PlaceOf(Root().get_popup_item()), (Numbers{30, 200, 80, 60}));
    Press("Esc");

    SetFocus(Item(L"view")->hwnd);
    EXPECT_EQ(emit_signal(Owner(), L"show_context_menu", menu), 0);
    EXPECT_EQ(PlaceOf(Root().get_popup_item()), (Numbers{300, 100, 80, 60}));

    EXPECT_EQ(emit_signal(Owner(), L"show_context_menu", ParseShortNode(R"(<menu action="x"/>)")), LONG(E_FAIL));
}

TEST_F(Popups, DialogsAreCentredAndCannotLeaveTheirParent)
{
    const ItemPtr dialog = MakePopup(R"(size="200,100")", "zri_modal_dialog");
    emit_signal(Owner(), L"show_dialog", dialog);
    EXPECT_EQ(PlaceOf(dialog), (Numbers{100, 100, 200, 100}));
    emit_signal(dialog->window_control.get(), L"popup_set_pos", -50, 5000);
    EXPECT_EQ(PlaceOf(dialog), (Numbers{0, 200, 200, 100}));
    emit_signal(dialog->window_control.get(), L"popup_set_pos", -1, -1);
    EXPECT_EQ(PlaceOf(dialog), (Numbers{100, 100, 200, 100}));
}

TEST_F(Popups, MayHaveATargetAroundTheirControl)
{
    Load(R"(<layout><outer><inner control.type="zri_control"/></outer></layout>)");
    const ItemWeakPtr outer = Item(L"outer");
    emit_signal(&ControlAt(L"inner"), L"set_popup_target_item", Item(L"outer"));
    Root().get_items()->clear();
    EXPECT_TRUE(outer.expired());
}

TEST_F(Popups, ADialogForgetsWhereTheListBeforeItWas)
{
    ShowAt(L"button", MakePopup());
    const ItemPtr dialog = MakePopup(R"(size="200,100")", "zri_modal_dialog");
    Root().show_dialog(dialog);
    EXPECT_EQ(PlaceOf(dialog), (Numbers{100, 100, 200, 100}));
}

TEST_F(Popups, MoveToAPointOfTheScreen)
{
    for (const wchar_t* const owner : {L"", L"view"}) {
        for (const char* const type : {"zri_popup_window", "zri_dialog"}) {
            ZriControlBase& control = *owner ? ControlAt(owner) : Root();
            const ItemPtr popup = MakePopup(R"(size="80,60")", type);
            control.show_dialog(popup);
            for (POINT corner : {POINT{30, 40}, POINT{0, 0}}) {
                const Numbers place{corner.x, corner.y, 80, 60};
                ClientToScreen(Root().get_hwnd(), &corner);
                emit_signal(popup->window_control.get(), L"popup_move", int32_t(corner.x), int32_t(corner.y));
                EXPECT_EQ(PlaceOf(popup), place) << type;
            }
            control.close_popup();
        }
    }

    // The corner that stands for "no position" elsewhere.
    const ItemPtr dialog = MakePopup(R"(size="200,100")", "zri_modal_dialog");
    Root().show_dialog(dialog);
    Drag({110, 110}, {9, 9});
    EXPECT_EQ(PlaceOf(dialog), (Numbers{0, 0, 200, 100}));
}

TEST_F(Popups, AWaitingDialogReturnsTheAnswer)
{
    const std::pair<std::function<void()>, DialogResult> cases[] = {
        {[&] { Click(L"yes"); }, DialogResult::Accepted},     {[&] { Click(L"no"); }, DialogResult::Rejected},
        {[&] { Click(L"cancel"); }, DialogResult::Cancelled}, {[&] { Press("Esc"); }, DialogResult::Cancelled},
        {[&] { Root().close_popup(); }, DialogResult::None},  {[&] { Close(); }, DialogResult::None},
    };
    for (const auto& [action, result] : cases) {
        const ControlPtr owner = Root().shared_from_this();
        const auto dialog = zri::dialogs::create_dialog(owner.get(), Reference(m_dialog));
        ASSERT_TRUE(dialog);
        Later(action);
        EXPECT_EQ(dialog->exec(), result);
        EXPECT_FALSE(owner->get_popup_item());
    }
}

TEST_F(Popups, AQuestionWaitsOnlyWhileItsWindowIsShown)
{
    const HWND window = Root().get_hwnd();
    const auto isStillAsked = [&](std::function<void()> action) {
        bool isAsked = false;
        bool isOver = false;
        Later(std::move(action));
        Later([&] {
            isAsked = Root().is_popup_visible();
            Root().close_popup();
            isOver = true;
        });
        EXPECT_EQ(zri::dialogs::create_dialog(Owner(), Reference(m_dialog))->exec(), DialogResult::None);
        EXPECT_TRUE(RunUntil([&] { return isOver; }));
        return isAsked;
    };
    EXPECT_TRUE(isStillAsked([&] { ShowWindow(window, SW_MINIMIZE); }));
    ShowWindow(window, SW_RESTORE);
    EXPECT_FALSE(isStillAsked([&] { ShowWindow(window, SW_HIDE); }));
    EXPECT_FALSE(isStillAsked([] {})) << "it is hidden already";
}

TEST_F(Popups, ADialogWithoutParentIsNotShown)
{
    EXPECT_FALSE(zri::dialogs::create_dialog(nullptr, Reference(m_dialog)));
    const auto dialog = zri::dialogs::create_dialog(Owner(), Reference(m_dialog));
    Close();
    dialog->set_item_text(L"message_text", L"late");
    EXPECT_EQ(dialog->exec(), DialogResult::None);
}

TEST_F(Popups, AMessageBoxStacksOnADialogButNotOnAnotherBox)
{
    const auto show = [&](const wchar_t* text) {
        return Root().show_message_box_by_xml(text, Reference(m_box), {180, 90}, false);
    };
    const ItemPtr dialog = MakePopup(R"(size="300,200")", "zri_modal_dialog");
    Root().show_dialog(dialog);
    EXPECT_EQ(show(L"first"), DialogResult::Shown);
    EXPECT_EQ(show(L"second"), DialogResult::None);
    EXPECT_EQ(CountLogged(L"second"), 1U);
    RunPending();
    EXPECT_EQ(Item(L"message_text")->props.text, L"first");
    EXPECT_EQ(PlaceOf(dialog->window_control->get_popup_item()), (Numbers{110, 105, 180, 90}));

    Click(L"yes");
    EXPECT_FALSE(dialog->window_control->get_popup_item());
    EXPECT_EQ(Root().get_popup_item(), dialog);
}

TEST_F(Popups, AWindowShowsOneMessageBoxWhicheverControlAsks)
{
    ZriControlBase* const controls[] = {&Root(), &ControlAt(L"view")};
    for (ZriControlBase* const first : controls) {
        for (ZriControlBase* const second : controls) {
            EXPECT_EQ(first->show_message_box_by_xml(L"first", Reference(m_box), {}, false), DialogResult::Shown);
            EXPECT_EQ(second->show_message_box_by_xml(L"second", Reference(m_box), {}, false), DialogResult::None);
            EXPECT_EQ(Item(L"message_text")->props.text, L"first");
            Click(L"yes");
            EXPECT_FALSE(Root().is_popup_visible());
        }
    }
}

TEST_F(Popups, TheMessageBoxSlotTranslatesTheResult)
{
    HVNodePtr request = make_node(L"request");
    request.SetStringAttribute(L"xmlPath", Reference(m_box));
    request.SetLongAttribute(L"exec", 1);
    const std::pair<const wchar_t*, HRESULT> cases[] = {{L"yes", S_OK}, {L"no", E_FAIL}, {L"cancel", E_ABORT}};
    for (const auto& answer : cases) {
        Later([&] { Click(answer.first); });
        EXPECT_EQ(emit_signal(Owner(), L"show_message_box", request), LONG(answer.second));
    }

    request.SetStringAttribute(L"xmlPath", L"file://no_such_box.xml");
    EXPECT_EQ(emit_signal(Owner(), L"show_message_box", request), LONG(E_FAIL));
    EXPECT_EQ(CountLogged(L"show_message_box_by_xml failed: "), 1U);
}

TEST_F(Popups, ALocalLoopIsStoppedFromAnotherThreadAndPassesQuitOn)
{
    zri::dialogs::DialogMessageLoop loop;
    std::jthread other;
    Later([&] { other = std::jthread([&] { loop.reject(); }); });
    loop.run();
    EXPECT_EQ(loop.result(), DialogResult::Rejected);

    PostQuitMessage(3);
    EXPECT_EQ(loop.run(), 3);
    EXPECT_EQ(MessageLoop().Run(), 3);
}

} // namespace
