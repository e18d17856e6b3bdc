#pragma once
// The registry's storage on disk, shared by all processes of the user.
//
// Changes are atomic: the new content is written to a temporary file and renamed, under a file lock that is released if
// the process dies. A file that cannot be read is never replaced.

#include "platform/errors.h"
#include "platform/posix/registrydocument.h"

#include <functional>

// The folder of the registry's files, in local form and without a separator at the end.
std::string RegistryFolder();

// Creates the missing folders of a path, accessible only to the user. Returns a Win32 code.
DWORD CreatePrivateFolders(const std::string& path);

// Creates a file, or replaces it in one step, and waits until the data is on disk. Returns a Win32 code.
DWORD ReplaceWholeFile(const std::string& path, std::string_view content);

// Reads the user's registry, followed by the default values. Returns a Win32 code.
DWORD ReadRegistry(RegistryDocument& document);

// Runs `change` on the current state, under a lock that excludes all other threads and processes, and stores the result
// if it returns ERROR_SUCCESS. `change` must not call the registry functions.
DWORD ChangeRegistry(const std::function<DWORD(RegistryDocument&)>& change);
