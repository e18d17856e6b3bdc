#pragma once
// Named mutexes, which tell a program whether it is already running.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// A name that one process of this user holds at a time. It goes with its owner, however that ends, and is not
// inherited. CreateMutexW sets the last error to ERROR_ALREADY_EXISTS (else 0) when another process holds the name;
// OpenMutexW fails when nobody holds it.
HANDLE CreateMutexW(const wchar_t* name);
HANDLE OpenMutexW(const wchar_t* name);
// Where this user's running programs keep locks and sockets (the local form of a path): the session's runtime folder,
// else the private temporary one.
std::string GetRuntimeFolder();
