// Random use of every page. The sanitizers are the judge, with a few things that must hold after any use.
//
// A plain run always does the same. For other actions: test_gallery --gtest_shuffle --gtest_repeat=20, and to repeat
// one of those runs, --gtest_shuffle --gtest_random_seed=N.

#include "platform/controls.h"
#include "platform/text.h"
#include "tests/gallery/gallery.h"
#include "tests/zri/windows/windowfixture.h"

#include <random>

using namespace ZRILibrary;

namespace {

constexpr int Steps = 100;

constexpr const char* Keys[] = {
    "Tab",        "Shift+Tab",  "Return",     "Ctrl+Return", "Escape",     "Space",     "Menu",     "F2",
    "F4",         "Alt+Down",   "Up",         "Down",        "Down",       "Left",      "Right",    "Home",
    "End",        "PgUp",       "PgDown",     "Shift+Up",    "Shift+Down", "Shift+End", "Ctrl+End", "Ctrl+Left",
    "Shift+Left", "Ctrl+Right", "Ctrl+Space", "Backspace",   "Delete",     "Insert",    "Ctrl+A",   "Ctrl+C",
    "Ctrl+V",     "Ctrl+X",     "Ctrl+Z",     "Ctrl+Y",      "+",          "-",         "*"};

constexpr const wchar_t* Texts[] = {L"a", L"Ap", L"7", L"-", L"99999999999999999999", L"1.2.", L", ", L"\\", L"ж😀"};

class RandomUse : public LayoutFixture, public testing::WithParamInterface<std::string> {
protected:
    RandomUse()
    {
        ShowPage();
        Show(m_window);
    }

    void ShowPage() { m_window->ShowPage(m_title); }

    void Act()
    {
        Hold(OneIn(8), OneIn(8));
        const std::function<void()> actions[] = {
            [&] { MoveTo(AnyPoint()); },      [&] { Click(AnyPoint()); },
            [&] { Click(AnyPoint()); },       [&] { Click(AnyPoint(), OneIn(8) ? Button::Middle : Button::Right); },
            [&] { DoubleClick(AnyPoint()); }, [&] { DragAnything(); },
            [&] { TurnAnyWheel(); },          [&] { PressAnyKey(); },
            [&] { PressAnyKey(); },           [&] { PressAnyKey(); },
            [&] { Type(AnyOf(Texts)); },      [&] { Disturb(); },
        };
        AnyOf(actions)();
        Hold(false, false);
        if (Item(L"gallery_title")->props.text != m_title)
            ShowPage();
    }

private:
    int Below(int limit) { return int(m_random() % unsigned(std::max(limit, 1))); }
    bool OneIn(int count) { return Below(count) == 0; }

    template <class Choice, size_t Count>
    const Choice& AnyOf(const Choice (&choices)[Count])
    {
        return choices[Below(Count)];
    }

    POINT PointIn(HWND window, const RECT& area)
    {
        return FromClient(window,
                          {area.left + Below(area.right - area.left), area.top + Below(area.bottom - area.top)});
    }

    // Walks down the item tree, so a small button is hit as often as a large panel.
    POINT PointAtOrBelow(const ItemPtr& item, HWND window)
    {
        RECT area = item->rect();
        if (item->has_window()) {
            window = item->hwnd;
            GetClientRect(window, &area);
        }
        const ItemPtr child = item->children ? item->child_at(size_t(Below(int(item->children->size())))) : nullptr;
        return child && child->is_visible() && !OneIn(8) ? PointAtOrBelow(child, window) : PointIn(window, area);
    }

    POINT AnyPoint()
    {
        const HWND root = Root().get_hwnd();
        if (OneIn(10))
            return PointIn(root, {180, -40, 940, 640});
        const HWND popup = OpenPopup();
        if (RECT area; popup && !OneIn(3) && GetClientRect(popup, &area))
            return PointIn(popup, area);
        const ItemPtr dialog = Root().get_popup_item();
        return PointAtOrBelow(dialog && !OneIn(4) ? dialog : Item(L"gallery_page"), root);
    }

    // A menu or a drop-down list, whichever control has opened it.
    HWND OpenPopup() const
    {
        std::pair<HWND, HWND> rootAndPopup{Root().get_hwnd(), nullptr};
        const auto note = [](HWND window, LPARAM result) -> BOOL {
            auto& [root, popup] = *reinterpret_cast<std::pair<HWND, HWND>*>(result);
            if (window != root && IsWindowVisible(window))
                popup = window;
            return TRUE;
        };
        EnumThreadWindows(GetCurrentThreadId(), note, reinterpret_cast<LPARAM>(&rootAndPopup));
        return rootAndPopup.second;
    }

