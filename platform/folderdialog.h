#pragma once
// The desktop's dialog for choosing a folder.

#include "platform/errors.h"
#include "platform/windowtypes.h"

#include <string>

// Shows the modal dialog. The program's windows receive no input meanwhile, but messages, timers and painting continue.
// `folder` is the initial folder and, on success, receives the chosen one, in display form. Returns FALSE with
// ERROR_CANCELLED if the user cancels, the owner window is destroyed or the program quits.
BOOL ChooseFolder(HWND owner, const std::wstring& title, std::wstring& folder);
