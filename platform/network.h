#pragma once
// Network shares and impersonation. Not supported on this system: the calls fail with ERROR_NOT_SUPPORTED.

#include "platform/errors.h"
#include "platform/handle.h"

BOOL LogonUserW(const wchar_t* user, const wchar_t* domain, const wchar_t* password, DWORD logonType, HANDLE* token);
BOOL ImpersonateLoggedOnUser(HANDLE token);
BOOL RevertToSelf();
DWORD WNetAddConnection2W(const wchar_t* remoteName, const wchar_t* password, const wchar_t* user);
DWORD WNetCancelConnection2W(const wchar_t* remoteName);
