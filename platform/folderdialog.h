#pragma once
// Choosing a folder in the dialog that the user's desktop has for it.

#include "platform/errors.h"
#include "platform/windowtypes.h"

#include <string>

// Returns when the user has chosen. Until then the program's windows get no input, while messages, timers and painting
// go on. `folder` is where the dialog begins and, after TRUE, what was chosen: a path as users read it. FALSE with
// ERROR_CANCELLED when nothing was chosen, also because the owner's window or the program ended meanwhile.
BOOL ChooseFolder(HWND owner, const std::wstring& title, std::wstring& folder);
