// Random scrolling beside a plain model. After each step the position, what the bars draw, the record of the window,
// the offset of the items and the place of a window among them must agree with the model.

#include "common/zri/controlcore/scrollbar.h"
#include "tests/zri/support/layoutfixture.h"

#include <random>

namespace {

using namespace ZRILibrary;

constexpr int BarWidth = 12;
constexpr int LineStep = 10;
constexpr int ShortestThumb = 30;

struct Axis {
    int position = 0;
    int total = 0;
    int page = 0;

    int Last() const { return std::max(total - page, 0); }
    void GoTo(int64_t wanted) { position = int(std::clamp<int64_t>(wanted, 0, Last())); }
    int ThumbLength(int track) const
    {
        return std::clamp(int(int64_t(track) * page / total), std::min(track, ShortestThumb), track);
    }
    int ThumbStart(int track) const
    {
        return Last() ? int(int64_t(track - ThumbLength(track)) * position / Last()) : 0;
    }
};

class RandomScrolling : public LayoutFixture, public testing::WithParamInterface<const char*> {
protected:
    void SetUp() override
    {
        Load(std::string(R"(<layout><view rect="20,30,200,200" control.type=")") + GetParam() + R"(">
                <control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>
                <block rect="0,0,500,900"/><edit rect="10,10,50,20" control.type="edit"/></view></layout>)");
        FitModel();
    }

    int Below(int limit) { return int(m_random() % unsigned(limit)); }
    ZriControlBase& View() const { return ControlAt(L"view"); }
    bool Shows(int bar) const { return m_model[bar].Last() > 0; }
    ZriScrollbar& Bar(int bar) const
    {
        return dynamic_cast<ZriScrollbar&>(*View().get_scrollbar_item(bar)->window_control);
    }

    // A part of a bar along its axis, and a point on the bar at a place along the axis.
    std::pair<int, int> Extent(int bar, const wchar_t* part) const
    {
        const RECT rect = Bar(bar).find_item_by_path(part)->rect();
        return bar == SB_VERT ? std::pair(rect.top, rect.bottom) : std::pair(rect.left, rect.right);
    }
    POINT PointOn(int bar, int place) const
    {
        const RECT rect = Bar(bar).get_rect();
        constexpr int middle = BarWidth / 2;
        return FromClient(View().get_hwnd(),
                          bar == SB_VERT ? POINT{rect.left + middle, place} : POINT{place, rect.top + middle});
    }

    void FitModel()
    {
        const SIZE view{Item(L"view")->get_width(), Item(L"view")->get_height()};
        const SIZE content{Item(L"block")->get_width(), Item(L"block")->get_height()};
        bool vertical = content.cy > view.cy;
        const bool horizontal = content.cx > view.cx - (vertical ? BarWidth : 0);
        vertical = vertical || content.cy > view.cy - (horizontal ? BarWidth : 0);
        m_model[SB_HORZ].page = view.cx - (vertical ? BarWidth : 0);
        m_model[SB_VERT].page = view.cy - (horizontal ? BarWidth : 0);
        m_model[SB_HORZ].total = content.cx;
        m_model[SB_VERT].total = content.cy;
        for (Axis& axis : m_model)
            axis.GoTo(axis.position);
    }

    std::string Step()
    {
        const int bar = Below(2);
        Axis& axis = m_model[bar];
        switch (Below(8)) {
        case 0: {
            const int position = Below(1500) - 200;
            View().SetScrollPos(bar, position, true);
            axis.GoTo(position);
            return "position " + std::to_string(position);
        }
        case 1: {
            const POINT offset{Below(900) - 100, Below(1500) - 200};
            View().SetScrollOffset(offset.x, offset.y);
            m_model[SB_HORZ].GoTo(offset.x);
            m_model[SB_VERT].GoTo(offset.y);
            return "offset";
        }
        case 2:
            Item(L"block")->set_layout_size({70 + Below(500), 70 + Below(1500)});
            View().update_scrollbars();
            FitModel();
            return "content";
        case 3:
            Item(L"view")->set_layout_size({100 + Below(200), 100 + Below(150)});
            Root().update_layout(true);
            FitModel();
            return "size";
        case 4: {
            const int notches = Below(7) - 3;
            TurnWheel({25, 35}, notches);
            Axis& turned = m_model[Shows(SB_VERT) ? SB_VERT : SB_HORZ];
            turned.GoTo(turned.position + notches * 3 * LineStep);
            return "wheel";
        }
        case 5:
            return Shows(bar) ? ClickArrow(bar) : "";
        case 6:
            return Shows(bar) ? ClickTrack(bar) : "";
        default:
            return Shows(bar) ? DragThumb(bar) : "";
        }
    }

    std::string ClickArrow(int bar)
    {
        const bool forward = Below(2);
        const auto [start, end] = Extent(bar, bar == SB_VERT ? forward ? L"bottom_arrow" : L"top_arrow"
                                              : forward      ? L"right_arrow"
                                                             : L"left_arrow");
        Click(PointOn(bar, (start + end) / 2));
        m_model[bar].GoTo(m_model[bar].position + (forward ? LineStep : -LineStep));
        return "arrow";
    }

    std::string ClickTrack(int bar)
    {
        Axis& axis = m_model[bar];
        const auto [start, end] = Extent(bar, L"track");
        const int place = Below(end - start);
        const int thumb = axis.ThumbStart(end - start);
        const int thumbEnd = thumb + axis.ThumbLength(end - start);
        Click(PointOn(bar, start + place));
        if (place < thumb)
            axis.GoTo(axis.position - axis.page);
        else if (place > thumbEnd)
            axis.GoTo(axis.position + axis.page);
        return "track";
    }

    std::string DragThumb(int bar)
    {
        Axis& axis = m_model[bar];
        const auto [start, end] = Extent(bar, L"track");
        const int length = axis.ThumbLength(end - start);
        const int thumb = axis.ThumbStart(end - start);
        const int distance = Below(300) - 150;
        const int grip = start + thumb + Below(length);
        Drag(PointOn(bar, grip), PointOn(bar, grip + distance));
        if (distance != 0 && end - start > length)
            axis.GoTo(int64_t(thumb + distance) * axis.Last() / (end - start - length));
        return "thumb";
    }

    void Compare()
    {
        const POINT position{m_model[SB_HORZ].position, m_model[SB_VERT].position};
        const auto expect = [&](POINT found, const char* what) {
            EXPECT_EQ(found.x, position.x) << what;
            EXPECT_EQ(found.y, position.y) << what;
        };
        ZriControlBase& view = View();
        expect(view.get_scroll_offset(), "the owner");
        const POINT list = view.get_items()->get_list_offset();
        expect({-list.x, -list.y}, "the items");
        if (view.is_window())
            expect({GetScrollPos(view.get_hwnd(), SB_HORZ), GetScrollPos(view.get_hwnd(), SB_VERT)}, "the window");
        const POINT corner = FromClient(Item(L"edit")->hwnd, {});
        expect({20 + 10 - corner.x, 30 + 10 - corner.y}, "a window among the items");

        for (const int bar : {SB_HORZ, SB_VERT}) {
            EXPECT_EQ(view.get_scrollbar_item(bar)->is_visible(), Shows(bar)) << bar;
            if (!Shows(bar))
                continue;
            const auto [start, end] = Extent(bar, L"track");
            const int thumb = start + m_model[bar].ThumbStart(end - start);
            EXPECT_EQ(Extent(bar, L"thumb"), std::pair(thumb, thumb + m_model[bar].ThumbLength(end - start))) << bar;
        }
    }

    std::mt19937 m_random{1}; // NOLINT(cert-msc51-cpp): a failure must repeat
    Axis m_model[2];          // SB_HORZ, SB_VERT
};

INSTANTIATE_TEST_SUITE_P(, RandomScrolling, testing::Values("zri_control", "zri_child_window"),
                         [](const auto& type) { return std::string(type.param); });

TEST_P(RandomScrolling, AgreesWithAPlainModel)
{
    std::string steps;
    for (int step = 0; step < 3000 && !HasFailure(); ++step) {
        steps += Step() + ", ";
        SCOPED_TRACE(steps);
        Compare();
    }
    EXPECT_FALSE(HasStalePixels());
}

} // namespace
