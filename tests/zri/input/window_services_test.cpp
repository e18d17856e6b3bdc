// Searches among windows, window timers, and message boxes for code without a window.

#include "common/zri/app/message_boxes.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/windows/window_timers.h"
#include "tests/zri/support/layoutfixture.h"

#include <future>

using namespace ZRILibrary;

namespace {

using WindowServices = LayoutFixture;

TEST_F(WindowServices, SearchesVisitTheWindowThenItsParentsThenItsChildren)
{
    Load("<layout><a/></layout>");
    const HWND root = Root().get_hwnd();
    const auto child = [](HWND parent) {
        return CreateWindowExW(0, L"STATIC", nullptr, WS_CHILD, 0, 0, 1, 1, parent, nullptr, nullptr, nullptr);
    };
    const HWND upper = child(root);
    const HWND inner = child(upper);
    const HWND lower = child(root);
    const auto visited = [](HWND start, unsigned flags) { return find_windows(start, IsWindow, flags); };

    EXPECT_EQ(visited(upper, FindSelf | FindParents | FindChildren), (std::vector{upper, root, inner}));
    EXPECT_EQ(visited(root, FindChildren), (std::vector{upper, inner, lower}));
    EXPECT_EQ(visited(root, FindChildren | FindBottomUp | FindShallow), (std::vector{lower, upper}));
    EXPECT_EQ(visited(inner, FindParents | FindShallow), std::vector{upper});
    EXPECT_EQ(find_root_window(inner), root);
    DestroyWindow(upper);
    EXPECT_FALSE(find_root_window(inner));
}

TEST_F(WindowServices, TimersRestartOnlyTheirOwnAndEndWithTheirService)
{
    Load("<layout><a/></layout>");
    const HWND window = Root().get_hwnd();
    UINT_PTR id = 0;
    {
        WindowTimers timers(window);
        id = timers.restart_timer(0, 60'000);
        EXPECT_EQ(id, 0xFF01U);
        EXPECT_TRUE(timers.restart_timer(id, 60'000));
        EXPECT_FALSE(timers.restart_timer(id - 1, 60'000));
        EXPECT_FALSE(timers.restart_timer(id + 1, 60'000));
    }
    EXPECT_FALSE(KillTimer(window, id));

    WindowTimers orphan(nullptr);
    EXPECT_FALSE(orphan.start_timer(1));
    EXPECT_EQ(orphan.take_timer_id(), 0xFF01U);
}

class PresetResultWindow : public ZriRootWindowBaseImpl {
public:
    LONG show_message_box_from_node(const HVNodePtr& node) override
    {
        request = node;
        return answer;
    }

    HVNodePtr request;
    LONG answer = S_OK;
};

TEST_F(WindowServices, AMessageBoxReturnsTheResultOfTheRootWindow)
{
    const auto window = std::make_shared<PresetResultWindow>();
    Load("<layout><a/></layout>", window);
    for (const auto& [answer, expected] :
         {std::pair(S_OK, DialogResult::Accepted), std::pair(E_FAIL, DialogResult::Rejected),
          std::pair(E_ABORT, DialogResult::Cancelled)}) {
        window->answer = answer;
        EXPECT_EQ(message_box_of_kind(L"Sure?", MessageBoxYesNo), expected);
    }
    EXPECT_EQ(window->request.GetStringAttribute(L"xmlPath"), L"file://yesno_message_box.xml");
    EXPECT_EQ(window->request.GetLongAttribute(L"exec"), 1);

    // The UI thread runs no message here, so a caller that waited for it would never return.
    window->request = nullptr;
    EXPECT_EQ(std::async([] { return message_box_of_kind(L"Note", 7, true); }).get(), DialogResult::None);
    ASSERT_TRUE(RunUntil([&] { return bool(window->request); }));
    EXPECT_EQ(window->request.GetStringAttribute(L"xmlPath"), L"file://warning_message_box.xml");
    EXPECT_EQ(window->request.GetStringAttribute(L"message"), L"Note");
    EXPECT_EQ(window->request.GetLongAttribute(L"exec"), 0);
}

TEST_F(WindowServices, AQuestionThatCannotBeShownIsNotAccepted)
{
    Load("<layout><a/></layout>", std::make_shared<PresetResultWindow>());
    ShowWindow(Root().get_hwnd(), SW_HIDE);
    EXPECT_EQ(message_box_of_kind(L"Sure?", MessageBoxYesNo), DialogResult::Rejected);
    EXPECT_EQ(CountLogged(L"no window to show the message box in"), 1U);
}

} // namespace
