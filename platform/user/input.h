#pragma once
// User input on its way from the window system to the windows.
//
// The host appends records from its event handlers. A record becomes a message only when a loop retrieves it, so it
// reflects any change of capture, focus or windows up to then. Used only on the thread that owns the display.

#include "platform/controls.h"
#include "platform/user/windowobject.h"

#include <array>
#include <deque>

namespace User {

enum class MouseButton { None, Left, Right, Middle, X1, X2 };

struct InputRecord {
    enum class Kind {
        // These become messages.
        MouseMove,
        MousePress,
        MouseRelease,
        MouseWheel,
        MouseWheelSideways,
        MouseLeave, // the pointer has left all windows of this program
        KeyDown,
        KeyUp,
        Character, // from an input method, or made from a key by TranslateMessage
        // These report what the window system has done to a top-level window.
        Activated,
        Deactivated,
        Moved, // or resized
        Minimized,
        Restored,
        CloseRequested,
        Composed, // an input method has changed the text that the user is composing
        FilesDropped,
    };

    Kind kind;
    HWND window = nullptr; // the receiving top-level window; for a Character from a key, the key's window
    POINT point{};         // screen coordinates
    WPARAM held = 0;       // MK_*: buttons and keys held, this event included
    bool alt = false;
    MouseButton button = MouseButton::None;
    int delta = 0; // of the wheel
    int key = 0;   // VK_*
    wchar_t character = 0;
    bool repeated = false; // the key was down already
    ComposedText composed = {};
    std::vector<std::wstring> files = {};
    DWORD time = 0;
};

void AppendInput(InputRecord record);

// Produces the next message from the records, and processes any window system events before it.
bool TakeInput(const MessageFilter& filter, bool remove, MSG& message);
// Generates a mouse move at the stationary pointer when the windows under it have changed. Called only when the loop is
// idle, so that a window that changes on every move cannot keep it busy.
bool TakeRestingPointer(const MessageFilter& filter, bool remove, MSG& message);
// Called when a child is shown, hidden or moved.
void NoteChangeBelowPointer(const Window& child);

struct InputState {
    std::deque<InputRecord> records;

    HWND focus = nullptr;
    HWND active = nullptr;
    HWND capture = nullptr;
    bool foreground = true;        // false while another program is active
    HWND focusToRestore = nullptr; // receives the focus on reactivation
    std::vector<HWND> focusWishes; // what SetFocus was called for meanwhile; applied after that
    bool composing = false;        // the window with the focus shows text that an input method has not finished

    struct Hover {
        HWND window = nullptr; // waits for a leave message
        bool nonClient = false;
    } hover;

    struct Click {
        HWND window = nullptr;
        MouseButton button = MouseButton::None;
        POINT point{};
        DWORD time = 0;
    } lastClick;
    bool doubleClickAcrossWindows = false;

    POINT pointer{};              // position at the time of the last retrieved message
    HWND pointerWindow = nullptr; // the top-level window under it; null if none
    bool windowsChanged = false;  // the windows under the pointer have changed since then
    WPARAM held = 0;              // MK_*; like `keys`, as of the last retrieved message
    bool alt = false;
    std::array<BYTE, 256> keys{}; // bit 7: down, bit 0: toggled on
};

// Returns null on threads without displayable windows.
InputState* CurrentInput();

enum class Fetched {
    Nothing,       // the record produces no message
    Message,       // the record produces a message and is consumed
    MessageBefore, // another message comes first; the record stays queued
};
// Translates a record in the current state. Has no side effects, because the loop may only peek or may filter it out.
Fetched FetchMouse(const InputState& input, const InputRecord& record, MSG& message);
Fetched FetchKey(const InputState& input, const InputRecord& record, MSG& message);
// Called when the message is retrieved: counts clicks, activates the clicked window and sets the cursor.
void AcceptMouse(InputState& input, const InputRecord& record, const MSG& message);
void NoteKeys(InputState& input, const InputRecord& record);

void HandleSystemEvent(InputState& input, const InputRecord& record);

// Must be called before the focus moves and before a click, because both may use the text.
void EndComposition(InputState& input);

} // namespace User
