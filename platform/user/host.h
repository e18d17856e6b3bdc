#pragma once
// What the window layer needs of the machine around it: a way to wait for input together with messages, a surface on
// the screen for each top-level window, and the drawing that default window behaviour asks for.
//
// The layer itself knows no toolkit. The program's host (platform/qt) registers itself before main; tests bring their
// own. The host calls the layer in one way only: it appends input records (input.h), from its own event handlers, and
// returns. Window procedures never run inside such a handler.

#include "platform/window.h"

#include <memory>
#include <vector>

namespace User {

// Lets the thread that owns the screen wait for both worlds.
class MessagePump {
public:
    virtual ~MessagePump() = default;
    virtual void Work() = 0;                 // handles what has arrived from the system, without waiting
    virtual void Wait(int milliseconds) = 0; // until something arrives, or Wake is called; -1: no limit
    virtual void Wake() = 0;                 // any thread; holds for the next Wait when nobody waits yet
};

// The system's window behind a top-level window or popup. It goes when the window is destroyed, which may be inside one
// of its own event handlers' consequences: never while the host is in a handler.
class NativeWindow {
public:
    virtual ~NativeWindow() = default;
    virtual void Place(const RECT& place) = 0;
    virtual RECT Place() const = 0; // where the system has it now
    virtual void Show(bool activate) = 0;
    virtual void Hide() = 0;
    virtual void Minimize() = 0;
    virtual void Restore() = 0;
    virtual void Raise() = 0;
    virtual void Activate() = 0; // asks the system for the keyboard
    virtual void Demand() = 0;   // the same for the user, past the rules that keep programs from pushing forward
    // Lets the system move the window with the pointer. Returns false where the layer can move it itself.
    virtual bool StartSystemMove() { return false; }
    virtual void SetTitle(const std::wstring& title) = 0;
    virtual void SetOpacity(BYTE alpha) = 0;
    virtual void PixelsChanged(const RECT& area) = 0; // within the window; the screen follows with the next Work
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
    // Null when there is no screen.
    virtual std::unique_ptr<NativeWindow> CreateNativeWindow(HWND window) = 0;
    virtual std::vector<Monitor> Monitors() = 0;
    virtual POINT PointerPosition() = 0;
    virtual void ShowCursor(HCURSOR cursor) = 0;

    // Default window behaviour that draws.
    virtual void PaintDefault(HWND window) = 0; // BeginPaint, EndPaint
    virtual void EraseBackground(HWND window, HDC context, HBRUSH brush) = 0;
    // Sends WM_PRINT to a child with the context moved to its place.
    virtual void PrintChild(HWND child, HDC context, POINT place, LPARAM flags) = 0;
};

// Called once, by the first thread that creates a window to be seen; null when there is no screen. That thread owns all
// such windows.
using WindowHostFactory = WindowHost* (*)();
void SetWindowHostFactory(WindowHostFactory factory);

// The host, started on first need; null on any other thread than the one that started it, and without a screen.
WindowHost* StartHost();
WindowHost* CurrentHost(); // the same without starting it

} // namespace User
