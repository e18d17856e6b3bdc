#pragma once
// This process, its threads and its debugging aids. Locks and condition variables come from the C++ library.

#include "platform/errors.h"

DWORD GetCurrentProcessId();
uint64_t GetProcessMemory(); // bytes that this process occupies; 0 when the system does not tell
DWORD GetCurrentThreadId();  // the kernel's id: valid in the whole process, never 0

// Program counters of the callers, innermost first. 0 for `skip` begins with the function that makes this call, 1 with
// its caller.
unsigned CaptureStackBackTrace(unsigned skip, unsigned count, void** frames);
// Writes one line about the exception in flight to standard error.
void ReportUnhandledException();

// Silent unless a hook is set; a debugger's view of the program. Tests read through the hook.
void OutputDebugStringW(const wchar_t* text);
using DebugOutputHook = void (*)(const wchar_t* text);
DebugOutputHook SetDebugOutputHook(DebugOutputHook hook);
