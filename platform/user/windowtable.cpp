#include "platform/user/windowtable.h"

#include "platform/neverdestroyed.h"

#include <algorithm>
#include <unordered_map>

namespace User {

namespace {

struct WindowTable {
    std::mutex lock;
    std::unordered_map<uint32_t, WindowPtr> windows;
    std::vector<Window*> topLevel; // topmost first
    uint32_t nextHandle = 0x10002;
};

// Never destroyed: static destructors may still look up their windows.
WindowTable& Table()
{
    static NeverDestroyed<WindowTable> table;
    return *table;
}

WindowPtr FindLocked(HWND handle)
{
    const auto number = reinterpret_cast<uintptr_t>(handle);
    const auto found = number >> 32 ? Table().windows.end() : Table().windows.find(uint32_t(number));
    return found == Table().windows.end() ? nullptr : found->second;
}

std::vector<WindowPtr> Snapshot(const std::vector<Window*>& windows)
{
    std::vector<WindowPtr> held;
    held.reserve(windows.size());
    for (const Window* window : windows)
        if (WindowPtr found = FindLocked(window->handle))
            held.push_back(std::move(found));
    return held;
}

std::vector<Window*>& SiblingsOf(Window& window)
{
    return window.parent ? window.parent->children : Table().topLevel;
}

// Keeps owned windows above their owner.
void LiftOwnedWindows(const Window& owner)
{
    std::vector<Window*>& windows = Table().topLevel;
    auto place = std::ranges::find(windows, &owner);
    for (auto below = place; below != windows.end(); ++below)
        if ((*below)->owner.lock().get() == &owner)
            std::rotate(place++, below, below + 1);
    for (const Window* const owned : std::vector<Window*>(windows.begin(), place))
        if (owned->owner.lock().get() == &owner)
            LiftOwnedWindows(*owned);
}

} // namespace

std::unique_lock<std::mutex> LockWindows()
{
    return std::unique_lock(Table().lock);
}

WindowPtr FindWindowObject(HWND handle)
{
    const auto lock = LockWindows();
    return FindLocked(handle);
}

WindowPtr FindOwnWindow(HWND handle)
{
    WindowPtr window = FindWindowObject(handle);
    if (!window) {
        FailWith(ERROR_INVALID_WINDOW_HANDLE);
    } else if (window->queue.get() != &MessageQueue::Current()) {
        FailWith(ERROR_ACCESS_DENIED);
        window.reset();
    }
    return window;
}

void EnterWindow(const WindowPtr& window)
{
    const auto lock = LockWindows();
    WindowTable& table = Table();
    // Handles wrap around after two billion windows; skip those still in use.
    while (!table.nextHandle || table.windows.contains(table.nextHandle))
        table.nextHandle += 2;
    window->handle = reinterpret_cast<HWND>(uintptr_t(table.nextHandle));
    table.windows.emplace(table.nextHandle, window);
    table.nextHandle += 2;
    if (window->messageOnly)
        return;
    std::vector<Window*>& siblings = SiblingsOf(*window);
    siblings.insert(window->parent ? siblings.end() : siblings.begin(), window.get());
}

void RemoveWindow(Window& window)
{
    WindowPtr parent; // released after the lock
    const auto lock = LockWindows();
    if (!window.messageOnly)
        std::erase(SiblingsOf(window), &window);
    parent = std::move(window.parent);
    window.ended = true;
    Table().windows.erase(uint32_t(reinterpret_cast<uintptr_t>(window.handle)));
}

void ChangeParent(Window& child, WindowPtr parent)
{
    const auto lock = LockWindows();
    std::erase(SiblingsOf(child), &child);
    child.parent.swap(parent); // the former parent is released after the lock
    SiblingsOf(child).insert(SiblingsOf(child).begin(), &child);
}

void AbandonWindows(MessageQueue& queue)
{
    std::vector<WindowPtr> abandoned;
    {
        const auto lock = LockWindows();
        for (const auto& [handle, window] : Table().windows)
            if (window->queue.get() == &queue)
                abandoned.push_back(window);
    }
    for (const WindowPtr& window : abandoned)
        RemoveWindow(*window);
}

bool PlaceInOrder(Window& window, HWND insertAfter)
{
    const auto lock = LockWindows();
    std::vector<Window*>& siblings = SiblingsOf(window);
    const auto place = std::ranges::find(siblings, &window);
    if (place == siblings.end()) // a message-only window
        return false;
    const size_t before = size_t(place - siblings.begin());
    siblings.erase(place);
    size_t after = 0;
    if (insertAfter == HWND_BOTTOM) {
        after = siblings.size();
    } else if (const WindowPtr other = FindLocked(insertAfter)) {
        const auto found = std::ranges::find(siblings, other.get());
        after = found == siblings.end() ? before : size_t(found - siblings.begin()) + 1;
    }
    siblings.insert(siblings.begin() + ptrdiff_t(after), &window);
    if (!window.parent)
        LiftOwnedWindows(window);
    return after != before;
}

std::vector<WindowPtr> ChildrenOf(const Window& window)
{
    const auto lock = LockWindows();
    return Snapshot(window.children);
}

std::vector<WindowPtr> TopLevelWindows()
{
    const auto lock = LockWindows();
    return Snapshot(Table().topLevel);
}

std::vector<WindowPtr> OwnedWindows(const Window& owner)
{
    std::vector<WindowPtr> owned = TopLevelWindows();
    std::erase_if(owned, [&owner](const WindowPtr& window) { return window->owner.lock().get() != &owner; });
    return owned;
}

// --- Window

bool Window::IsVisible() const
{
    for (const Window* window = this; window; window = window->parent.get())
        if (!window->IsShown())
            return false;
    return true;
}

bool Window::IsInside(const Window& ancestor) const
{
    for (const Window* window = this; window; window = window->parent.get())
        if (window == &ancestor)
            return true;
    return false;
}

Window& Window::Root()
{
    Window* window = this;
    while (window->parent)
        window = window->parent.get();
    return *window;
}

POINT Window::ClientCorner() const
{
    const POINT corner = Corner();
    return {corner.x + client.left, corner.y + client.top};
}

POINT Window::Corner() const
{
    const POINT origin = parent ? parent->ClientCorner() : POINT{};
    return {origin.x + rect.left, origin.y + rect.top};
}

} // namespace User
