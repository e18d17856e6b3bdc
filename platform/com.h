#pragma once
// The per-thread error object of a failed call, apartments, and GUID creation.
//
// An error object is immutable once published; it is shared, never copied.

#include "platform/errors.h"

#include <memory>
#include <string>

struct ErrorInfo {
    GUID guid{};
    std::wstring description;
};
using ErrorInfoPtr = std::shared_ptr<const ErrorInfo>;

ErrorInfoPtr GetErrorInfo();               // returns the thread's error object and clears it
void SetErrorInfo(ErrorInfoPtr errorInfo); // null clears

constexpr DWORD COINIT_MULTITHREADED = 0;
constexpr DWORD COINIT_APARTMENTTHREADED = 2;
// Returns S_OK for a thread's first call, S_FALSE for later ones, and RPC_E_CHANGED_MODE if the apartment model
// differs.
HRESULT CoInitializeEx(DWORD model);
void CoUninitialize();
HRESULT CoInitializeSecurity(DWORD authenticationLevel, DWORD impersonationLevel);

HRESULT UuidCreate(GUID* guid);
