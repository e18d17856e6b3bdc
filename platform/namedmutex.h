#pragma once
// Named mutexes, with which a program detects that it is already running.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// Only one process of the user holds a name at a time. The name is released when that process exits or crashes, and is
// not inherited. CreateMutexW sets the last error to ERROR_ALREADY_EXISTS if another process holds the name, otherwise
// to 0. OpenMutexW fails if no process holds it.
HANDLE CreateMutexW(const wchar_t* name);
HANDLE OpenMutexW(const wchar_t* name);
// Returns the folder for the user's locks and sockets, as a local path: the session's runtime folder, or else the
// private temporary folder.
std::string GetRuntimeFolder();
