#pragma once
// Programs that start once at the next logon: the values of the user's RunOnce key, mirrored for the desktop.
//
// Each value has an autostart entry that runs a link to the program, so no shell comes between. A program of this
// system that finds itself started through such a link takes back the entry, the link and the value, in this order and
// before main: it has then run once, whatever happens next.

#include "platform/errors.h"

#include <string_view>

bool IsRunOnceKey(std::wstring_view key);

// Both are called while the registry is locked, before the value itself changes, and answer a Win32 code. The program
// is an absolute path.
DWORD AddAutostart(std::wstring_view valueName, std::wstring_view program);
DWORD RemoveAutostart(std::wstring_view valueName);

// Takes back the start whose link this process was started as, `startedAs` being its own name for itself. False when it
// was started in another way. Runs by itself before main.
bool TakeBackAutostart(std::string_view startedAs);
