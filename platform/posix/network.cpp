#include "platform/network.h"

BOOL LogonUserW(const wchar_t*, const wchar_t*, const wchar_t*, DWORD, HANDLE* token)
{
    *token = nullptr;
    return FailWith(ERROR_NOT_SUPPORTED);
}

BOOL ImpersonateLoggedOnUser(HANDLE)
{
    return FailWith(ERROR_NOT_SUPPORTED);
}

BOOL RevertToSelf()
{
    return FailWith(ERROR_NOT_SUPPORTED);
}

DWORD WNetAddConnection2W(const wchar_t*, const wchar_t*, const wchar_t*)
{
    return ERROR_NOT_SUPPORTED;
}

DWORD WNetCancelConnection2W(const wchar_t*)
{
    return ERROR_NOT_SUPPORTED;
}
