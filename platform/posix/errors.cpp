#include "platform/errors.h"

#include "platform/modules.h"

#include <cerrno>
#include <cstdlib>

namespace {

thread_local DWORD lastError = ERROR_SUCCESS;

struct SystemText {
    DWORD code;
    const wchar_t* text;
};

// Error messages for the user: what went wrong and, where known, what to do about it.
constexpr SystemText systemTexts[] = {
    {ERROR_SUCCESS, L"The operation completed successfully."},
    {ERROR_INVALID_FUNCTION, L"The file or device does not support this operation."},
    {ERROR_FILE_NOT_FOUND, L"The file cannot be found."},
    {ERROR_PATH_NOT_FOUND, L"The folder cannot be found."},
    {ERROR_TOO_MANY_OPEN_FILES, L"Too many files are open. Close other programs and try again."},
    {ERROR_ACCESS_DENIED, L"Access is denied. Check that you have the rights for this file or folder."},
    {ERROR_INVALID_HANDLE, L"The file or object is not open."},
    {ERROR_NOT_ENOUGH_MEMORY, L"There is not enough memory. Close other programs and try again."},
    {ERROR_INVALID_DATA, L"The data is damaged or has an unknown format."},
    {ERROR_OUTOFMEMORY, L"There is not enough memory. Close other programs and try again."},
    {ERROR_NOT_SAME_DEVICE, L"The file cannot be moved to a different disk."},
    {ERROR_NO_MORE_FILES, L"There are no more files."},
    {ERROR_WRITE_PROTECT, L"The disk is write-protected."},
    {ERROR_GEN_FAILURE, L"The system cannot complete the operation."},
    {ERROR_SHARING_VIOLATION, L"The file is in use by another program."},
    {ERROR_HANDLE_EOF, L"The end of the file has been reached."},
    {ERROR_HANDLE_DISK_FULL, L"The disk is full. Free some space and try again."},
    {ERROR_NOT_SUPPORTED, L"This operation is not supported on this system."},
    {ERROR_NETNAME_DELETED, L"The network folder can no longer be reached. Check your connection and try again."},
    {ERROR_FILE_EXISTS, L"The file already exists."},
    {ERROR_INVALID_PARAMETER, L"A value that was passed to the operation is not valid."},
    {ERROR_BROKEN_PIPE, L"The connection was closed by the other side."},
    {ERROR_DISK_FULL, L"The disk is full. Free some space and try again."},
    {ERROR_INSUFFICIENT_BUFFER, L"The buffer is too small for the data."},
    {ERROR_INVALID_NAME, L"The name of the file or folder is not valid."},
    {ERROR_MOD_NOT_FOUND, L"The program library cannot be found."},
    {ERROR_PROC_NOT_FOUND, L"The program library does not have the requested function."},
    {ERROR_DIR_NOT_EMPTY, L"The folder is not empty."},
    {ERROR_BUSY, L"The file or folder is in use."},
    {ERROR_ALREADY_EXISTS, L"A file or folder with this name already exists."},
    {ERROR_BAD_EXE_FORMAT, L"The file is not a program library for this system."},
    {ERROR_ENVVAR_NOT_FOUND, L"The environment variable is not set."},
    {ERROR_FILENAME_EXCED_RANGE, L"The name of the file or folder is too long."},
    {ERROR_FILE_TOO_LARGE, L"The file is too large."},
    {ERROR_MORE_DATA, L"More data is available than fits into the buffer."},
    {ERROR_NO_MORE_ITEMS, L"There are no more items."},
    {ERROR_MR_MID_NOT_FOUND, L"There is no text for this message number."},
    {ERROR_DATA_CHECKSUM_ERROR, L"The data is damaged: its checksum is wrong."},
    {ERROR_IO_DEVICE, L"The disk or device reported a read or write error."},
    {ERROR_NO_ASSOCIATION, L"There is no program that opens this kind of file or address."},
    {ERROR_NOT_FOUND, L"The item cannot be found."},
    {ERROR_CANCELLED, L"The operation was cancelled by the user."},
    {ERROR_DISK_CORRUPT, L"The disk is damaged and must be checked before it can be used."},
    {ERROR_INVALID_WINDOW_HANDLE, L"The window no longer exists."},
    {ERROR_CLASS_ALREADY_EXISTS, L"A window class with this name is already registered."},
    {ERROR_CLASS_DOES_NOT_EXIST, L"The window class is not registered."},
    {ERROR_NO_SYSTEM_RESOURCES, L"The system is too busy for this operation. Close other programs and try again."},
    {ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION, L"There is no screen on which a window could be shown."},
    {ERROR_TIMEOUT, L"The operation took too long and was stopped."},
    {ERROR_UNSUPPORTED_TYPE, L"The stored value has a different type than expected."},
    {ERROR_RESOURCE_TYPE_NOT_FOUND, L"The program has no resources of this type."},
    {ERROR_RESOURCE_NAME_NOT_FOUND, L"The program has no resource with this name."},
    {ERROR_INVALID_STATE, L"The operation is not possible in the current state."},

    {ERROR_WINHTTP_TIMEOUT, L"The server did not answer in time. Check your connection and try again."},
    {ERROR_WINHTTP_NAME_NOT_RESOLVED,
     L"The server's address cannot be found. Check your internet connection and the address."},
    {ERROR_WINHTTP_CANNOT_CONNECT, L"A connection to the server cannot be made. Check your internet connection."},
    {ERROR_WINHTTP_CONNECTION_ERROR, L"The connection to the server was lost. Check your connection and try again."},
    {ERROR_WINHTTP_INVALID_SERVER_RESPONSE, L"The server sent an answer that is not valid."},
    {ERROR_WINHTTP_REDIRECT_FAILED, L"The server redirected the request to an address that cannot be reached."},
    {ERROR_WINHTTP_SECURE_FAILURE,
     L"A secure connection to the server cannot be made: its certificate is not trusted. Check this computer's date, "
     L"and in a web browser whether the network wants you to log in."},

    {uint32_t(E_NOTIMPL), L"This function is not available."},
    {uint32_t(E_NOINTERFACE), L"The component does not support the requested interface."},
    {uint32_t(E_POINTER), L"A required object or value is missing."},
    {uint32_t(E_ABORT), L"The operation was stopped."},
    {uint32_t(E_FAIL), L"The operation failed for an unknown reason."},
    {uint32_t(E_UNEXPECTED), L"An unexpected error occurred."},
    {uint32_t(REGDB_E_CLASSNOTREG), L"The requested component is not registered."},
    {uint32_t(RPC_E_CHANGED_MODE), L"The thread already uses components in a different mode."},
};

} // namespace

