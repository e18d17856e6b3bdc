#include "platform/com.h"

#include <sys/random.h>

#include <utility>

namespace {

// Static destructors may still set an error object after the thread-local objects have been destroyed.
thread_local bool threadEnded = false;

struct ThreadErrorInfo {
    ErrorInfoPtr current;

    ~ThreadErrorInfo() { threadEnded = true; }
};
thread_local ThreadErrorInfo errorInfo;

struct Apartment {
    DWORD model = 0;
    unsigned initialisations = 0;
};
thread_local Apartment apartment;

} // namespace

ErrorInfoPtr GetErrorInfo()
{
    return threadEnded ? nullptr : std::exchange(errorInfo.current, nullptr);
}

void SetErrorInfo(ErrorInfoPtr newErrorInfo)
{
    if (!threadEnded)
        errorInfo.current = std::move(newErrorInfo);
}

HRESULT CoInitializeEx(DWORD model)
{
    const DWORD kind = model & COINIT_APARTMENTTHREADED;
    if (apartment.initialisations > 0 && apartment.model != kind)
        return RPC_E_CHANGED_MODE;
    apartment.model = kind;
    return apartment.initialisations++ == 0 ? S_OK : S_FALSE;
}

void CoUninitialize()
{
    if (apartment.initialisations > 0)
        --apartment.initialisations;
}

HRESULT CoInitializeSecurity(DWORD, DWORD)
{
    return S_OK; // no calls come from other processes, so no authentication is needed
}

HRESULT UuidCreate(GUID* guid)
{
    GUID created;
    if (getrandom(&created, sizeof(created), 0) != ssize_t(sizeof(created))) {
        FailWithErrno();
        return HRESULT_FROM_WIN32(GetLastError());
    }
    // Marks a random GUID: version 4, variant 1.
    created.Data3 = uint16_t((created.Data3 & 0x0FFF) | 0x4000);
    created.Data4[0] = uint8_t((created.Data4[0] & 0x3F) | 0x80);
    *guid = created;
    return S_OK;
}
