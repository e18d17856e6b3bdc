#pragma once
// Message maps: they find the handler of a window message. Write one statement for each message:
//
//   MessageMap handlers(*this, message, result);
//   handlers.On(WM_ENABLE, [&] { return OnEnable(wParam); });
//   handlers.On(WM_MOUSEFIRST, WM_MOUSELAST, [&] { return OnMouse(message, lParam); });
//   return handlers.Handled() || ReflectNotification(message, wParam, lParam, result);
//
// A handler that runs has handled the message, and its return value is the result (0 when it returns nothing). The
// statements after it do nothing. A handler that calls SetMsgHandled(FALSE) passes the message on to them.

#include "platform/messages.h"

#include <type_traits>

// The "handled" flag of an object, for handlers at any depth.
class MessageHandling {
public:
    void SetMsgHandled(BOOL handled) { m_handled = handled; }
    BOOL IsMsgHandled() const { return m_handled; }

private:
    BOOL m_handled = FALSE;
};

// Takes one message through the handlers. A handler may send further messages to the same object, so the object's
// "handled" flag is saved here and restored afterwards.
class MessageMap {
public:
    MessageMap(MessageHandling& object, UINT message, LRESULT& result)
        : m_object(object)
        , m_message(message)
        , m_result(result)
        , m_handledBefore(object.IsMsgHandled())
    {
    }
    ~MessageMap() { m_object.SetMsgHandled(m_handledBefore); }
    MessageMap(const MessageMap&) = delete;
    MessageMap& operator=(const MessageMap&) = delete;

    template <typename Handler>
    void On(UINT message, const Handler& handler)
    {
        If(m_message == message, handler);
    }

    template <typename Handler>
    void On(UINT first, UINT last, const Handler& handler)
    {
        If(m_message >= first && m_message <= last, handler);
    }

    // For messages that their number alone does not identify, such as the notifications of a control.
    template <typename Handler>
    void If(bool matches, const Handler& handler)
    {
        if (m_handled || !matches)
            return;
        m_object.SetMsgHandled(TRUE);
        LRESULT result = 0;
        if constexpr (std::is_void_v<decltype(handler())>)
            handler();
        else
            result = handler();
        m_handled = bool(m_object.IsMsgHandled());
        if (m_handled)
            m_result = result;
    }

    // Offers the message to another map, which stores the result itself and returns whether it handled the message.
    template <typename Map>
    void Chain(const Map& map)
    {
        m_handled = m_handled || map();
    }

    bool Handled() const { return m_handled; }

private:
    MessageHandling& m_object;
    const UINT m_message;
    LRESULT& m_result;
    const BOOL m_handledBefore;
    bool m_handled = false;
};

// Controls send notifications to their parent. A reflecting parent sends each one back to the control with OCM_BASE
// added to the message number, so that the control's object can handle it.
constexpr UINT OCM_BASE = 0x2000;
constexpr UINT OCM_COMMAND = OCM_BASE + WM_COMMAND;
constexpr UINT OCM_NOTIFY = OCM_BASE + WM_NOTIFY;

// Called by the parent. Returns FALSE if the message is not a notification or identifies no window, or if the control
// does not handle a colour request.
BOOL ReflectNotification(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
// Called by the control for reflected messages that it does not handle. Produces the parent's default result.
BOOL HandleReflectedByDefault(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
