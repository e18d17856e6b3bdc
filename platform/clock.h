#pragma once
// Clocks and calendar time.

#include "platform/errors.h"

DWORD GetTickCount(); // milliseconds since the machine started; wraps, and is never 0
uint64_t GetTickCount64();
void Sleep(DWORD milliseconds);

int64_t QueryPerformanceCounter();
int64_t QueryPerformanceFrequency(); // a multiple of 100,000

FILETIME GetSystemTimePreciseAsFileTime();
BOOL FileTimeToLocalFileTime(const FILETIME* universal, FILETIME* local);
BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* parts);
// On invalid parts, fails and leaves the output unchanged.
BOOL SystemTimeToFileTime(const SYSTEMTIME* parts, FILETIME* time);
