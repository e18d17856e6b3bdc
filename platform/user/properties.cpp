// The values and text that a window stores for its users.

#include "platform/user/windowtable.h"

#include <utility>

using namespace User;

namespace {

// Accesses the extra bytes that the class reserved.
LONG_PTR* ExtraAt(Window& window, int index)
{
    const size_t place = size_t(index) / sizeof(LONG_PTR);
    return index >= 0 && place < window.extra.size() ? &window.extra[place] : nullptr;
}

} // namespace

LONG_PTR GetWindowLongPtrW(HWND handle, int index)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    switch (index) {
    case GWLP_WNDPROC:
        return reinterpret_cast<LONG_PTR>(window->procedure.load());
    case GWLP_ID:
        return LONG_PTR(window->id.load());
    case GWL_STYLE:
        return window->style;
    case GWL_EXSTYLE:
        return window->extendedStyle;
    case GWLP_USERDATA:
        return window->userData;
    default:
        const LONG_PTR* const extra = ExtraAt(*window, index);
        return extra ? *extra : FailWith(ERROR_INVALID_PARAMETER);
    }
}

LONG_PTR SetWindowLongPtrW(HWND handle, int index, LONG_PTR value)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return 0;
    switch (index) {
    case GWLP_WNDPROC:
        return reinterpret_cast<LONG_PTR>(window->procedure.exchange(reinterpret_cast<WNDPROC>(value)));
    case GWLP_ID:
        return LONG_PTR(window->id.exchange(UINT_PTR(value)));
    case GWL_STYLE:
        return window->style.exchange(DWORD(value));
    case GWL_EXSTYLE:
        return window->extendedStyle.exchange(DWORD(value));
    case GWLP_USERDATA:
        return window->userData.exchange(value);
    default:
        LONG_PTR* const extra = ExtraAt(*window, index);
        return extra ? std::exchange(*extra, value) : FailWith(ERROR_INVALID_PARAMETER);
    }
}

LONG GetWindowLongW(HWND window, int index)
{
    return LONG(GetWindowLongPtrW(window, index));
}

LONG SetWindowLongW(HWND window, int index, LONG value)
{
    return LONG(SetWindowLongPtrW(window, index, value));
}

int GetDlgCtrlID(HWND window)
{
    return int(GetWindowLongPtrW(window, GWLP_ID));
}

BOOL SetWindowTextW(HWND window, const wchar_t* text)
{
    return BOOL(SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text)));
}

int GetWindowTextW(HWND window, wchar_t* buffer, int size)
{
    if (size <= 0)
        return 0;
    *buffer = 0;
    return int(SendMessageW(window, WM_GETTEXT, WPARAM(size), reinterpret_cast<LPARAM>(buffer)));
}

int GetWindowTextLengthW(HWND window)
{
    return int(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0));
}
