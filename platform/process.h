#pragma once
// This process, its threads and its debugging aids. Locks and condition variables come from the C++ library.

#include "platform/errors.h"

DWORD GetCurrentProcessId();
uint64_t GetProcessMemory(); // bytes that this process occupies; 0 if unknown
DWORD GetCurrentThreadId();  // the kernel's id: valid in the whole process, never 0

// Captures return addresses, innermost first. With `skip` 0 the trace starts at the calling function, with 1 at its
// caller.
unsigned CaptureStackBackTrace(unsigned skip, unsigned count, void** frames);
// Writes one line about the current exception to standard error.
void ReportUnhandledException();

// Debugger output. Does nothing unless a hook is set; tests read the output through the hook.
void OutputDebugStringW(const wchar_t* text);
using DebugOutputHook = void (*)(const wchar_t* text);
DebugOutputHook SetDebugOutputHook(DebugOutputHook hook);
