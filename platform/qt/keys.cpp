#include "platform/qt/keys.h"

#include "platform/window.h"

#include <QHash>

#include <string_view>

namespace QtLayer {

namespace {

const QHash<int, int>& NamedKeys()
{
    static const QHash<int, int> keys = {
        {Qt::Key_Backspace, VK_BACK},
        {Qt::Key_Tab, VK_TAB},
        {Qt::Key_Backtab, VK_TAB},
        {Qt::Key_Return, VK_RETURN},
        {Qt::Key_Enter, VK_RETURN},
        {Qt::Key_Shift, VK_SHIFT},
        {Qt::Key_Control, VK_CONTROL},
        {Qt::Key_Alt, VK_MENU},
        {Qt::Key_AltGr, VK_MENU},
        {Qt::Key_Pause, VK_PAUSE},
        {Qt::Key_CapsLock, VK_CAPITAL},
        {Qt::Key_Escape, VK_ESCAPE},
        {Qt::Key_Space, VK_SPACE},
        {Qt::Key_PageUp, VK_PRIOR},
        {Qt::Key_PageDown, VK_NEXT},
        {Qt::Key_End, VK_END},
        {Qt::Key_Home, VK_HOME},
        {Qt::Key_Left, VK_LEFT},
        {Qt::Key_Up, VK_UP},
        {Qt::Key_Right, VK_RIGHT},
        {Qt::Key_Down, VK_DOWN},
        {Qt::Key_Print, VK_SNAPSHOT},
        {Qt::Key_Insert, VK_INSERT},
        {Qt::Key_Delete, VK_DELETE},
        {Qt::Key_Super_L, VK_LWIN},
        {Qt::Key_Super_R, VK_RWIN},
        {Qt::Key_Menu, VK_APPS},
        {Qt::Key_NumLock, VK_NUMLOCK},
        {Qt::Key_ScrollLock, VK_SCROLL},
        {Qt::Key_Semicolon, VK_OEM_1},
        {Qt::Key_Colon, VK_OEM_1},
        {Qt::Key_Plus, VK_OEM_PLUS},
        {Qt::Key_Equal, VK_OEM_PLUS},
        {Qt::Key_Comma, VK_OEM_COMMA},
        {Qt::Key_Less, VK_OEM_COMMA},
        {Qt::Key_Minus, VK_OEM_MINUS},
        {Qt::Key_Underscore, VK_OEM_MINUS},
        {Qt::Key_Period, VK_OEM_PERIOD},
        {Qt::Key_Greater, VK_OEM_PERIOD},
        {Qt::Key_Slash, VK_OEM_2},
        {Qt::Key_Question, VK_OEM_2},
        {Qt::Key_QuoteLeft, VK_OEM_3},
        {Qt::Key_AsciiTilde, VK_OEM_3},
        {Qt::Key_BracketLeft, VK_OEM_4},
        {Qt::Key_BraceLeft, VK_OEM_4},
        {Qt::Key_Backslash, VK_OEM_5},
        {Qt::Key_Bar, VK_OEM_5},
        {Qt::Key_BracketRight, VK_OEM_6},
        {Qt::Key_BraceRight, VK_OEM_6},
        {Qt::Key_Apostrophe, VK_OEM_7},
        {Qt::Key_QuoteDbl, VK_OEM_7},
    };
    return keys;
}

int KeypadKey(int key)
{
    if (key >= Qt::Key_0 && key <= Qt::Key_9)
        return VK_NUMPAD0 + key - Qt::Key_0;
    switch (key) {
    case Qt::Key_Asterisk:
        return VK_MULTIPLY;
    case Qt::Key_Plus:
        return VK_ADD;
    case Qt::Key_Minus:
        return VK_SUBTRACT;
    case Qt::Key_Period:
    case Qt::Key_Comma:
        return VK_DECIMAL;
    case Qt::Key_Slash:
        return VK_DIVIDE;
    default:
        return 0;
    }
}

// Maps X server key codes to keys by their position, for non-Latin layouts and shifted digits.
int KeyByPlace(quint32 code)
{
    constexpr struct {
        quint32 first;
        std::string_view keys;
    } rows[] = {{10, "1234567890"}, {24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    for (const auto& row : rows)
        if (code >= row.first && code < row.first + row.keys.size())
            return row.keys[code - row.first];
    return 0;
}

} // namespace

int VirtualKey(const QKeyEvent& event)
{
    const int key = event.key();
    if (event.modifiers() & Qt::KeypadModifier)
        if (const int keypad = KeypadKey(key))
            return keypad;
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z))
        return key;
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24)
        return VK_F1 + key - Qt::Key_F1;
    if (const int place = key < Qt::Key_Escape ? KeyByPlace(event.nativeScanCode()) : 0)
        return place;
    constexpr int unknown = 0xFF;
    return NamedKeys().value(key, unknown);
}

wchar_t TypedCharacter(const QKeyEvent& event)
{
    const std::wstring text = event.text().toStdWString();
    if (event.key() == Qt::Key_Delete || text.empty())
        return 0;
    // Qt reports the key's text for a shortcut too, unless it is a control character. Ctrl with Alt may be AltGr.
    const Qt::KeyboardModifiers held = event.modifiers();
    const bool shortcut = (held & Qt::MetaModifier) || ((held & Qt::ControlModifier) && !(held & Qt::AltModifier));
    return shortcut && text.front() >= L' ' ? 0 : text.front();
}

WPARAM HeldKeys(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons)
{
    return (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) | (modifiers & Qt::ControlModifier ? MK_CONTROL : 0) |
           (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0) | (buttons & Qt::BackButton ? MK_XBUTTON1 : 0) |
           (buttons & Qt::ForwardButton ? MK_XBUTTON2 : 0);
}

} // namespace QtLayer
