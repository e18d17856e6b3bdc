#pragma once
// Time, this process and its threads, and named mutexes. Locks and condition variables come from the C++ library.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

DWORD GetCurrentProcessId();
uint64_t GetProcessMemory(); // bytes that this process occupies; 0 when the system does not tell
DWORD GetCurrentThreadId();  // the kernel's id: valid in the whole process, never 0
DWORD GetTickCount();        // milliseconds since the machine started; wraps, and is never 0
uint64_t GetTickCount64();
void Sleep(DWORD milliseconds);

int64_t QueryPerformanceCounter();
int64_t QueryPerformanceFrequency(); // a multiple of 100,000

FILETIME GetSystemTimePreciseAsFileTime();
BOOL FileTimeToLocalFileTime(const FILETIME* universal, FILETIME* local);
BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* parts);
BOOL SystemTimeToFileTime(const SYSTEMTIME* parts, FILETIME* time); // invalid parts fail and leave the target alone

// A name that one process of this user holds at a time. It goes with its owner, however that ends, and is not
// inherited. CreateMutexW sets the last error to ERROR_ALREADY_EXISTS (else 0) when another process holds the name;
// OpenMutexW fails when nobody holds it.
HANDLE CreateMutexW(const wchar_t* name);
HANDLE OpenMutexW(const wchar_t* name);
// Where this user's running programs keep locks and sockets (the local form of a path): the session's runtime folder,
// else the private temporary one.
std::string GetRuntimeFolder();

// Program counters of the callers, innermost first. 0 for `skip` begins with the function that makes this call, 1 with
// its caller.
unsigned CaptureStackBackTrace(unsigned skip, unsigned count, void** frames);
// Writes one line about the exception in flight to standard error.
void ReportUnhandledException();

// Silent unless a hook is set; a debugger's view of the program. Tests read through the hook.
void OutputDebugStringW(const wchar_t* text);
using DebugOutputHook = void (*)(const wchar_t* text);
DebugOutputHook SetDebugOutputHook(DebugOutputHook hook);
