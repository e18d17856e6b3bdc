#include "platform/handle.h"

#include "platform/errors.h"

BOOL CloseHandle(HANDLE handle)
{
    if (!handle || handle == INVALID_HANDLE_VALUE)
        return FailWith(ERROR_INVALID_HANDLE);
    delete handle;
    return TRUE;
}
