// Window objects: which messages reach them, where unhandled ones go, and the destruction of object and window.

#include "platform/windowimpl.h"

#include "windowfixture.h"

#include <functional>
#include <stdexcept>

namespace {

// Passes every message to the test's handler.
class Panel : public CWindowImpl, public MessageHandling {
public:
    static constexpr WindowClass Class{L"TestPanel", ChildStyle};

    BOOL ProcessWindowMessage(HWND, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD) override
    {
        seen.push_back(message);
        return handler && handler(message, wParam, lParam, result);
    }
    void OnFinalMessage(HWND window) override
    {
        EXPECT_EQ(GetWindowHandle(), nullptr);
        ended.push_back(window);
    }
    std::shared_ptr<void> HoldObject() override { return self.lock(); }

    std::function<BOOL(UINT, WPARAM, LPARAM, LRESULT&)> handler;
    std::vector<UINT> seen;
    std::vector<HWND> ended;
    std::weak_ptr<Panel> self;
};

class WindowObjects : public Windows {};

TEST_F(WindowObjects, ReceiveEveryMessageFromTheFirstToTheLast)
{
    Panel panel;
    panel.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        EXPECT_NE(panel.GetWindowHandle(), nullptr) << message;
        return FALSE;
    };
    const HWND window = panel.Create(Panel::Class, main);
    ASSERT_NE(window, nullptr);
    EXPECT_EQ(DWORD(GetWindowLongW(window, GWL_STYLE)), 0x46000000u);
    EXPECT_EQ(panel.Create(Panel::Class, main), nullptr) << "one window for an object";
    DestroyWindow(main);
    EXPECT_EQ(panel.seen.front(), WM_NCCREATE);
    EXPECT_EQ(panel.seen.back(), WM_NCDESTROY);
    EXPECT_EQ(panel.ended, std::vector{window});
}

TEST_F(WindowObjects, MayEndInsideTheirOwnHandlers)
{
    for (const UINT message : {WM_CREATE, WM_SIZE, WM_CLOSE, WM_DESTROY, WM_NCDESTROY}) {
        auto panel = std::make_shared<Panel>();
        panel->self = panel;
        panel->handler = [&](UINT number, WPARAM, LPARAM, LRESULT&) {
            if (number == message)
                panel.reset(); // held for as long as the handler runs
            return FALSE;
        };
        const HWND window = panel->Create(Panel::Class, main);
        SendMessageW(window, WM_CLOSE, 0, 0);
        EXPECT_EQ(panel, nullptr) << message;
        EXPECT_FALSE(IsWindow(window)) << message;
    }
    EXPECT_EQ(GetWindow(main, GW_CHILD), nullptr);
}

TEST_F(WindowObjects, LearnOfTheEndAlsoWhenTheirHandlerThrows)
{
    SetProcedureExceptionHook([](const wchar_t*, UINT) {});
    Panel panel;
    panel.handler = [](UINT message, WPARAM, LPARAM, LRESULT&) -> BOOL {
        return message == WM_NCDESTROY ? throw std::runtime_error("last words") : FALSE;
    };
    DestroyWindow(panel.Create(Panel::Class, main));
    EXPECT_EQ(panel.ended.size(), 1u);
    SetProcedureExceptionHook(nullptr);
}

TEST_F(WindowObjects, LeaveTheRestToTheClassTheyAreBuiltOn)
{
    TestWindows::Create(0, main); // registers the class
    static constexpr WindowClass record{L"TestPanelOnControl", EditStyle, L"TestWindow"};
    On(WM_USER, [](const ReceivedMessage&) { return 7; });
    Panel panel;
    const HWND window = panel.Create(record, main, WS_VISIBLE);
    EXPECT_EQ(DWORD(GetWindowLongW(window, GWL_STYLE)), 0x56010000u);
    EXPECT_EQ(SendMessageW(window, WM_USER, 0, 0), 7);
    panel.handler = [](UINT message, WPARAM, LPARAM, LRESULT& result) {
        result = 8;
        return BOOL(message == WM_USER);
    };
    EXPECT_EQ(SendMessageW(window, WM_USER, 0, 0), 8);

    Panel other;
    EXPECT_EQ(other.Create({L"TestPanelOnNothing", ChildStyle, L"NoSuchClass"}, main), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_CLASS_DOES_NOT_EXIST);
    EXPECT_EQ(other.Create({L"TestWindow", ChildStyle}, main), nullptr) << "its windows would not know the object";
}

