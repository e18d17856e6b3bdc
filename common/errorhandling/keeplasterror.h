#pragma once
// Preserves the thread's last error, so that code can log between a failed call and GetLastError.

#include "platform/errors.h"

class KeepLastError {
public:
    KeepLastError() = default;
    ~KeepLastError() { SetLastError(m_code); }
    KeepLastError(const KeepLastError&) = delete;
    KeepLastError& operator=(const KeepLastError&) = delete;

private:
    const DWORD m_code = GetLastError();
};
