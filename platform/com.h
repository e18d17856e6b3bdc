#pragma once
// The error object that a failed call leaves on its thread, apartments, and new GUIDs.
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

ErrorInfoPtr GetErrorInfo();               // takes the thread's object, which is then cleared
void SetErrorInfo(ErrorInfoPtr errorInfo); // null clears

constexpr DWORD COINIT_MULTITHREADED = 0;
constexpr DWORD COINIT_APARTMENTTHREADED = 2;
// S_OK, then S_FALSE on the same thread; RPC_E_CHANGED_MODE for the other kind of apartment.
HRESULT CoInitializeEx(DWORD model);
void CoUninitialize();
HRESULT CoInitializeSecurity(DWORD authenticationLevel, DWORD impersonationLevel);

HRESULT UuidCreate(GUID* guid);
