// A press of the mouse while the slots that it causes ask questions and move the focus.

#include "common/zri/app/message_boxes.h"
#include "tests/zri/support/layoutfixture.h"

#include <list>

using namespace ZRILibrary;

namespace {

class Press : public LayoutFixture {
protected:
    Press()
    {
        Load(R"(<layout background_rect="0,0,600,400">
            <left control.type="edit" active="1" rect="10,10,150,24"/>
            <panel control.type="zri_child_window" rect="200,0,200,40">
                <inner control.type="edit" active="1" rect="110,10,80,24"/>
            </panel>
            <field control.type="edit" active="1" rect="10,50,150,24"/>
            <button class="shape" active="1" rect="200,50,80,24"/>
            <slider control.type="slider" rect="0,100,216,40">
                <control.props orientation="horizontal" show_dial="0" max_value="100" value="10"/>
            </slider>
            <list control.type="listview" active="1" rect="0,200,200,90"><control.props styles="NOSTATUSBAR">
                <headers><Name attrname="name"/></headers><data_root><a name="a"/><b name="b"/></data_root>
            </control.props></list>
            <captions control.type="listview" active="1" rect="300,200,200,24"><control.props>
                <headers><Name attrname="name"/></headers>
            </control.props></captions>
        </layout>)");
    }

    void WhenLeft(const std::wstring& path, std::function<void()> action)
    {
        m_reactions.emplace_back(Item(path).get(), L"on_lost_focus", std::move(action));
    }

    void Ask() { Root().message_box_of_kind(L"Really?", MessageBoxYesNo, {}, true); }

    std::wstring Text(const std::wstring& path) const { return ControlAt(path).GetStringValue(); }

    std::list<Reaction> m_reactions;
};

TEST_F(Press, EndsWhenASlotAsksAQuestion)
{
    WhenLeft(L"left", [&] { Ask(); });
    for (const wchar_t* const target : {L"slider", L"field", L"button", L"inner"}) {
        SCOPED_TRACE(std::wstring(target));
        Click(L"left");
        MoveTo(Middle(target));
        const POINT point = Middle(target);
        Later([&] {
            MouseUp(point);
            Click(L"cmd_Yes");
        });
        MouseDown(point);
        EXPECT_FALSE(Root().is_popup_visible());
        EXPECT_FALSE(GetCapture());
        const HWND chosen = Item(target)->hwnd;
        EXPECT_EQ(GetFocus(), chosen ? chosen : Root().get_hwnd());
        MoveTo({213, 120});
        EXPECT_EQ(ControlAt(L"slider").GetIntValue(), 10);

        SignalSpy<> clicks(Item(L"button").get(), L"onclick");
        Click(L"button");
        EXPECT_EQ(clicks.count, 1);
    }
}

TEST_F(Press, LeavesTheFocusWhereASlotHasPutIt)
{
    std::wstring next;
    int told = 0;
    for (const wchar_t* const from : {L"left", L"inner"})
        WhenLeft(from, [&] {
            ++told;
            if (!next.empty())
                Root().set_kbd_focus_by_path(next, false);
        });
    for (const wchar_t* const from : {L"left", L"inner"}) {
        for (const std::wstring to : {from, L"field"}) {
            for (const wchar_t* const target : {L"panel", L"button", L"slider", L"list", L"captions",
                                                from == std::wstring(L"left") ? L"inner" : L"left"}) {
                SCOPED_TRACE(from + (L" > " + to) + L", clicked " + target);
                next.clear();
                Click(from);
                ASSERT_EQ(GetFocus(), Item(from)->hwnd);
                ControlAt(to).SetStringValue(L"");
                next = to;
                told = 0;
                Click(target);
                EXPECT_EQ(told, 1);
                EXPECT_EQ(GetFocus(), Item(to)->hwnd);
                EXPECT_EQ(Root().get_focus_item(), Item(to));
                Type(L"x");
                EXPECT_EQ(Text(to), L"x");
            }
        }
    }
}

TEST_F(Press, AKeyReleasesTheRadioButtonsThatTheMouseReleases)
{
    Load(R"(<layout>
        <page control.type="zri_control" rect="0,0,200,100">
            <a class="shape" rect="0,0,50,50" groupid="1" key="65"><onclick color="#FF0000"/></a>
            <b class="shape" rect="50,0,50,50" groupid="1" key="66"><onclick color="#FF0000"/></b>
        </page>
        <other control.type="zri_control" rect="0,100,200,100">
            <c class="shape" rect="0,100,50,50" groupid="1" pressed="1"><onclick color="#FF0000"/></c>
        </other>
    </layout>)");
    const auto pressed = [&] {
        std::wstring names;
        for (const wchar_t* const name : {L"a", L"b", L"c"})
            names += Item(name)->is_checked() ? name : L"";
        return names;
    };
    Click(L"a");
    EXPECT_EQ(pressed(), L"ac");
    Press::Scene::Press("B");
    EXPECT_EQ(pressed(), L"bc");
    Root().set_item_state(Item(L"a"), ZRItemState::pressed, true);
    EXPECT_EQ(pressed(), L"ac");
}

} // namespace
