#pragma once
// Result codes and the last error of the thread.
//
// Every function of this layer that returns FALSE, a null handle or an invalid handle sets a non-zero last error:
// callers convert it to an HRESULT, and 0 would mean success.

#include "platform/types.h"

#include <string>

constexpr HRESULT MakeResult(uint32_t code)
{
    return static_cast<HRESULT>(static_cast<int32_t>(code));
}

constexpr bool FAILED(HRESULT result)
{
    return static_cast<int32_t>(result) < 0;
}

constexpr bool SUCCEEDED(HRESULT result)
{
    return !FAILED(result);
}

constexpr DWORD HRESULT_CODE(HRESULT result)
{
    return static_cast<uint32_t>(result) & 0xFFFF;
}

constexpr DWORD FACILITY_WIN32 = 7;

constexpr DWORD HRESULT_FACILITY(HRESULT result)
{
    return (static_cast<uint32_t>(result) >> 16) & 0x1FFF;
}

// Returns 0 and codes that are already HRESULTs unchanged.
constexpr HRESULT HRESULT_FROM_WIN32(uint32_t code)
{
    return static_cast<int32_t>(code) <= 0 ? MakeResult(code) : MakeResult((code & 0xFFFF) | 0x80070000);
}

constexpr HRESULT S_OK = MakeResult(0);
constexpr HRESULT S_FALSE = MakeResult(1);
constexpr HRESULT E_NOTIMPL = MakeResult(0x80004001);
constexpr HRESULT E_NOINTERFACE = MakeResult(0x80004002);
constexpr HRESULT E_POINTER = MakeResult(0x80004003);
constexpr HRESULT E_ABORT = MakeResult(0x80004004);
constexpr HRESULT E_FAIL = MakeResult(0x80004005);
constexpr HRESULT E_UNEXPECTED = MakeResult(0x8000FFFF);
constexpr HRESULT E_ACCESSDENIED = MakeResult(0x80070005);
constexpr HRESULT E_OUTOFMEMORY = MakeResult(0x8007000E);
constexpr HRESULT E_INVALIDARG = MakeResult(0x80070057);
constexpr HRESULT REGDB_E_CLASSNOTREG = MakeResult(0x80040154);
constexpr HRESULT RPC_E_CHANGED_MODE = MakeResult(0x80010106);

