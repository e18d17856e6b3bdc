#pragma once
// What the user does, on its way from the system to the windows.
//
// The host appends records from its event handlers. A record becomes a message only when a loop fetches it, so that a
// capture, a focus or a window that has changed meanwhile counts. All of this belongs to the thread that owns the
// screen.

#include "platform/user/windowobject.h"

#include <array>
#include <deque>

namespace User {

enum class MouseButton { None, Left, Right, Middle, X1, X2 };

struct InputRecord {
    enum class Kind {
        // Become messages.
        MouseMove,
        MousePress,
        MouseRelease,
        MouseWheel,
        MouseWheelSideways,
        MouseLeave, // the pointer has left all windows of this program
        KeyDown,
        KeyUp,
        Character, // from an input method, or made from a key by TranslateMessage
        // Tell what the system has done with a top-level window.
        Activated,
        Deactivated,
        Moved, // or resized
        Minimized,
        Restored,
        CloseRequested,
        FilesDropped,
    };

    Kind kind;
    HWND window = nullptr; // the top-level window it came to; of a Character made from a key: the key's window
    POINT point{};         // on the screen
    WPARAM held = 0;       // MK_*: buttons and keys held, this event included
    bool alt = false;
    MouseButton button = MouseButton::None;
    int delta = 0; // of the wheel
    int key = 0;   // VK_*
    wchar_t character = 0;
    bool repeated = false; // the key was down already
    std::vector<std::wstring> files = {};
    DWORD time = 0;
};

void AppendInput(InputRecord record);

// The next message out of the records. Runs what the system told in between.
bool TakeInput(const MessageFilter& filter, bool remove, MSG& message);
// A move to where the pointer rests, when the windows below it have changed. For loops that have nothing else to do: a
// window that changes with every move must not keep them busy.
bool TakeRestingPointer(const MessageFilter& filter, bool remove, MSG& message);
// A child comes, goes or moves.
void NoteChangeBelowPointer(const Window& child);

struct InputState {
    std::deque<InputRecord> records;

    HWND focus = nullptr;
    HWND active = nullptr;
    HWND capture = nullptr;
    bool foreground = true;        // false while another program has the keyboard
    HWND focusToRestore = nullptr; // where the focus returns to with the keyboard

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

    POINT pointer{};              // where it was when the message taken last was made
    HWND pointerWindow = nullptr; // the top-level window it was in; null outside
    bool windowsChanged = false;  // below the pointer, since then
    WPARAM held = 0;              // MK_*; like the keys as of the message taken last
    bool alt = false;
    std::array<BYTE, 256> keys{}; // bit 7: down, bit 0: toggled on
};

// Null on threads that have no windows to be seen.
InputState* CurrentInput();

enum class Fetched {
    Nothing,       // the record leads nowhere
    Message,       // the record is used up
    MessageBefore, // something has to be told first; the record stays
};
// What a record means now. Changes nothing, since the loop may only be looking or ask for something else.
Fetched FetchMouse(const InputState& input, const InputRecord& record, MSG& message);
Fetched FetchKey(const InputState& input, const InputRecord& record, MSG& message);
// The message has been taken: clicks are counted, the window under a press becomes active, the cursor is chosen.
void AcceptMouse(InputState& input, const InputRecord& record, const MSG& message);
void NoteKeys(InputState& input, const InputRecord& record);

void HandleSystemEvent(InputState& input, const InputRecord& record);

} // namespace User
