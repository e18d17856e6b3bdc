#pragma once
// Files and folders.
//
// Internally, paths use the backslash as separator; these functions accept the slash too. A backslash in a real file
// name is mapped to a private-use character and back, so a name read from a folder cannot point outside that folder. On
// failure the functions return FALSE or an invalid handle and set the last error.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// Whether the last error of a call says that the file or its folder does not exist. After any other error it may exist,
// and must not be taken for missing: its disk may be away, or the user may lack the right to read it.
constexpr bool IsMissingFileError(DWORD error)
{
    return error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND;
}

// Convert between the internal form of a path ("\home\me") and the local form in bytes ("/home/me").
std::string LocalPath(std::wstring_view path);
std::wstring PathFromLocal(std::string_view localPath);
// Convert to and from the form that the user reads and types.
std::wstring DisplayPath(std::wstring_view path);
std::wstring PathFromDisplay(std::wstring_view text);

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_APPEND_DATA = 4; // every write appends atomically, even across processes
constexpr DWORD FILE_SHARE_READ = 1;
constexpr DWORD FILE_SHARE_WRITE = 2;
constexpr DWORD FILE_SHARE_DELETE = 4;
constexpr DWORD CREATE_NEW = 1;
constexpr DWORD CREATE_ALWAYS = 2;
constexpr DWORD OPEN_EXISTING = 3;
constexpr DWORD OPEN_ALWAYS = 4;
constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x1;
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
constexpr DWORD FILE_ATTRIBUTE_REPARSE_POINT = 0x400; // a symbolic link
constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;
// For the attributes of CreateFileW: fails with ERROR_INVALID_NAME when the last path component is a symbolic link.
constexpr DWORD FILE_FLAG_OPEN_REPARSE_POINT = 0x200000;

// Sharing modes have no effect here. Opening a folder or a named pipe fails with ERROR_ACCESS_DENIED. Handles are not
// inherited.
HANDLE CreateFileW(const wchar_t* path, DWORD access, DWORD sharing, DWORD disposition, DWORD attributes);
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read);         // reads 0 bytes at end of file
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written); // fails unless it writes all bytes
BOOL SetFilePointerEx(HANDLE file, int64_t distance, int64_t* position, DWORD method);
constexpr DWORD FILE_BEGIN = 0;
constexpr DWORD FILE_CURRENT = 1;
constexpr DWORD FILE_END = 2;
// Truncates or extends the file to the current position. Extending reserves the space if the file system supports it,
// so that a full disk is reported now and not hours later.
BOOL SetEndOfFile(HANDLE file);
// Fails when the file must grow to reach this size, and the disk has no room for that and `more` bytes in other files.
BOOL CheckRoomToGrow(HANDLE file, uint64_t size, uint64_t more);
BOOL GetFileSizeEx(HANDLE file, uint64_t* size);
BOOL FlushFileBuffers(HANDLE file); // blocks until the data is on disk
int FileDescriptor(HANDLE file);    // for direct system calls; the handle keeps ownership

struct BY_HANDLE_FILE_INFORMATION {
    DWORD dwVolumeSerialNumber;
    DWORD nFileIndexHigh;
    DWORD nFileIndexLow;
};
// The information identifies the file: it differs after the file was deleted and created again.
BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* information);

DWORD GetFileAttributesW(const wchar_t* path); // does not follow links; a link to a folder counts as a directory too
BOOL GetFileSizeByPath(const wchar_t* path, uint64_t* size);
// In 10 ms since 1970, as exactly as every file system keeps them: they stay the same when a disk is removed and
// connected again. Both return 0 where the time is not known, and do not follow links.
uint64_t GetFileCreationTime(const wchar_t* path);
uint64_t GetFileWriteTime(const wchar_t* path);
BOOL GetFileOwner(const wchar_t* path, DWORD* userId); // follows links
DWORD GetCurrentUserId();
// Reads the whole file. On failure `content` is unchanged.
BOOL ReadWholeFile(const wchar_t* path, std::string& content);
BOOL CreateDirectoryW(const wchar_t* path); // creates one level; permissions follow the umask
BOOL RemoveDirectoryW(const wchar_t* path);
BOOL DeleteFileW(const wchar_t* path);                  // deletes a link, not its target; fails for a folder
BOOL MoveFileW(const wchar_t* from, const wchar_t* to); // fails when the target exists
// Atomically replaces `replaced` with `replacement`. If `backup` is given, the old file is kept under that name.
BOOL ReplaceFileW(const wchar_t* replaced, const wchar_t* replacement, const wchar_t* backup);

struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes = 0;
    uint64_t nFileSize = 0;
    std::wstring cFileName;
};
struct FindHandle;
inline FindHandle* const INVALID_FIND_HANDLE = reinterpret_cast<FindHandle*>(intptr_t(-1));
// The pattern is a folder followed by a name with "*" and "?"; "." and ".." are found too. No match:
// ERROR_FILE_NOT_FOUND; no folder: ERROR_PATH_NOT_FOUND; at the end: ERROR_NO_MORE_FILES.
FindHandle* FindFirstFileW(const wchar_t* pattern, WIN32_FIND_DATAW* data);
BOOL FindNextFileW(FindHandle* find, WIN32_FIND_DATAW* data);
BOOL FindClose(FindHandle* find);

// On failure these three functions return an empty path and set the last error.
//
// Returns the first writable folder of $TMPDIR, $TMP, $TEMP and /tmp, with a trailing separator. If other users can
// write to it too, returns a private subfolder with mode 0700.
std::wstring GetTempFolder();
std::wstring GetCurrentFolder();
// Returns the absolute path without ".", ".." and repeated separators. As in the kernel, ".." after a link is the
// parent of the link's target; other links are not resolved.
std::wstring GetFullPath(std::wstring_view path);
// Joins two paths and resolves "." and ".."; an absolute `name` replaces `folder`. Returns false and sets the last
// error if both are empty.
bool CombinePath(std::wstring_view folder, std::wstring_view name, std::wstring& combined);
