#pragma once
// The layer's internal representation of a window.
//
// Only the owning thread changes a window. The data that other threads may read (the atomic members and the tree links)
// is written under the table's lock, so the owning thread can read it without locking.

#include "platform/user/host.h"
#include "platform/user/queue.h"
#include "platform/user/region.h"
#include "platform/window.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <vector>

namespace User {

struct WindowClass {
    std::wstring name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    int extraBytes = 0;
    Module* module = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
};
using WindowClassPtr = std::shared_ptr<const WindowClass>;

struct Window;
using WindowPtr = std::shared_ptr<Window>;

struct ScrollValues {
    int minimum = 0;
    int maximum = 100;
    UINT page = 0;
    int position = 0;
};

struct Window {
    static constexpr RECT NoLimit{-(1 << 28), -(1 << 28), 1 << 28, 1 << 28};

    HWND handle = nullptr;
    WindowClassPtr windowClass;
    std::shared_ptr<MessageQueue> queue;
    std::atomic<WNDPROC> procedure = nullptr;
    std::atomic<DWORD> style = 0;
    std::atomic<DWORD> extendedStyle = 0;
    std::atomic<UINT_PTR> id = 0;
    std::atomic<LONG_PTR> userData = 0;
    std::vector<LONG_PTR> extra;
    std::wstring text;
    bool messageOnly = false;
    bool destroying = false;
    bool ended = false; // has received WM_NCDESTROY

    WindowPtr parent;              // only for a child
    std::weak_ptr<Window> owner;   // only for other windows
    std::vector<Window*> children; // topmost first

    RECT rect{};                // parent client coordinates for a child, else screen coordinates
    RECT client{};              // relative to the window's top left corner
    RECT visiblePart = NoLimit; // relative to the window's top left corner

    Region update;                                     // the update region, in client coordinates
    bool pixelsMoved = false;                          // scrolled; the screen follows with the next painting
    bool eraseDue = false;                             // the background needs erasing
    bool frameDue = false;                             // WM_NCPAINT is due
    std::chrono::steady_clock::time_point nextPaint{}; // limits constant repainting to 60 Hz

    ScrollValues scroll[2]; // SB_HORZ, SB_VERT

    std::unique_ptr<NativeWindow> native; // only for a top-level window
    std::shared_ptr<void> pixels;         // the host's surface

    bool IsShown() const { return style & WS_VISIBLE; }
    bool IsDisabled() const { return style & WS_DISABLED; }
    bool IsVisible() const;                      // checks all ancestors too
    bool IsInside(const Window& ancestor) const; // a descendant, or the same window
    Window& Root();                              // the top-level window or popup that contains it
    POINT Corner() const;                        // top left corner in screen coordinates
    POINT ClientCorner() const;
    RECT ClientSize() const { return {0, 0, client.right - client.left, client.bottom - client.top}; }
    SIZE Size() const { return {rect.right - rect.left, rect.bottom - rect.top}; }
};

} // namespace User
