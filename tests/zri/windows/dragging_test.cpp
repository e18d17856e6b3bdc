// Dragging items within a window and from one window to another.

#include "tests/zri/windows/windowfixture.h"

using namespace ZRILibrary;

namespace {

// A root window of this kind shows a picture of the dragged item.
class OwnerWindow : public ZriRootWindowBaseImpl {
public:
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override
    {
        MessageMap handlers(*this, message, result);
        handlers.On(WM_ZRI_QUERY_OWNER, [] { return 1; });
        return handlers.Handled() ||
               ZriRootWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
    }

    // As a window does for a file that is dropped on it.
    LONG DropNewItem(const std::wstring& name, POINT point)
    {
        m_drag.item = ZRItem::make_named(name);
        return zri::signals::raise_at_window<uint64_t, LONG, LONG>(get_hwnd(), L"EndDnd", uintptr_t(get_hwnd()),
                                                                   point.x, point.y);
    }
};

class Dragging : public LayoutFixture {
protected:
    static constexpr POINT Nowhere{150, 250};

    void SetUp() override
    {
        Load(R"(<layout>
            <left control.type="zri_child_window" rect="0,0,100,200" layout.type="column" layout.spacing="0">
                <a class="shape" color="#FF0000" size="100,40" drag="move" drop="insert" active="1"/>
                <b class="shape" color="#0000FF" size="100,40" drag="move" drop="insert"/>
                <c class="shape" color="#00FF00" size="100,40" drag="copy"/>
            </left>
            <loose class="shape" color="#FF0000" rect="120,10,50,40" drag="move"/>
            <right control.type="zri_child_window" rect="200,0,200,200"><bin drop="add"/></right>
        </layout>)",
             std::make_shared<OwnerWindow>());
    }

    std::wstring Names(const std::wstring& parent) const
    {
        std::wstring names;
        for (const ItemPtr& item : Item(parent)->ensure_children())
            names += item->name;
        return names;
    }

    void PickUp(const std::wstring& name)
    {
        const POINT point = Middle(name);
        MoveTo(point);
        MouseDown(point);
        for (LONG step = 1; step <= 3; ++step)
            MoveTo({point.x + step, point.y});
    }

    bool IsDragging() const { return zri::signals::raise_at_window(Root().get_hwnd(), L"DragDropInProgress") == 0; }
};

TEST_F(Dragging, MovesAndCopiesItemsToTheWindowUnderThePointer)
{
    SignalSpy<> clicks(Item(L"a").get(), L"onclick");
    PickUp(L"a");
    EXPECT_TRUE(IsDragging());
    MoveTo(Nowhere);
    EXPECT_EQ(See().Count(White, {110, 240, 190, 260}), 0u); // the picture of the item
    MouseUp(Middle(L"bin"));
    EXPECT_FALSE(IsDragging());
    EXPECT_EQ(GetCapture(), nullptr);
    EXPECT_EQ(See().At(Nowhere.x, Nowhere.y), White);

    Drag(Middle(L"c"), {210, 190});
    Drag(Middle(L"loose"), {390, 10});
    EXPECT_EQ(Names(L"left"), L"bc");
    EXPECT_EQ(Names(L"bin"), L"acloose");
    EXPECT_EQ(clicks.count, 0);
}

TEST_F(Dragging, DoesNotBeginWithoutTheButton)
{
    // The window sees a press whose release goes elsewhere, as when a slot opens a dialog.
    SendMessageW(Root().get_hwnd(), WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(140, 30));
    for (LONG step = 0; step < 5; ++step)
        MoveTo({140 + step, 30});
    EXPECT_FALSE(IsDragging());
}

TEST_F(Dragging, ReordersAList)
{
    PickUp(L"b");
    MouseUp({50, 10});
    EXPECT_EQ(Names(L"left"), L"bac");
}

TEST_F(Dragging, AWindowCanDropAnItemWithoutTheMouse)
{
    EXPECT_EQ(dynamic_cast<OwnerWindow&>(Root()).DropNewItem(L"new", Middle(L"bin")), 0);
    EXPECT_EQ(Names(L"bin"), L"new");
    EXPECT_FALSE(IsDragging());
}

TEST_F(Dragging, ChangesNothingWhenItEndsInAnyOtherWay)
{
    MoveTo(Nowhere);
    const Screenshot before = See();
    const std::function<void()> endings[] = {
        [&] { MouseUp(Nowhere); },
        [&] {
            MouseUp({-50, -50});
        },
        [&] {
            MoveTo(Middle(L"bin"));
            ReleaseCapture();
            MouseUp(Middle(L"bin"));
        },
        [&] {
            EnableWindow(Item(L"right")->hwnd, FALSE);
            MouseUp(Middle(L"bin"));
            EnableWindow(Item(L"right")->hwnd, TRUE);
        },
    };
    for (const auto& end : endings) {
        for (const wchar_t* const name : {L"b", L"c", L"loose"}) {
            PickUp(name);
            ASSERT_TRUE(IsDragging());
            end();
            EXPECT_FALSE(IsDragging());
            EXPECT_EQ(Names(L"left"), L"abc");
            EXPECT_EQ(Names(L"bin"), L"");
            EXPECT_TRUE(See() == before);
        }
    }
}

TEST_F(Dragging, SurvivesTheEndOfItsWindows)
{
    PickUp(L"a");
    MoveTo(Middle(L"bin"));
    Root().get_items()->remove_by_name(L"left");
    Root().get_items()->remove_by_name(L"right");
    MoveTo(Nowhere);
    MouseUp(Nowhere);
    EXPECT_FALSE(IsDragging());

    PickUp(L"loose");
    Close();
    EXPECT_EQ(GetCapture(), nullptr);
}

} // namespace