TEST_F(WindowObjects, FindTheHandlerOfAMessage)
{
    Panel panel;
    std::string order;
    panel.handler = [&](UINT message, WPARAM wParam, LPARAM, LRESULT& result) -> BOOL {
        MessageMap handlers(panel, message, result);
        const auto leave = [&](char name) {
            order += name;
            panel.SetMsgHandled(FALSE);
            return 1;
        };
        handlers.On(WM_USER, [&] { return leave('a'); });
        handlers.On(WM_USER, WM_USER + 1, [&] {
            order += 'b';
            if (wParam) // re-enters the same object
                SendMessageW(panel.GetWindowHandle(), WM_USER + 2, 0, 0);
            return 2;
        });
        handlers.On(WM_USER + 2, [&] { return leave('c'); });
        return handlers.Handled();
    };
    const HWND window = panel.Create(Panel::Class, main);
    EXPECT_EQ(SendMessageW(window, WM_USER, 1, 0), 2) << "the inner message has left the flag alone";
    EXPECT_EQ(order, "abc");
    EXPECT_EQ(SendMessageW(window, WM_USER + 2, 0, 0), 0);
}

TEST_F(WindowObjects, GetTheirNotificationsBackFromTheParent)
{
    On(WM_COMMAND, [](const ReceivedMessage& received) -> std::optional<LRESULT> {
        LRESULT result = 0;
        return ReflectNotification(received.message, received.wParam, received.lParam, result) ? std::optional(result)
                                                                                               : std::nullopt;
    });
    TestWindows::Handlers()[WM_CTLCOLORSTATIC] = TestWindows::Handlers()[WM_COMMAND];
    TestWindows::Handlers()[WM_NOTIFY] = TestWindows::Handlers()[WM_COMMAND];
    Panel panel;
    LRESULT brush = 0;
    panel.handler = [&](UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) -> BOOL {
        if (message == OCM_COMMAND)
            result = 5;
        else if (message == OCM_BASE + WM_CTLCOLORSTATIC)
            result = brush;
        else
            return HandleReflectedByDefault(panel.GetWindowHandle(), message, wParam, lParam, result);
        return TRUE;
    };
    const HWND window = panel.Create(Panel::Class, main);
    const auto source = reinterpret_cast<LPARAM>(window);
    EXPECT_EQ(SendMessageW(main, WM_COMMAND, 0, source), 5);
    EXPECT_EQ(SendMessageW(main, WM_COMMAND, 0, 0), 0) << "a menu, no control";
    NMHDR header{window, 0, -1};
    EXPECT_EQ(SendMessageW(main, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&header)), 0);

    LRESULT result = 0;
    EXPECT_FALSE(ReflectNotification(WM_CTLCOLORSTATIC, 0, source, result)) << "no brush: the usual colours";
    brush = 9;
    EXPECT_TRUE(ReflectNotification(WM_CTLCOLORSTATIC, 0, source, result));
    EXPECT_EQ(result, 9);
}

TEST_F(WindowObjects, MayOnlyReceiveMessages)
{
    Panel panel;
    const HWND window = panel.Create({L"TestMessages", ControlStyle}, HWND_MESSAGE);
    ASSERT_NE(window, nullptr);
    EXPECT_EQ(DWORD(GetWindowLongW(window, GWL_STYLE)) & ~WS_VISIBLE, 0x46000000u);
    EXPECT_FALSE(IsWindowVisible(window));
}

} // namespace
