#pragma once
// Programs that start once at the next logon: the values of the user's RunOnce key, mirrored for the desktop.
//
// Each value has an autostart entry that runs a link to the program, without a shell. The started program removes the
// entry, the link and the value, in this order (TakeBackAutostart in platform/registry.h).

#include "platform/errors.h"

#include <string_view>

bool IsRunOnceKey(std::wstring_view key);

// Both are called with the registry locked, before the value itself changes, and return a Win32 code. `program` is an
// absolute path.
DWORD AddAutostart(std::wstring_view valueName, std::wstring_view program);
DWORD RemoveAutostart(std::wstring_view valueName);
