#pragma once
// How an object that gets messages finds the handler of each.
//
// Handlers are asked in the order in which they are written:
//
//   const MessageMap handlers(*this, message, result);
//   return handlers.On(WM_ENABLE, [&] { return OnEnable(wParam); }) ||
//          handlers.On(WM_MOUSEFIRST, WM_MOUSELAST, [&] { return OnMouse(message, lParam); }) ||
//          ReflectNotification(message, wParam, lParam, result);
//
// A handler that runs has handled the message, and what it returns is the answer (0 when it returns nothing). One that
// calls SetMsgHandled(FALSE) leaves the message to those after it.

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

// The way of one message through the handlers. Handlers send messages that come back to the same object: the flag of
// the message around it is kept meanwhile.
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
    bool On(UINT message, const Handler& handler) const
    {
        return If(m_message == message, handler);
    }

    template <typename Handler>
    bool On(UINT first, UINT last, const Handler& handler) const
    {
        return If(m_message >= first && m_message <= last, handler);
    }

    // For messages that their number does not tell apart, such as the notifications of a control.
    template <typename Handler>
    bool If(bool meant, const Handler& handler) const
    {
        return meant && Call(handler);
    }

private:
    template <typename Handler>
    bool Call(const Handler& handler) const
    {
        m_object.SetMsgHandled(TRUE);
        LRESULT result = 0;
        if constexpr (std::is_void_v<decltype(handler())>)
            handler();
        else
            result = handler();
        if (!m_object.IsMsgHandled())
            return false;
        m_result = result;
        return true;
    }

    MessageHandling& m_object;
    const UINT m_message;
    LRESULT& m_result;
    const BOOL m_handledBefore;
};

// Controls tell their parent what happens to them. A parent that reflects sends this back to the control, under a
// number of its own, so that the control's object can deal with it.
constexpr UINT OCM_BASE = 0x2000;
constexpr UINT OCM_COMMAND = OCM_BASE + WM_COMMAND;
constexpr UINT OCM_NOTIFY = OCM_BASE + WM_NOTIFY;

// For the parent: FALSE when the message is no notification or names no window, and when the control has no answer to
// a question for colours.
BOOL ReflectNotification(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
// For the control: gives what it does not handle itself the answer that a parent gives by default.
BOOL AnswerReflected(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
