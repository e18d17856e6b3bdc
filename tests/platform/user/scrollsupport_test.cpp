// Scrolling of a control with larger content: the offset, the bars, and the messages to the window.

#include "platform/scrollsupport.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Bars that clamp their position to their own range and call back, as drawn bars do.
class Scrolled : public ScrollSupport {
public:
    Scrolled()
    {
        SetTotalSize(300, 1000);
        SetClientSize(100, 200);
        moves.clear();
    }

    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL) override
    {
        SCROLLINFO& kept = bars[bar];
        if (info->fMask & SIF_RANGE)
            kept.nMax = info->nMax;
        if (info->fMask & SIF_PAGE)
            kept.nPage = info->nPage;
        if ((info->fMask & SIF_POS) && kept.nPos != info->nPos) {
            kept.nPos = info->nPos;
            SetScrollOffset(bars[SB_HORZ].nPos, bars[SB_VERT].nPos);
        }
        return 0;
    }
    BOOL GetScrollInfo(int bar, SCROLLINFO* info) override
    {
        info->nTrackPos = bars[bar].nTrackPos;
        return TRUE;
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

    SCROLLINFO bars[2] = {};
    std::vector<POINT> moves;
};

WPARAM Wheel(int delta)
{
    return MAKEWPARAM(0, uintptr_t(delta));
}

TEST(ScrollSupport, HoldsTheOffsetWithinTheContent)
{
    Scrolled control;
    EXPECT_EQ(control.bars[SB_VERT].nMax, 999);
    EXPECT_EQ(control.bars[SB_VERT].nPage, 200u);
    control.SetScrollOffset(-5, 5000);
    EXPECT_EQ(control.GetScrollOffset().x, 0);
    EXPECT_EQ(control.GetScrollOffset().y, 800);
    EXPECT_EQ(control.bars[SB_VERT].nPos, 800);
    ASSERT_EQ(control.moves.size(), 1u);
    EXPECT_EQ(control.moves[0].y, -800);

    // The window grows: the end of the content stays at its end.
    control.Send(WM_SIZE, 0, MAKELPARAM(100, 700));
    EXPECT_EQ(control.GetScrollOffset().y, 300);
    EXPECT_EQ(control.moves.back().y, 500);
    control.SetTotalSize(50, 60);
    EXPECT_EQ(control.GetScrollOffset().y, 0);
    EXPECT_EQ(control.bars[SB_VERT].nPos, 0);
    control.SetPageSize(500, 500);
    EXPECT_EQ(control.GetPageSize().cy, 60);
}

TEST(ScrollSupport, FollowsBarsAndWheel)
{
    struct Case {
        UINT message;
        WPARAM wParam;
        POINT offset;
    };
    const Case steps[] = {
        {WM_VSCROLL, SB_LINEDOWN, {0, 10}},      {WM_VSCROLL, SB_PAGEDOWN, {0, 210}},
        {WM_VSCROLL, SB_LINEUP, {0, 200}},       {WM_HSCROLL, SB_BOTTOM, {200, 200}},
        {WM_VSCROLL, SB_TOP, {200, 0}},          {WM_VSCROLL, SB_THUMBTRACK, {200, 650}},
        {WM_MOUSEWHEEL, Wheel(120), {200, 620}}, {WM_MOUSEWHEEL, Wheel(-20), {200, 620}}, // half a line
        {WM_MOUSEWHEEL, Wheel(-20), {200, 630}}, {WM_MOUSEHWHEEL, Wheel(-120), {170, 630}},
    };
    Scrolled control;
    control.bars[SB_VERT].nTrackPos = 650;
    for (const Case& step : steps) {
        EXPECT_TRUE(control.Send(step.message, step.wParam));
        EXPECT_EQ(control.GetScrollOffset().x, step.offset.x) << step.message << ' ' << step.wParam;
        EXPECT_EQ(control.GetScrollOffset().y, step.offset.y) << step.message << ' ' << step.wParam;
    }
    control.SetClientSize(300, 1000);
    EXPECT_FALSE(control.Send(WM_MOUSEWHEEL, Wheel(120))) << "a window around it may scroll";
}

} // namespace
