// From the mouse to the signals of items.

#include "common/zri/layouts/rect_math.h"
#include "common/zri/painting/paint_context.h"
#include "tests/zri/support/layoutfixture.h"

#include <list>

using namespace ZRILibrary;

namespace {

constexpr COLORREF Red = RGB(0xFF, 0, 0);
constexpr COLORREF Blue = RGB(0, 0, 0xFF);
constexpr POINT Background{350, 250};

class Mouse : public LayoutFixture {
protected:
    void Watch(const std::wstring& path, std::initializer_list<const wchar_t*> signals)
    {
        for (const std::wstring signal : signals)
            m_reactions.emplace_back(Item(path).get(), signal,
                                     [=, this] { m_raised += (m_raised.empty() ? L"" : L" ") + path + L"." + signal; });
    }
    std::wstring Raised() { return std::exchange(m_raised, {}); }

private:
    std::list<Reaction> m_reactions;
    std::wstring m_raised;
};

TEST_F(Mouse, RaisesTheSignalsOfEachButtonFromTheInnermostItemOutwards)
{
    Load(R"(<layout>
        <below rect="0,0,100,100"/>
        <outer rect="0,0,100,100"><inner rect="10,10,50,50"/><off rect="10,10,50,50" disable="1"/></outer>
    </layout>)");
    Watch(L"inner", {L"onbeforeclick", L"onclick", L"onbeforerightclick", L"onrightclick", L"onclickrevoked"});
    Watch(L"outer", {L"onclick", L"ondblclick"});
    Watch(L"below", {L"onclick"});
    Watch(L"off", {L"onclick"});

    Click(L"inner");
    EXPECT_EQ(Raised(), L"inner.onbeforeclick inner.onclick outer.onclick below.onclick");
    Click(L"inner", Button::Right);
    EXPECT_EQ(Raised(), L"inner.onbeforerightclick inner.onrightclick");
    DoubleClick(Middle(L"inner"));
    EXPECT_EQ(Raised(), L"inner.onbeforeclick inner.onclick outer.onclick below.onclick "
                        L"inner.onclick outer.ondblclick below.onclick");
    Drag(Middle(L"inner"), Background);
    EXPECT_EQ(Raised(), L"inner.onbeforeclick inner.onclickrevoked inner.onclickrevoked");
    EXPECT_FALSE(GetCapture());
}

TEST_F(Mouse, ChecksOneRadioButtonOfAGroup)
{
    Load(R"(<layout>
        <a class="shape" rect="0,0,50,50" color="#0000FF" groupid="1"><onclick color="#FF0000"/></a>
        <b class="shape" rect="50,0,50,50" color="#0000FF" groupid="1"><onclick color="#FF0000"/></b>
    </layout>)");
    Click(L"a");
    Watch(L"a", {L"on_item_unchecked", L"on_item_unpressed"});
    Watch(L"b", {L"on_item_checked", L"on_item_pressed", L"onclick"});
    SignalSpy<int> states(Item(L"b").get(), L"onstatechange");

    Click(L"b");
    // "Checked" is sent and so overtakes the posted signals.
    EXPECT_EQ(Raised(), L"a.on_item_unchecked b.on_item_checked a.on_item_unpressed b.on_item_pressed b.onclick");
    EXPECT_EQ(states.values, std::vector<int>{ZRItemState::visible | ZRItemState::pressed});
    EXPECT_EQ(See().At(25, 25), Blue);
    EXPECT_EQ(See().At(75, 25), Red);
}

TEST_F(Mouse, ActsOnceOnAnItemOfAHostedControl)
{
    for (const std::string type : {"zri_control", "root_zri_control", "zri_child_window"}) {
        SCOPED_TRACE(type);
        Load(R"(<layout><host rect="20,20,200,200" control.type=")" + type + R"(">
            <box class="shape" rect="0,0,50,50" color="#0000FF"><onclick color="#FF0000"/></box>
        </host></layout>)");
        MoveTo(Background);
        Watch(L"box", {L"onhover", L"onhoverleave", L"onbeforeclick", L"onclick", L"ondblclick"});
        Click(L"box");
        EXPECT_EQ(Raised(), L"box.onhover box.onbeforeclick box.onclick");
        EXPECT_TRUE(Item(L"box")->is_checked());
        DoubleClick(Middle(L"box"));
        MoveTo(Background);
        EXPECT_EQ(Raised(), L"box.onbeforeclick box.onclick box.ondblclick box.onhoverleave");
    }
}

TEST_F(Mouse, LeavesTheLookThatAnItemHasFromADisabledItemAroundIt)
{
    constexpr COLORREF Grey = RGB(0x80, 0x80, 0x80);
    for (const std::string type : {"", "zri_control", "zri_child_window"}) {
        SCOPED_TRACE(type);
        Load(R"(<layout><card class="shape" rect="0,0,200,100" color="#FFFFFF" control.type=")" + type + R"(">
            <onhover color="#EEEEEE"/>
            <button rect="10,10,80,30" ondisable.face.color="#808080">
                <face class="shape" rect="0,0,80,30" color="#0000FF"><onhover color="#FF0000"/></face>
            </button>
        </card></layout>)");
        const POINT face = Middle(L"face");
        const auto shown = [&] { return See().At(face.x, face.y); };
        const auto disable = [&](const wchar_t* path, bool on) {
            Root().set_item_state_by_path(path, ZRItemState::disable, on);
        };

        for (const wchar_t* const path : {L"button", L"card"}) {
            MoveTo(face);
            disable(path, true);
            MoveTo({150, 80});
            EXPECT_EQ(shown(), Grey) << "the pointer has left the face";
            MoveTo(Background);
            EXPECT_EQ(shown(), Grey) << "the pointer has left the card";
            disable(path, false);
            EXPECT_EQ(shown(), Blue);
        }

        MouseDown(face);
        disable(L"button", true);
        MouseUp(face);
        EXPECT_EQ(shown(), Grey) << "the click is revoked";

        disable(L"card", true);
        disable(L"card", false);
        EXPECT_EQ(shown(), Grey) << "only the card is enabled again";
    }
}

// Records what it is asked to paint.
class PaintedWindow : public ZriRootWindowBaseImpl {
public:
    RECT painted{};

