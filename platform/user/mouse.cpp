// Translates mouse records into messages: finds the target window, sets the cursor and interprets clicks.

#include "platform/doubleclick.h"
#include "platform/user/dispatch.h"
#include "platform/user/focus.h"
#include "platform/user/input.h"
#include "platform/user/windowtable.h"

#include <cstdlib>
#include <optional>

namespace User {

namespace {

using Kind = InputRecord::Kind;

constexpr DWORD doubleClickTime = 500;
constexpr int doubleClickDistance = 4;
constexpr UINT toNonClient = WM_MOUSEMOVE - WM_NCMOUSEMOVE;

struct Target {
    WindowPtr window;
    LRESULT hit = HTCLIENT;
};

RECT ScreenRect(POINT corner, SIZE size)
{
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

// A disabled child passes the mouse to its parent; HTTRANSPARENT passes it to the window below.
std::optional<Target> HitTest(const WindowPtr& window, POINT point)
{
    const RECT whole = ScreenRect(window->Corner(), window->Size());
    if (!window->IsShown() || (window->parent && window->IsDisabled()) || !PtInRect(&whole, point))
        return std::nullopt;
    const RECT client = ScreenRect(window->ClientCorner(), {window->ClientSize().right, window->ClientSize().bottom});
    if (PtInRect(&client, point))
        for (const WindowPtr& child : ChildrenOf(*window))
            if (std::optional<Target> target = HitTest(child, point))
                return target;
    const LRESULT hit = CallWindow(window, WM_NCHITTEST, 0, MAKELPARAM(uintptr_t(point.x), uintptr_t(point.y)));
    return hit == HTTRANSPARENT ? std::nullopt : std::optional(Target{window, hit});
}

// The window system reports the top-level window under the pointer, except while a button is held: then it keeps
// reporting the window in which the button was pressed.
Target FindTarget(const InputState& input, const InputRecord& record)
{
    if (WindowPtr captured = FindWindowObject(input.capture))
        return {std::move(captured)};
    if (record.kind == Kind::MouseLeave)
        return {};
    constexpr WPARAM buttons = MK_LBUTTON | MK_RBUTTON | MK_MBUTTON | MK_XBUTTON1 | MK_XBUTTON2;
    const bool grabbed = (record.held & buttons) || record.kind == Kind::MouseRelease;
    if (const WindowPtr reported = FindWindowObject(record.window); reported && !grabbed)
        if (std::optional<Target> target = HitTest(reported, record.point))
            return *target;
    for (const WindowPtr& window : TopLevelWindows())
        if (window->native && window->queue.get() == &MessageQueue::Current())
            if (std::optional<Target> target = HitTest(window, record.point))
                return *target;
    return {};
}

bool HasLeft(const InputState& input, const Target& target)
{
    if (!input.hover.window || input.capture)
        return false;
    return !target.window || target.window->handle != input.hover.window ||
           (target.hit != HTCLIENT) != input.hover.nonClient;
}

bool IsDoubleClick(const InputState& input, const InputRecord& record, HWND window)
{
    const InputState::Click& last = input.lastClick;
    return last.window == window && last.button == record.button && record.time - last.time <= doubleClickTime &&
           std::abs(last.point.x - record.point.x) <= doubleClickDistance &&
           std::abs(last.point.y - record.point.y) <= doubleClickDistance;
}

UINT FirstMessageOf(MouseButton button)
{
    switch (button) {
    case MouseButton::Right:
        return WM_RBUTTONDOWN;
    case MouseButton::Middle:
        return WM_MBUTTONDOWN;
    case MouseButton::X1:
    case MouseButton::X2:
        return WM_XBUTTONDOWN;
    default:
        return WM_LBUTTONDOWN;
    }
}

UINT MessageNumber(const InputState& input, const InputRecord& record, const Target& target)
{
    switch (record.kind) {
    case Kind::MousePress: {
        const bool counts = target.hit != HTCLIENT || (target.window->windowClass->style & CS_DBLCLKS);
        const bool second = counts && IsDoubleClick(input, record, target.window->handle);
        return FirstMessageOf(record.button) + (second ? 2 : 0);
    }
    case Kind::MouseRelease:
        return FirstMessageOf(record.button) + 1;
    case Kind::MouseWheel:
        return WM_MOUSEWHEEL;
    case Kind::MouseWheelSideways:
        return WM_MOUSEHWHEEL;
    default:
        return WM_MOUSEMOVE;
    }
}

LPARAM PackPoint(POINT point)
{
    return MAKELPARAM(uintptr_t(point.x), uintptr_t(point.y));
}

MSG MakeMessage(const InputState& input, const InputRecord& record, const Target& target)
{
    const POINT corner = target.window->ClientCorner();
    const UINT number = MessageNumber(input, record, target);
    const bool wheel = number == WM_MOUSEWHEEL || number == WM_MOUSEHWHEEL;
    MSG message{target.window->handle, number, record.held, 0, 0, {}};
    message.lParam = PackPoint(wheel ? record.point : POINT{record.point.x - corner.x, record.point.y - corner.y});
    if (wheel) {
        message.wParam |= WPARAM(uint16_t(record.delta)) << 16;
    } else if (target.hit != HTCLIENT) {
        message.message -= toNonClient;
        message.wParam = WPARAM(target.hit);
        message.lParam = PackPoint(record.point);
    } else if (record.button >= MouseButton::X1) {
        message.wParam |= WPARAM(record.button == MouseButton::X1 ? 1 : 2) << 16;
    }
    return message;
}

} // namespace

Fetched FetchMouse(const InputState& input, const InputRecord& record, MSG& message)
{
    const Target target = FindTarget(input, record);
    if (HasLeft(input, target)) {
        message = {input.hover.window, input.hover.nonClient ? WM_NCMOUSELEAVE : WM_MOUSELEAVE, 0, 0, 0, {}};
        return Fetched::MessageBefore;
    }
    if (!target.window || record.kind == Kind::MouseLeave || target.hit == HTNOWHERE ||
        target.window->Root().IsDisabled())
        return Fetched::Nothing;
    message = MakeMessage(input, record, target);
    return Fetched::Message;
}

void AcceptMouse(InputState& input, const InputRecord& record, const MSG& message)
{
    if (message.message == WM_MOUSELEAVE || message.message == WM_NCMOUSELEAVE) {
        input.hover = {};
        return;
    }
    if (record.kind == Kind::MousePress) {
        EndComposition(input);
        // A third press starts over.
        const bool second = IsDoubleClick(input, record, message.hwnd);
        input.doubleClickAcrossWindows = !second && IsDoubleClick(input, record, input.lastClick.window);
        input.lastClick =
            second ? InputState::Click{} : InputState::Click{message.hwnd, record.button, record.point, record.time};
        if (const WindowPtr window = FindWindowObject(message.hwnd))
            ActivateIfWanted(window->Root());
    }
    const bool nonClient = message.message < WM_MOUSEFIRST;
    if (nonClient) // scroll bars get a leave message without requesting it
        input.hover = {message.hwnd, true};
    if (!input.capture && record.kind != Kind::MouseWheel && record.kind != Kind::MouseWheelSideways)
        SendMessageW(message.hwnd, WM_SETCURSOR, reinterpret_cast<WPARAM>(message.hwnd),
                     MAKELPARAM(nonClient ? message.wParam : WPARAM(HTCLIENT), message.message));
}

} // namespace User

bool IsDoubleClickAcrossWindows()
{
    const User::InputState* const input = User::CurrentInput();
    return input && input->doubleClickAcrossWindows;
}
