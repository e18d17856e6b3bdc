// The scroll position on its own: its limits, its steps, and what is told of a change.

#include "common/zri/controlcore/scroll_support.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using namespace ZRILibrary;

class Scrolled : public ScrollSupport {
public:
    Scrolled()
    {
        SetScrollSizes({300, 1000}, {100, 200});
        moves.clear();
    }

    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL) override
    {
        told[bar] = *info;
        return 0;
    }
    int ScrollWindowEx(int dx, int dy, const RECT*, const RECT*, HRGN, RECT*, UINT) override
    {
        moves.push_back({dx, dy});
        return 0;
    }
    bool Send(UINT message, WPARAM wParam, LPARAM lParam = 0)
    {
        LRESULT result;
        return ProcessScrollMessage(message, wParam, lParam, result);
    }

    SCROLLINFO told[2] = {};
    std::vector<POINT> moves;
};

WPARAM Wheel(int delta)
{
    return MAKEWPARAM(0, uintptr_t(delta));
}

TEST(ScrollSupport, HoldsThePositionWithinTheContent)
{
    Scrolled control;
    EXPECT_EQ(control.told[SB_VERT].nMax, 999);
    EXPECT_EQ(control.told[SB_VERT].nPage, 200u);
    control.SetScrollOffset(-5, 5000);
    EXPECT_EQ(control.GetScrollOffset().x, 0);
    EXPECT_EQ(control.GetScrollOffset().y, 800);
    EXPECT_EQ(control.told[SB_VERT].nPos, 800);
    ASSERT_EQ(control.moves.size(), 1u);
    EXPECT_EQ(control.moves[0].y, -800);

    // The view grows: the end of the content stays at its end, unless the content grows too.
    control.SetScrollSizes({300, 1000}, {100, 700});
    EXPECT_EQ(control.GetScrollOffset().y, 300);
    EXPECT_EQ(control.moves.back().y, 500);
    control.SetScrollSizes({300, 1500}, {100, 900});
    EXPECT_EQ(control.GetScrollOffset().y, 300);
    control.SetScrollSizes({50, 60}, {100, 900});
    EXPECT_EQ(control.GetScrollOffset().y, 0);
    EXPECT_EQ(control.told[SB_VERT].nPos, 0);
}

TEST(ScrollSupport, FollowsBarMessagesAndTheWheel)
{
    struct Case {
        UINT message;
        WPARAM wParam;
        POINT offset;
    };
    const Case steps[] = {
        {WM_VSCROLL, SB_LINEDOWN, {0, 10}},      {WM_VSCROLL, SB_PAGEDOWN, {0, 210}},
        {WM_VSCROLL, SB_LINEUP, {0, 200}},       {WM_HSCROLL, SB_BOTTOM, {200, 200}},
        {WM_VSCROLL, SB_TOP, {200, 0}},          {WM_VSCROLL, MAKEWPARAM(SB_THUMBTRACK, 650), {200, 650}},
        {WM_MOUSEWHEEL, Wheel(120), {200, 620}}, {WM_MOUSEWHEEL, Wheel(-20), {200, 620}}, // half a line
        {WM_MOUSEWHEEL, Wheel(-20), {200, 630}}, {WM_MOUSEHWHEEL, Wheel(-120), {170, 630}},
    };
    Scrolled control;
    for (const Case& step : steps) {
        EXPECT_TRUE(control.Send(step.message, step.wParam));
        EXPECT_EQ(control.GetScrollOffset().x, step.offset.x) << step.message << ' ' << step.wParam;
        EXPECT_EQ(control.GetScrollOffset().y, step.offset.y) << step.message << ' ' << step.wParam;
    }
    control.SetScrollSizes({300, 1000}, {300, 1000});
    EXPECT_FALSE(control.Send(WM_MOUSEWHEEL, Wheel(120))) << "a window around it may scroll";
}

} // namespace
