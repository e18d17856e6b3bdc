#include "common/zri/app/window_relations.h"

#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/process.h"
#include "platform/window.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

bool confirms(HWND window, UINT query)
{
    return window && SendMessageW(window, query, 0, 0) != 0;
}

HWND find_among_parents(HWND window, const WindowTest& test, unsigned flags)
{
    for (HWND parent = GetParent(window); parent; parent = GetParent(parent)) {
        if (test(parent))
            return parent;
        if (flags & FindShallow)
            break;
    }
    return nullptr;
}

HWND find_among_children(HWND window, const WindowTest& test, unsigned flags)
{
    const bool bottomUp = flags & FindBottomUp;
    HWND child = bottomUp ? last_child_window(window) : first_child_window(window);
    for (; child; child = GetWindow(child, bottomUp ? GW_HWNDPREV : GW_HWNDNEXT)) {
        if (test(child))
            return child;
        if (flags & FindShallow)
            continue;
        if (const HWND found = find_among_children(child, test, flags))
            return found;
    }
    return nullptr;
}

BOOL collect_visible_root(HWND window, LPARAM roots)
{
    const auto isVisibleRoot = [](HWND candidate) { return IsWindowVisible(candidate) && is_root_window(candidate); };
    if (const HWND root = find_window(window, isVisibleRoot, FindSelf | FindChildren))
        reinterpret_cast<std::vector<HWND>*>(roots)->push_back(root);
    return TRUE;
}

} // namespace

bool is_zri_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_WINDOW);
}

bool is_root_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_ROOT_WINDOW);
}

bool is_popup_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_POPUP);
}

bool is_modal_dialog_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_MODAL_DIALOG);
}

bool is_modal_popup_window(HWND window)
{
    return is_popup_window(window) && is_modal_dialog_window(window);
}

bool is_message_box_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_MESSAGE_BOX);
}

bool is_owner_window(HWND window)
{
    return confirms(window, WM_ZRI_QUERY_OWNER);
}

HWND get_popup_window(HWND window)
{
    return window ? reinterpret_cast<HWND>(SendMessageW(window, WM_ZRI_GET_POPUP_WINDOW, 0, 0)) : nullptr;
}

bool window_takes_key(HWND window, const MSG& keyMessage)
{
    return window && SendMessageW(window, WM_ZRI_QUERY_KEY, keyMessage.wParam, LPARAM(keyMessage.message)) == 1;
}

std::wstring read_window_text(HWND window)
{
    std::wstring text(size_t(std::max(GetWindowTextLengthW(window), 0)) + 1, L'\0');
    text.resize(size_t(std::max(GetWindowTextW(window, text.data(), int(text.size())), 0)));
    return text;
}

HWND find_window(HWND window, const WindowTest& test, unsigned flags)
{
    if (!window)
        return nullptr;
    if ((flags & FindSelf) && test(window))
        return window;
    if (const HWND parent = flags & FindParents ? find_among_parents(window, test, flags) : nullptr)
        return parent;
    return flags & FindChildren ? find_among_children(window, test, flags) : nullptr;
}

std::vector<HWND> find_windows(HWND window, const WindowTest& test, unsigned flags)
{
    std::vector<HWND> found;
    const auto collect = [&](HWND candidate) {
        if (test(candidate))
            found.push_back(candidate);
        return false;
    };
    find_window(window, collect, flags);
    return found;
}

HWND find_child_window(HWND window, const WindowTest& test)
{
    return find_window(window, test, FindChildren);
}

HWND find_root_window(HWND window)
{
    return find_window(window, is_root_window, FindSelf | FindParents);
}

HWND find_owner_window(HWND window)
{
    return find_window(window, is_owner_window, FindSelf | FindParents);
}

bool has_modal_dialog_ancestor(HWND window)
{
    return find_window(window, is_modal_dialog_window, FindSelf | FindParents) != nullptr;
}

HWND find_modal_dialog_of_root(HWND root)
{
    return find_child_window(root, [root](HWND window) {
        return IsWindowVisible(window) && is_modal_dialog_window(window) && find_root_window(GetParent(window)) == root;
    });
}

HWND top_visible_root_window()
{
    const DWORD thread = GetWindowThreadProcessId(get_ui_message_window(), nullptr);
    std::vector<HWND> roots;
    if (thread)
        EnumThreadWindows(thread, collect_visible_root, reinterpret_cast<LPARAM>(&roots));
    // A menu is a root window too, but it is small and closes at the next click.
    if (const auto frame = std::ranges::find_if_not(roots, is_popup_window); frame != roots.end())
        return *frame;
    return roots.empty() ? nullptr : roots.front();
}

HWND first_child_window(HWND window)
{
    return GetWindow(window, GW_CHILD);
}

HWND last_child_window(HWND window)
{
    HWND last = nullptr;
    for (HWND child = first_child_window(window); child; child = GetWindow(child, GW_HWNDNEXT))
        last = child;
    return last;
}

HWND root_window_of(HWND window)
{
    return GetAncestor(window, GA_ROOT);
}

HWND root_owner_of(HWND window)
{
    return GetAncestor(window, GA_ROOTOWNER);
}

bool windows_share_root(HWND first, HWND second)
{
    const HWND root = root_window_of(first);
    return root && root == root_window_of(second);
}

bool windows_share_root_owner(HWND first, HWND second)
{
    const HWND owner = root_owner_of(first);
    return owner && owner == root_owner_of(second);
}

bool is_same_or_child(HWND parent, HWND window)
{
    return parent == window || IsChild(parent, window);
}

bool has_popup_window_style(HWND window)
{
    return DWORD(GetWindowLongW(window, GWL_STYLE)) & WS_POPUPWINDOW;
}

bool is_window_of_thread(HWND window, DWORD thread)
{
    return GetWindowThreadProcessId(window, nullptr) == thread;
}

bool is_window_of_current_thread(HWND window)
{
    return is_window_of_thread(window, GetCurrentThreadId());
}

RECT window_rect_in(HWND window, HWND other)
{
    RECT rect{};
    GetWindowRect(window, &rect);
    POINT screenOrigin{};
    MapWindowPoints(nullptr, other, &screenOrigin, 1);
    OffsetRect(&rect, screenOrigin.x, screenOrigin.y);
    return rect;
}

void repaint_frame(HWND window)
{
    constexpr WPARAM wholeFrame = 1;
    SendMessageW(window, WM_NCPAINT, wholeFrame, 0);
}

void recalculate_frame(HWND window)
{
    SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_FRAMECHANGED | SWP_NOZORDER | SWP_NOMOVE | SWP_NOSIZE);
}

HWND desktop_window()
{
    return GetDesktopWindow();
}

RECT get_monitor_rect(HWND window, bool workArea)
{
    MONITORINFO monitor{};
    monitor.cbSize = sizeof(monitor);
    GetMonitorInfoW(MonitorFromWindow(window, MONITOR_DEFAULTTONEAREST), &monitor);
    return workArea ? monitor.rcWork : monitor.rcMonitor;
}

POINT get_cursor_pos(HWND window)
{
    POINT point{};
    GetCursorPos(&point);
    if (window)
        ScreenToClient(window, &point);
    return point;
}

} // namespace ZRILibrary
