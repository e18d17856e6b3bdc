#pragma once
// Reading mouse and keyboard messages.

#include "platform/window.h"

namespace ZRILibrary {

// Of the client area, the wheel included.
constexpr bool is_mouse_message(UINT message)
{
    return message >= WM_MOUSEFIRST && message <= WM_MOUSELAST;
}

// For a mouse message of the frame, the message of the client area that means the same; else the message itself.
constexpr UINT client_message(UINT message)
{
    const bool isInFrame = message >= WM_NCMOUSEMOVE && message <= WM_NCXBUTTONDBLCLK;
    return isInFrame ? message - WM_NCMOUSEMOVE + WM_MOUSEMOVE : message;
}

constexpr bool is_wheel_message(UINT message)
{
    return message == WM_MOUSEWHEEL || message == WM_MOUSEHWHEEL;
}

inline POINT point_from_lparam(LPARAM lParam)
{
    return {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
}

inline LPARAM lparam_from_point(POINT point)
{
    return MAKELPARAM(uintptr_t(point.x), uintptr_t(point.y));
}

// At the time of the message that is being handled.
inline bool is_key_held(int key)
{
    return GetKeyState(key) < 0;
}

} // namespace ZRILibrary
