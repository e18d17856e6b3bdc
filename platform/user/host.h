#pragma once
// What the window layer needs from its host: waiting for input and messages together, a native window for each
// top-level window, and the drawing for default window behaviour.
//
// The layer itself depends on no toolkit. The program's host (platform/qt) registers itself before main; tests install
// their own. The host's event handlers only append input records (input.h) and return, so window procedures never run
// inside such a handler.

#include "platform/window.h"

#include <memory>
#include <vector>

namespace User {

// Lets the UI thread wait for system events and for its message queue at once.
class MessagePump {
public:
    virtual ~MessagePump() = default;
    virtual void Work() = 0;                 // processes pending system events without waiting
    virtual void Wait(int milliseconds) = 0; // waits for an event or for Wake; -1: no time-out
    virtual void Wake() = 0;                 // any thread; if no Wait is running, the next one returns at once
};

// The native window behind a top-level window or popup. It is destroyed with the window, possibly as a result of one of
// its own events, but never while the host is inside an event handler.
class NativeWindow {
public:
    virtual ~NativeWindow() = default;
    virtual void Place(const RECT& place) = 0;
    virtual RECT Place() const = 0; // the current position, according to the window system
    virtual void Show(bool activate) = 0;
    virtual void Hide() = 0;
    virtual void Minimize() = 0;
    virtual void Restore() = 0;
    virtual void Raise() = 0;
    virtual void Activate() = 0; // requests the keyboard focus from the window system
    virtual void Demand() = 0;   // the same on the user's behalf, bypassing focus-stealing prevention
    // Lets the system move the window with the pointer. Returns false where the layer can move it itself.
    virtual bool StartSystemMove() { return false; }
    virtual void SetTitle(const std::wstring& title) = 0;
    virtual void SetOpacity(BYTE alpha) = 0;
    virtual void PixelsChanged(const RECT& area) = 0; // window coordinates; shown by the next Work
    virtual void ShowPixelsNow() = 0;
};

struct Monitor {
    RECT whole;
    RECT work;
    bool primary;
};

class WindowHost {
public:
    virtual ~WindowHost() = default;
    virtual MessagePump& Pump() = 0;
    // Returns null if there is no display.
    virtual std::unique_ptr<NativeWindow> CreateNativeWindow(HWND window) = 0;
    virtual std::vector<Monitor> Monitors() = 0;
    virtual POINT PointerPosition() = 0;
    virtual void ShowCursor(HCURSOR cursor) = 0;
    virtual void FocusMoved() {} // GetFocus has changed

    // Fills `target` (client coordinates) with the window's pixels from (dx, dy) before it. Returns false, and changes
    // nothing, when the result would differ from painting them there.
    virtual bool MovePixels(HWND /*window*/, const RECT& /*target*/, int /*dx*/, int /*dy*/) { return false; }

    // Default window behaviour that draws.
    virtual void PaintDefault(HWND window) = 0; // BeginPaint, EndPaint
    virtual void EraseBackground(HWND window, HDC context, HBRUSH brush) = 0;
    // Sends WM_PRINT to a child with the context moved to the child's position.
    virtual void PrintChild(HWND child, HDC context, POINT place, LPARAM flags) = 0;
};

// Called once, by the first thread that creates a displayable window; that thread then owns all such windows. Returns
// null if there is no display.
using WindowHostFactory = WindowHost* (*)();
void SetWindowHostFactory(WindowHostFactory factory);

// Returns the host, starting it on first use. Returns null without a display, and on any thread but the one that
// started it.
WindowHost* StartHost();
WindowHost* CurrentHost(); // the same without starting it

} // namespace User
