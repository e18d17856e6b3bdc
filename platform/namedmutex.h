#pragma once
// Named mutexes, with which a program detects that it is already running.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// Only one process of the user holds a name at a time. The name is released when that process exits or crashes, and is
// not inherited. CreateMutexW sets the last error to ERROR_ALREADY_EXISTS if another process holds the name, otherwise
// to 0.
HANDLE CreateMutexW(const wchar_t* name);
// Returns the private folder for the user's locks and sockets, as a local path; empty on failure. It depends on the
// user alone, not on the session or its variables: a download that cron has started must exclude one that the user
// starts.
std::string GetRuntimeFolder();
