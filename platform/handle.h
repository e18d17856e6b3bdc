#pragma once
// The object behind a HANDLE, for the files of this layer that create handles.

#include "platform/types.h"

struct HandleObject {
    HandleObject() = default;
    HandleObject(const HandleObject&) = delete;
    HandleObject& operator=(const HandleObject&) = delete;
    virtual ~HandleObject() = default;
};

// Returns FALSE with ERROR_INVALID_HANDLE for null and INVALID_HANDLE_VALUE.
BOOL CloseHandle(HANDLE handle);
