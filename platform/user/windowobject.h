#pragma once
// A window as the layer keeps it.
//
// Only its own thread changes a window. What other threads may ask for (the atomic members, and the links of the tree)
// is written under the table's lock, so its own thread reads it without.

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
    bool ended = false; // has had its last message

    WindowPtr parent;              // of a child
    std::weak_ptr<Window> owner;   // of any other window
    std::vector<Window*> children; // topmost first

    RECT rect{};   // a child's in the client area of its parent, else on the screen
    RECT client{}; // within the window: (0, 0) is the window's corner

    Region update;                                     // what is to be painted, in client coordinates
    bool eraseDue = false;                             // its background too
    bool frameDue = false;                             // WM_NCPAINT
    std::chrono::steady_clock::time_point nextPaint{}; // a window that repaints without end does it 60 times a second

    ScrollValues scroll[2]; // SB_HORZ, SB_VERT

    std::unique_ptr<NativeWindow> native; // of a top-level window
    std::shared_ptr<void> pixels;         // the host's

    bool IsShown() const { return style & WS_VISIBLE; }
    bool IsDisabled() const { return style & WS_DISABLED; }
    bool IsVisible() const;                      // with all its parents
    bool IsInside(const Window& ancestor) const; // below it, or the same
    Window& Root();                              // the top-level window or popup it lies in
    POINT Corner() const;                        // of the window, on the screen
    POINT ClientCorner() const;
    RECT ClientSize() const { return {0, 0, client.right - client.left, client.bottom - client.top}; }
    SIZE Size() const { return {rect.right - rect.left, rect.bottom - rect.top}; }
};

} // namespace User