constexpr DWORD ERROR_SUCCESS = 0;
constexpr DWORD ERROR_INVALID_FUNCTION = 1;
constexpr DWORD ERROR_FILE_NOT_FOUND = 2;
constexpr DWORD ERROR_PATH_NOT_FOUND = 3;
constexpr DWORD ERROR_TOO_MANY_OPEN_FILES = 4;
constexpr DWORD ERROR_ACCESS_DENIED = 5;
constexpr DWORD ERROR_INVALID_HANDLE = 6;
constexpr DWORD ERROR_NOT_ENOUGH_MEMORY = 8;
constexpr DWORD ERROR_INVALID_DATA = 13;
constexpr DWORD ERROR_OUTOFMEMORY = 14;
constexpr DWORD ERROR_NOT_SAME_DEVICE = 17;
constexpr DWORD ERROR_NO_MORE_FILES = 18;
constexpr DWORD ERROR_WRITE_PROTECT = 19;
constexpr DWORD ERROR_GEN_FAILURE = 31;
constexpr DWORD ERROR_SHARING_VIOLATION = 32;
constexpr DWORD ERROR_HANDLE_EOF = 38;
constexpr DWORD ERROR_HANDLE_DISK_FULL = 39;
constexpr DWORD ERROR_NOT_SUPPORTED = 50;
constexpr DWORD ERROR_NETNAME_DELETED = 64;
constexpr DWORD ERROR_FILE_EXISTS = 80;
constexpr DWORD ERROR_INVALID_PARAMETER = 87;
constexpr DWORD ERROR_BROKEN_PIPE = 109;
constexpr DWORD ERROR_DISK_FULL = 112;
constexpr DWORD ERROR_INSUFFICIENT_BUFFER = 122;
constexpr DWORD ERROR_INVALID_NAME = 123;
constexpr DWORD ERROR_MOD_NOT_FOUND = 126;
constexpr DWORD ERROR_PROC_NOT_FOUND = 127;
constexpr DWORD ERROR_DIR_NOT_EMPTY = 145;
constexpr DWORD ERROR_BUSY = 170;
constexpr DWORD ERROR_ALREADY_EXISTS = 183;
constexpr DWORD ERROR_BAD_EXE_FORMAT = 193;
constexpr DWORD ERROR_ENVVAR_NOT_FOUND = 203;
constexpr DWORD ERROR_FILENAME_EXCED_RANGE = 206;
constexpr DWORD ERROR_FILE_TOO_LARGE = 223;
constexpr DWORD ERROR_MORE_DATA = 234;
constexpr DWORD ERROR_NO_MORE_ITEMS = 259;
constexpr DWORD ERROR_MR_MID_NOT_FOUND = 317; // no text for a message number
constexpr DWORD ERROR_DATA_CHECKSUM_ERROR = 323;
constexpr DWORD ERROR_IO_DEVICE = 1117;
constexpr DWORD ERROR_NO_ASSOCIATION = 1155; // no program is associated with this file type
constexpr DWORD ERROR_NOT_FOUND = 1168;
constexpr DWORD ERROR_CANCELLED = 1223;
constexpr DWORD ERROR_DISK_CORRUPT = 1393;
constexpr DWORD ERROR_INVALID_WINDOW_HANDLE = 1400;
constexpr DWORD ERROR_CLASS_DOES_NOT_EXIST = 1411;
constexpr DWORD ERROR_CLASS_ALREADY_EXISTS = 1410;
constexpr DWORD ERROR_NO_SYSTEM_RESOURCES = 1450;
constexpr DWORD ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION = 1459; // no display is available
constexpr DWORD ERROR_TIMEOUT = 1460;
constexpr DWORD ERROR_UNSUPPORTED_TYPE = 1630;
constexpr DWORD ERROR_RESOURCE_TYPE_NOT_FOUND = 1813;
constexpr DWORD ERROR_RESOURCE_NAME_NOT_FOUND = 1814;
constexpr DWORD ERROR_INVALID_STATE = 5023;

// Error codes of HTTP transfers.
constexpr DWORD ERROR_WINHTTP_TIMEOUT = 12002;
constexpr DWORD ERROR_WINHTTP_NAME_NOT_RESOLVED = 12007;
constexpr DWORD ERROR_WINHTTP_CANNOT_CONNECT = 12029;
constexpr DWORD ERROR_WINHTTP_CONNECTION_ERROR = 12030;
constexpr DWORD ERROR_WINHTTP_INVALID_SERVER_RESPONSE = 12152;
constexpr DWORD ERROR_WINHTTP_REDIRECT_FAILED = 12156;
constexpr DWORD ERROR_WINHTTP_SECURE_FAILURE = 12175;

DWORD GetLastError();
void SetLastError(DWORD code);

// Maps an errno value to a Win32 code. A non-zero value never maps to 0.
DWORD Win32FromErrno(int error);

// Stores Win32FromErrno(errno) as the last error and returns FALSE, for use as `return FailWithErrno();`.
BOOL FailWithErrno();
BOOL FailWith(DWORD code);

// Returns the system's message for a Win32 code or HRESULT; empty if there is none.
std::wstring SystemMessage(DWORD code);

constexpr DWORD FORMAT_MESSAGE_ALLOCATE_BUFFER = 0x100;
constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x200;
constexpr DWORD FORMAT_MESSAGE_FROM_HMODULE = 0x800;
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000;

struct Module;

// Always allocates: the caller frees `buffer` with LocalFree. Inserts are not expanded. Returns the length, or 0 and
// sets the last error. FORMAT_MESSAGE_FROM_HMODULE searches the message table of `source` (null: the program), and
// FORMAT_MESSAGE_FROM_SYSTEM uses SystemMessage.
DWORD FormatMessageW(DWORD flags, Module* source, DWORD code, LANGID language, wchar_t** buffer);
LANGID GetUserDefaultLangID();
void LocalFree(void* memory);