    void paint_under_items(PaintContext& context) override
    {
        RECT box{};
        GetClipBox(context.get_dc(), &box);
        UnionRect(&painted, &painted, &box);
    }
};

TEST_F(Mouse, AHoverRepaintsOnlyItsItemUnlessASlotListens)
{
    const auto window = std::make_shared<PaintedWindow>();
    Load(R"(<layout><panel rect="0,0,300,200">
        <button class="shape" rect="10,10,50,30" color="#0000FF"><onhover color="#FF0000"/></button>
    </panel></layout>)",
         window);
    const auto paintedFor = [&](POINT point) {
        UpdateWindow(window->get_hwnd());
        window->painted = {};
        MoveTo(point);
        UpdateWindow(window->get_hwnd());
        return std::pair(rect_width(window->painted), rect_height(window->painted));
    };
    MoveTo(Background);

    EXPECT_EQ(paintedFor({200, 100}), std::pair(0, 0));
    EXPECT_EQ(paintedFor({20, 20}), std::pair(50, 30));
    EXPECT_EQ(See().At(20, 20), Red);
    EXPECT_EQ(paintedFor({21, 20}), std::pair(0, 0));
    EXPECT_EQ(paintedFor({200, 100}), std::pair(50, 30));
    EXPECT_EQ(See().At(20, 20), Blue);

    Watch(L"button", {L"onhover", L"onhoverleave"});
    EXPECT_EQ(paintedFor({20, 20}), std::pair(400, 300));
    MoveTo(Background);
    EXPECT_EQ(Raised(), L"button.onhover button.onhoverleave");
}

TEST_F(Mouse, AHoverRepaintsTextThatReachesBeyondItsItem)
{
    Load(R"(<layout><link class="text" value="Far too long for its item" rect="10,10,30,20" color="#0000FF">
        <onhover color="#FF0000"/></link></layout>)");
    MoveTo(Background);
    MoveTo(Middle(L"link"));
    const Screenshot hovered = See();
    Root().invalidate();
    EXPECT_EQ(See(), hovered);
}

