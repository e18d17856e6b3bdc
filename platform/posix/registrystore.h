#pragma once
// The registry's place on the disk, shared by all processes of the user.
//
// Readers see the file before or after a change, never between: a change is written beside it and put in its place in
// one step, under a lock that goes with the process that holds it. A file that cannot be read is never replaced.

#include "platform/errors.h"
#include "platform/posix/registrydocument.h"

#include <functional>

// The folder of the registry's files, in local form and without a separator at the end.
std::string RegistryFolder();

// Makes what is missing of a path, for the user alone. Answers a Win32 code.
DWORD CreatePrivateFolders(const std::string& path);

// Makes a file or replaces its content; the disk has it when the call returns. Answers a Win32 code.
DWORD WriteWholeFile(const std::string& path, std::string_view content);

// The user's registry and, below it, what every user starts with. Answers a Win32 code.
DWORD ReadRegistry(RegistryDocument& document);

// Runs `change` on the present state, alone among all threads and processes, and stores the result when it answers
// ERROR_SUCCESS. `change` must not use the registry itself.
DWORD ChangeRegistry(const std::function<DWORD(RegistryDocument&)>& change);
