#pragma once
// Named mutexes, with which a program detects that it is already running.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// A name exists while any process of the user has a handle to it. The handles of a process that exits or crashes are
// closed, and are not inherited. CreateMutexW sets the last error to ERROR_ALREADY_EXISTS if the name existed already,
// otherwise to 0.
HANDLE CreateMutexW(const wchar_t* name);
// Returns the private folder for the user's locks and sockets, as a local path; empty on failure. It depends on the
// user alone, not on the session or its variables: a download that cron has started must exclude one that the user
// starts.
std::string GetRuntimeFolder();