TEST_F(Mouse, HoversItemsInScrolledViews)
{
    for (const std::string type : {"zri_control", "zri_child_window"}) {
        SCOPED_TRACE(type);
        Load(R"(<layout><view rect="20,20,220,220" clip="1" control.type=")" + type + R"(">
            <control.props scrollbars="1"/>
            <first rect="0,0,100,40"/>
            <row class="shape" rect="0,900,100,40" color="#0000FF"><onhover color="#FF0000"/></row>
        </view></layout>)");
        Root().ensure_item_visible(Item(L"row"));
        const POINT row = Middle(L"row");
        MoveTo(Background);
        ASSERT_EQ(See().At(row.x, row.y), Blue);
        MoveTo(row);
        EXPECT_EQ(See().At(row.x, row.y), Red);
        MoveTo(Background);
        EXPECT_EQ(See().At(row.x, row.y), Blue);
    }
}

TEST_F(Mouse, AThumbFollowsThePointerOutsideItsBarUntilTheCaptureEnds)
{
    for (const std::string type : {"zri_control", "zri_child_window"}) {
        SCOPED_TRACE(type);
        Load(R"(<layout><panel rect="0,0,220,220"><view rect="0,0,200,200" control.type=")" + type + R"(">
            <control.props scrollbars="1"/><content rect="0,0,100,1000"/>
        </view></panel></layout>)");
        ZriControlBase& view = ControlAt(L"view");
        const RECT thumb = view.get_scrollbar_item(SB_VERT)->find_child(L"thumb")->rect();
        const POINT grip = FromClient(view.get_hwnd(), {thumb.left + 3, thumb.top + 3});
        MoveTo(grip);
        MouseDown(grip);
        MoveTo({350, grip.y + 50});
        const LONG offset = view.get_scroll_offset().y;
        EXPECT_GT(offset, 200);

        MoveTo({grip.x, grip.y + 50});
        ReleaseCapture();
        EXPECT_FALSE(view.is_scrollbar_dragging());
        MoveTo({grip.x, grip.y + 60});
        MouseUp({grip.x, grip.y + 60});
        EXPECT_EQ(view.get_scroll_offset().y, offset);
    }
}

TEST_F(Mouse, TheWheelScrollsTheNearestWindowThatCan)
{
    Load(R"(<layout><view rect="0,0,200,200" control.type="zri_child_window">
        <content rect="0,0,1000,1000"/><inner rect="0,0,150,150" control.type="zri_child_window"/>
    </view></layout>)");
    TurnWheel({50, 50}, 1);
    EXPECT_EQ(ControlAt(L"view").get_scroll_offset().y, 30);
    Hold(false, true);
    TurnWheel({50, 50}, 2);
    EXPECT_EQ(ControlAt(L"view").get_scroll_offset().x, 60);
    EXPECT_EQ(ControlAt(L"view").get_scroll_offset().y, 30);
}

TEST_F(Mouse, ShowsTheHandOnlyOverAnActiveText)
{
    Load(R"(<layout><link class="text" value="Open" rect="0,0,50,50" active="1"/>
                    <label class="text" value="Name" rect="50,0,50,50"/></layout>)");
    const Cursors& cursors = Root().cursors();
    MoveTo(Middle(L"link"));
    EXPECT_EQ(cursors.current, cursors.hand);
    MoveTo(Middle(L"label"));
    EXPECT_EQ(cursors.current, cursors.arrow);

    // It leaves the window from the link and returns over no item.
    MoveTo(Middle(L"link"));
    SendMessageW(Root().get_hwnd(), WM_MOUSELEAVE, 0, 0);
    MoveTo(Background);
    EXPECT_EQ(cursors.current, cursors.arrow);
}

TEST_F(Mouse, SurvivesSlotsThatRemoveEverything)
{
    for (const wchar_t* signal : {L"onhover", L"onhoverleave", L"onbeforeclick", L"on_item_checked", L"onclick"}) {
        Load(R"(<layout><host rect="0,0,200,200" control.type="root_zri_control">
            <box class="shape" rect="0,0,50,50"><onclick color="#FF0000"/><onhover color="#0000FF"/></box>
        </host></layout>)");
        const Reaction removal(Item(L"box").get(), signal, [&] { Root().get_items()->clear(); });
        SignalBatch(Item(L"box").get(), signal).set_signal_options(false, true, 0);
        MoveTo({20, 20});
        Click(POINT{21, 20});
        MoveTo(Background);
        EXPECT_TRUE(Root().get_items()->empty()) << std::wstring(signal);
    }
}

} // namespace
