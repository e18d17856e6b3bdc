// Queries about windows: their hierarchy and their state.

#include "platform/process.h"
#include "platform/text.h"
#include "platform/user/firstinstance.h"
#include "platform/user/windowtable.h"

#include <algorithm>

namespace User {

namespace {

HWND HandleOf(const Window* window)
{
    return window ? window->handle : nullptr;
}

WindowPtr ParentOf(const WindowPtr& window)
{
    const auto lock = LockWindows();
    return window->parent;
}

WindowPtr OwnerOf(const WindowPtr& window)
{
    const auto lock = LockWindows();
    return window->owner.lock();
}

WindowPtr RootOf(WindowPtr window)
{
    while (WindowPtr parent = ParentOf(window))
        window = std::move(parent);
    return window;
}

std::vector<WindowPtr> SiblingsOf(const WindowPtr& window)
{
    const WindowPtr parent = ParentOf(window);
    return parent ? ChildrenOf(*parent) : TopLevelWindows();
}

HWND SiblingAt(const WindowPtr& window, int step)
{
    const std::vector<WindowPtr> siblings = SiblingsOf(window);
    const auto place = std::ranges::find(siblings, window);
    const ptrdiff_t index = place - siblings.begin() + step;
    return place == siblings.end() || index < 0 || index >= ptrdiff_t(siblings.size())
               ? nullptr
               : siblings[size_t(index)]->handle;
}

// Returns false if the callback stopped the enumeration. Windows destroyed meanwhile are skipped.
bool EnumerateTree(const WindowPtr& parent, WNDENUMPROC callback, LPARAM parameter)
{
    for (const WindowPtr& child : ChildrenOf(*parent))
        if (IsWindow(child->handle) &&
            (!callback(child->handle, parameter) || !EnumerateTree(child, callback, parameter)))
            return false;
    return true;
}

} // namespace

HWND FindLocalWindow(std::wstring_view className, const wchar_t* title)
{
    const auto hasTitle = [title](const Window& window) {
        const auto lock = LockWindows();
        return !title || window.text == title;
    };
    for (const WindowPtr& window : TopLevelWindows())
        if (EqualNoCase(window->windowClass->name, className) && hasTitle(*window))
            return window->handle;
    return nullptr;
}

} // namespace User

using namespace User;

BOOL IsWindow(HWND window)
{
    return FindWindowObject(window) != nullptr;
}

BOOL IsWindowVisible(HWND handle)
{
    if (IsForeignWindow(handle))
        return IsForeignWindowVisible();
    for (WindowPtr window = FindWindowObject(handle); window; window = ParentOf(window))
        if (!window->IsShown())
            return FALSE;
        else if (!ParentOf(window))
            return TRUE;
    return FALSE;
}

BOOL IsWindowEnabled(HWND handle)
{
    const WindowPtr window = FindWindowObject(handle);
    return window && !window->IsDisabled();
}

BOOL IsChild(HWND parent, HWND handle)
{
    const WindowPtr window = parent ? FindWindowObject(handle) : nullptr;
    for (WindowPtr above = window ? ParentOf(window) : nullptr; above; above = ParentOf(above))
        if (above->handle == parent)
            return TRUE;
    return FALSE;
}

HWND GetParent(HWND handle)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return nullptr;
    const WindowPtr parent = ParentOf(window);
    return HandleOf(parent ? parent.get() : OwnerOf(window).get());
}

HWND GetAncestor(HWND handle, UINT kind)
{
    WindowPtr window = FindWindowObject(handle);
    if (!window)
        return nullptr;
    if (kind == GA_PARENT)
        return HandleOf(ParentOf(window).get());
    window = RootOf(window);
    if (kind == GA_ROOTOWNER)
        while (const WindowPtr owner = OwnerOf(window))
            window = RootOf(owner);
    return window->handle;
}

HWND GetWindow(HWND handle, UINT relation)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return nullptr;
    switch (relation) {
    case GW_HWNDNEXT:
        return SiblingAt(window, 1);
    case GW_HWNDPREV:
        return SiblingAt(window, -1);
    case GW_OWNER:
        return HandleOf(OwnerOf(window).get());
    case GW_CHILD: {
        const std::vector<WindowPtr> children = ChildrenOf(*window);
        return children.empty() ? nullptr : children.front()->handle;
    }
    default:
        FailWith(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
}

HWND GetDesktopWindow()
{
    return nullptr;
}

DWORD GetWindowThreadProcessId(HWND handle, DWORD* process)
{
    const WindowPtr window = FindWindowObject(handle);
    if (process)
        *process = window ? GetCurrentProcessId() : 0;
    return window ? window->queue->Thread() : 0;
}

BOOL EnumThreadWindows(DWORD thread, WNDENUMPROC callback, LPARAM parameter)
{
    for (const WindowPtr& window : TopLevelWindows())
        if (window->queue->Thread() == thread && IsWindow(window->handle) && !callback(window->handle, parameter))
            return FALSE;
    return TRUE;
}

BOOL EnumChildWindows(HWND parent, WNDENUMPROC callback, LPARAM parameter)
{
    const WindowPtr window = FindWindowObject(parent);
    return window && EnumerateTree(window, callback, parameter);
}

HWND FindWindowW(const wchar_t* className, const wchar_t* title)
{
    const HWND window = FindLocalWindow(className, title);
    return window ? window : FindForeignWindow(className);
}