    void PressAnyKey() { Press(AnyOf(Keys)); }

    void TurnAnyWheel()
    {
        const POINT point = AnyPoint();
        TurnWheel(point, Below(21) - 10);
    }

    void DragAnything()
    {
        POINT point = AnyPoint();
        MoveTo(point);
        MouseDown(point);
        for (int move = 0; move < 5; ++move) {
            point = move < 3 ? POINT{point.x + Below(21) - 10, point.y + Below(21) - 10} : AnyPoint();
            MoveTo(point);
            if (OneIn(20))
                PressAnyKey();
            else if (OneIn(20))
                Disturb();
        }
        MouseUp(point);
    }

    // What the program or the desktop may do at any moment, whatever is open.
    void Disturb()
    {
        const HWND root = Root().get_hwnd();
        const auto resize = [&](int smallest) {
            const SIZE size{smallest + Below(1000 - smallest), smallest + Below(700 - smallest)};
            MoveWindow(root, 20, 20, size.cx, size.cy, TRUE);
            RunPending();
        };
        const std::function<void()> disturbances[] = {
            [&] { ShowPage(); },
            [&] { resize(450); },
            [&] { resize(0), resize(450); },
            [&] { SetFocus(OneIn(2) ? root : nullptr); },
            [&] { ReleaseCapture(); },
            [&] { AskAQuestion(); },
        };
        AnyOf(disturbances)();
        RunPending();
    }

    // The use goes on inside the box's own message loop.
    void AskAQuestion()
    {
        if (m_asking || Root().get_popup_item())
            return;
        m_asking = true;
        Later([this] { ActInQuestion(); });
        Root().message_box_of_kind(L"A question", 1 + Below(6), {}, true);
        m_asking = false;
    }

    void ActInQuestion()
    {
        if (!Root().is_popup_visible()) { // the box is still being loaded
            if (m_asking)
                Later([this] { ActInQuestion(); });
            return;
        }
        for (int step = Below(4); step > 0; --step)
            Act();
        if (OneIn(2))
            ShowPage();
        else
            Root().close_popup();
    }

    const std::wstring m_title = WideFromUtf8(GetParam());
    const std::shared_ptr<GalleryWindow> m_window = std::make_shared<GalleryWindow>();
    std::mt19937 m_random{uint32_t(testing::UnitTest::GetInstance()->random_seed() * GTEST_FLAG_GET(shuffle))};
    bool m_asking = false;
};

TEST_P(RandomUse, LeavesAWindowThatWorks)
{
    const size_t windows = CountWindows();
    for (int step = 0; step < Steps; ++step) {
        Act();
        // Between actions only a date picker with an open calendar may hold the mouse.
        ASSERT_TRUE(!GetCapture() || SendMessageW(GetCapture(), DTM_GETMONTHCAL, 0, 0)) << "step " << step;
        ASSERT_EQ(Root().DragDropInProgress(), 1) << "step " << step;
    }

    MoveWindow(Root().get_hwnd(), 20, 20, 900, 600, TRUE);
    MoveTo({0, 0});
    ShowPage();
    RunPending();
    EXPECT_EQ(GetCapture(), nullptr);
    EXPECT_EQ(CountWindows(), windows);
    Click(L"gallery_menu/entry0");
    EXPECT_EQ(Item(L"gallery_title")->props.text, GalleryPage::All().begin()->first);
    std::vector<std::wstring> errors = LoggedErrors();
    // noprograms.cpp refuses to open links.
    std::erase_if(errors, [](const std::wstring& line) { return line.find(L"control_links.cpp") != line.npos; });
    EXPECT_EQ(errors, std::vector<std::wstring>());
}

std::vector<std::string> Titles()
{
    std::vector<std::string> titles;
    for (const auto& page : GalleryPage::All())
        titles.push_back(Utf8FromWide(page.first));
    return titles;
}

std::string TestName(const testing::TestParamInfo<std::string>& title)
{
    std::string name = title.param;
    std::erase_if(name, [](char character) { return !isalpha(character); });
    return name;
}

INSTANTIATE_TEST_SUITE_P(Gallery, RandomUse, testing::ValuesIn(Titles()), TestName);

} // namespace
