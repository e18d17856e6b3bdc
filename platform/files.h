#pragma once
// Files and folders.
//
// Inside the system a backslash separates the parts of a path; these calls take both separators. A backslash that is
// part of a real file name travels as a private character and comes back as it was, so no name from a folder can point
// outside it. Calls that fail answer FALSE or an invalid handle and set the last error.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// The system's form of a path and the local one, in bytes ("\home\me" and "/home/me").
std::string LocalPath(std::wstring_view path);
std::wstring PathFromLocal(std::string_view localPath);
// The path as the user types and reads it, and back.
std::wstring DisplayPath(std::wstring_view path);
std::wstring PathFromDisplay(std::wstring_view text);

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_APPEND_DATA = 4; // every write lands at the end, whole, also with several processes writing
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
// For the attributes of CreateFileW: fails with ERROR_INVALID_NAME when the last name of the path is a link.
constexpr DWORD FILE_FLAG_OPEN_REPARSE_POINT = 0x200000;

// Sharing modes have no effect here. Opening a folder fails with ERROR_ACCESS_DENIED. Handles are not inherited.
HANDLE CreateFileW(const wchar_t* path, DWORD access, DWORD sharing, DWORD disposition, DWORD attributes);
BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read);         // read 0 at the end of the file
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written); // all or failure
BOOL SetFilePointerEx(HANDLE file, int64_t distance, int64_t* position, DWORD method);
constexpr DWORD FILE_BEGIN = 0;
constexpr DWORD FILE_CURRENT = 1;
constexpr DWORD FILE_END = 2;
// Cuts or extends the file to the current position. Growing reserves the space where the file system can, so that a
// full disk shows now and not hours later.
BOOL SetEndOfFile(HANDLE file);
BOOL GetFileSizeEx(HANDLE file, uint64_t* size);
BOOL FlushFileBuffers(HANDLE file); // returns when the bytes are on the disk
int FileDescriptor(HANDLE file);    // for reading and writing through the system's own calls; stays owned

struct BY_HANDLE_FILE_INFORMATION {
    DWORD dwVolumeSerialNumber;
    DWORD nFileIndexHigh;
    DWORD nFileIndexLow;
};
// Differs for a file that was deleted and made again.
BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* information);

DWORD GetFileAttributesW(const wchar_t* path); // follows no link; a link to a folder is also a directory
BOOL GetFileSizeByPath(const wchar_t* path, uint64_t* size);
BOOL GetFileOwner(const wchar_t* path, DWORD* userId); // follows links
DWORD GetCurrentUserId();
// All bytes of a file, which are left alone when it cannot be read to its end.
BOOL ReadWholeFile(const wchar_t* path, std::string& content);
BOOL CreateDirectoryW(const wchar_t* path); // one level, for everyone that the user's umask allows
BOOL RemoveDirectoryW(const wchar_t* path);
BOOL DeleteFileW(const wchar_t* path);                  // deletes a link, never what it points to; never a folder
BOOL MoveFileW(const wchar_t* from, const wchar_t* to); // fails when the target exists
// Puts `replacement` in the place of `replaced` in one step; the old file becomes `backup` when one is named.
BOOL ReplaceFileW(const wchar_t* replaced, const wchar_t* replacement, const wchar_t* backup);

struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes = 0;
    uint64_t nFileSize = 0;
    std::wstring cFileName;
};
struct FindHandle;
inline FindHandle* const INVALID_FIND_HANDLE = reinterpret_cast<FindHandle*>(intptr_t(-1));
// The pattern is a folder followed by a name with "*" and "?"; "." and ".." are found too. Nothing found:
// ERROR_FILE_NOT_FOUND; no folder: ERROR_PATH_NOT_FOUND; at the end: ERROR_NO_MORE_FILES.
FindHandle* FindFirstFileW(const wchar_t* pattern, WIN32_FIND_DATAW* data);
BOOL FindNextFileW(FindHandle* find, WIN32_FIND_DATAW* data);
BOOL FindClose(FindHandle* find);

// These three answer an empty path with a last error on failure.
//
// The first that can be written to of the folders that TMPDIR, TMP and TEMP name and /tmp; where others may write
// there, too, a folder of the user's own with mode 0700 inside it. Ends in a separator.
std::wstring GetTempFolder();
std::wstring GetCurrentFolder();
// Absolute, without ".", ".." and repeated separators. ".." after a link is the parent of the link's target, as it is
// for the system; other links stay in the path.
std::wstring GetFullPath(std::wstring_view path);
// Joins two parts and folds "." and ".."; an absolute second part wins. False with a last error when both are empty.
bool CombinePath(std::wstring_view folder, std::wstring_view name, std::wstring& combined);
