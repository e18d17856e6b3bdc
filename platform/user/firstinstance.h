#pragma once
// Lets a second instance of the program reach the first instance's window, through a socket in the user's private
// runtime folder. Main windows are found by their class.

#include "platform/user/windowobject.h"

namespace User {

// Posted to the window on behalf of another instance; DefWindowProcW handles them.
constexpr UINT WM_SYSCOMMAND = 0x0112;
constexpr WPARAM SC_RESTORE = 0xF120;
constexpr WPARAM SC_HOTKEY = 0xF150; // come to the foreground

void ServeOtherInstances(const std::wstring& className);

// The window of another process, by its class. There is one such handle in a process.
HWND FindForeignWindow(const wchar_t* className);
bool IsForeignWindow(HWND window);
bool IsForeignWindowVisible();
bool IsForeignWindowMinimized();
bool RestoreForeignWindow();
bool RaiseForeignWindow();

} // namespace User
