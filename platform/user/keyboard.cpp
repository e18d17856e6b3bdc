// Key records become messages, and keys become characters.

#include "platform/user/input.h"
#include "platform/user/windowtable.h"

namespace User {

namespace {

using Kind = InputRecord::Kind;

// The upper 32 bits of a key message's lParam, which callers do not use, carry the character that the key types. The
// character thus stays with the message through any loop and filter, until TranslateMessage.
constexpr int characterShift = 32;
constexpr LPARAM wasDown = LPARAM(1) << 30;
constexpr LPARAM released = LPARAM(1) << 31;
constexpr LPARAM altHeld = LPARAM(1) << 29;

bool IsSystemKey(const InputRecord& record)
{
    const bool altOnly = record.alt && !(record.held & MK_CONTROL); // Ctrl+Alt types characters
    return altOnly || record.key == VK_F10 || record.key == VK_MENU;
}

HWND KeyTarget(const InputState& input, const InputRecord& record)
{
    if (record.kind == Kind::Character && record.window)
        return record.window; // belongs to its key's window, even if that was destroyed
    return input.focus ? input.focus : input.active;
}

} // namespace

void NoteKeys(InputState& input, const InputRecord& record)
{
    if (record.kind == Kind::Character)
        return;
    input.held = record.held;
    input.alt = record.alt;
    const auto note = [&input](int key, bool down) {
        BYTE& state = input.keys[size_t(key & 0xFF)];
        state = BYTE((state & 1) | (down ? 0x80 : 0));
    };
    note(VK_SHIFT, record.held & MK_SHIFT);
    note(VK_CONTROL, record.held & MK_CONTROL);
    note(VK_MENU, record.alt);
    note(VK_LBUTTON, record.held & MK_LBUTTON);
    note(VK_RBUTTON, record.held & MK_RBUTTON);
    note(VK_MBUTTON, record.held & MK_MBUTTON);
    if (record.kind == Kind::KeyDown && !record.repeated)
        input.keys[size_t(record.key & 0xFF)] ^= 1;
    if (record.kind == Kind::KeyDown || record.kind == Kind::KeyUp)
        note(record.key, record.kind == Kind::KeyDown);
}

Fetched FetchKey(const InputState& input, const InputRecord& record, MSG& message)
{
    const bool character = record.kind == Kind::Character;
    const WindowPtr target = FindWindowObject(KeyTarget(input, record));
    if (!target || target->Root().IsDisabled())
        return Fetched::Nothing;

    message = {target->handle, WM_CHAR, WPARAM(record.character), 1, 0, {}};
    if (!character) {
        const bool up = record.kind == Kind::KeyUp;
        message.message = up ? WM_KEYUP : WM_KEYDOWN;
        message.wParam = WPARAM(record.key);
        message.lParam |= LPARAM(record.character) << characterShift;
        message.lParam |= (up ? released | wasDown : 0) | (record.repeated ? wasDown : 0) | (record.alt ? altHeld : 0);
    }
    if (character ? record.alt : IsSystemKey(record))
        message.message += WM_SYSKEYDOWN - WM_KEYDOWN;
    return Fetched::Message;
}

} // namespace User

using namespace User;

BOOL TranslateMessage(const MSG* message)
{
    if (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN)
        return message->message == WM_KEYUP || message->message == WM_SYSKEYUP;
    const auto character = wchar_t(message->lParam >> characterShift);
    InputState* const input = CurrentInput();
    if (!character || !input)
        return TRUE;
    InputRecord record{.kind = Kind::Character};
    record.window = message->hwnd;
    record.point = message->pt;
    record.alt = message->message == WM_SYSKEYDOWN;
    record.character = character;
    record.time = message->time;
    input->records.push_front(record);
    MessageQueue::Current().NoteNews();
    return TRUE;
}

int GetKeyState(int key)
{
    const InputState* const input = CurrentInput();
    const int state = input ? input->keys[size_t(key & 0xFF)] : 0;
    return (state & 0x80 ? -128 : 0) | (state & 1);
}