DWORD GetLastError()
{
    return lastError;
}

void SetLastError(DWORD code)
{
    lastError = code;
}

DWORD Win32FromErrno(int error)
{
    switch (error) {
    case 0:
        return ERROR_SUCCESS;
    case ENOENT:
        return ERROR_FILE_NOT_FOUND;
    case ENOTDIR:
        return ERROR_PATH_NOT_FOUND;
    case EACCES:
    case EPERM:
    case EISDIR:
    case ETXTBSY:
    case ENOKEY:
        return ERROR_ACCESS_DENIED;
    case EROFS:
        return ERROR_WRITE_PROTECT;
    case EEXIST:
        return ERROR_ALREADY_EXISTS;
    case ENOTEMPTY:
        return ERROR_DIR_NOT_EMPTY;
    case EBUSY:
        return ERROR_BUSY;
    case EMFILE:
    case ENFILE:
        return ERROR_TOO_MANY_OPEN_FILES;
    case EBADF:
        return ERROR_INVALID_HANDLE;
    case ENOMEM:
        return ERROR_NOT_ENOUGH_MEMORY;
    case ENOSPC:
    case EDQUOT:
        return ERROR_DISK_FULL;
    case EFBIG:
    case EOVERFLOW:
        return ERROR_FILE_TOO_LARGE;
    case ENAMETOOLONG:
        return ERROR_FILENAME_EXCED_RANGE;
    case ELOOP:
    case EILSEQ:
        return ERROR_INVALID_NAME;
    case EINVAL:
    case EFAULT:
    case EDOM:
    case ERANGE:
        return ERROR_INVALID_PARAMETER;
    case EXDEV:
        return ERROR_NOT_SAME_DEVICE;
    case EPIPE:
    case ECONNRESET:
        return ERROR_BROKEN_PIPE;
    case EIO:
    case ENXIO:
    case ENODEV:
    case ENOMEDIUM:
    case ESHUTDOWN:
        return ERROR_IO_DEVICE;
    case EUCLEAN:
    case EBADMSG:
        return ERROR_DISK_CORRUPT;
    case ESTALE:
    case ENOTCONN:
    case ECONNABORTED:
    case ECONNREFUSED:
    case EHOSTDOWN:
    case EHOSTUNREACH:
    case ENETDOWN:
    case ENETUNREACH:
        return ERROR_NETNAME_DELETED;
    case EAGAIN:
        return ERROR_NO_SYSTEM_RESOURCES;
    case ETIMEDOUT:
        return ERROR_TIMEOUT;
    case ECANCELED:
        return ERROR_CANCELLED;
    case ENOEXEC:
        return ERROR_BAD_EXE_FORMAT;
    case ESPIPE:
        return ERROR_INVALID_FUNCTION;
    case ENOSYS:
    case EOPNOTSUPP:
        return ERROR_NOT_SUPPORTED;
    default:
        return ERROR_GEN_FAILURE;
    }
}

BOOL FailWithErrno()
{
    return FailWith(Win32FromErrno(errno));
}

BOOL FailWith(DWORD code)
{
    lastError = code != ERROR_SUCCESS ? code : ERROR_GEN_FAILURE;
    return FALSE;
}

std::wstring SystemMessage(DWORD code)
{
    const HRESULT result = MakeResult(code);
    if (FAILED(result) && HRESULT_FACILITY(result) == FACILITY_WIN32)
        code = HRESULT_CODE(result);
    for (const SystemText& entry : systemTexts) {
        if (entry.code == code)
            return entry.text;
    }
    return {};
}

DWORD FormatMessageW(DWORD flags, Module* source, DWORD code, LANGID, wchar_t** buffer)
{
    if (buffer == nullptr)
        return DWORD(FailWith(ERROR_INVALID_PARAMETER));
    *buffer = nullptr;

    std::wstring message;
    if ((flags & FORMAT_MESSAGE_FROM_HMODULE) != 0)
        message = FindTableText(source, L"MESSAGETABLE", code);
    if (message.empty() && (flags & FORMAT_MESSAGE_FROM_SYSTEM) != 0)
        message = SystemMessage(code);
    if (message.empty())
        return DWORD(FailWith(ERROR_MR_MID_NOT_FOUND));

    const size_t size = (message.size() + 1) * sizeof(wchar_t);
    *buffer = static_cast<wchar_t*>(malloc(size));
    if (*buffer == nullptr)
        return DWORD(FailWith(ERROR_NOT_ENOUGH_MEMORY));
    std::memcpy(*buffer, message.c_str(), size);
    return DWORD(message.size());
}

LANGID GetUserDefaultLangID()
{
    return 0x0409; // always English, whatever the desktop's language
}

void LocalFree(void* memory)
{
    free(memory);
}
