#pragma once
// Path strings, checks for files and folders, and operations on folder trees.
//
// These functions add backslashes as separators, and recognise both backslash and slash. Unless noted otherwise,
// failures throw HRX with the system's error.

#include "platform/files.h"

#include <string>
#include <string_view>
#include <vector>

constexpr wchar_t GetPathSeparatorChar()
{
    return L'\\';
}

void EnsureTrailingBackslash(std::wstring& path); // a final slash does not count
void AppendTrailingSeparator(std::wstring& path, wchar_t separator = GetPathSeparatorChar());

std::wstring GetFolderOfPath(std::wstring_view path); // with its last separator; empty when there is none
std::wstring GetFileName(std::wstring_view path, bool withoutExtension = false);
std::wstring GetFileNameAndExtension(std::wstring_view path);
std::vector<std::wstring> SplitPathComponents(std::wstring_view path);

struct PathParts {
    std::wstring drive;     // "C:"
    std::wstring folder;    // with its last separator
    std::wstring name;      // without the extension
    std::wstring extension; // includes the dot
};
PathParts SplitPath(std::wstring_view path);

// Returns `folder` unchanged if `name` is empty, and `name` if it is absolute.
std::wstring PathCombine(const std::wstring& folder, const std::wstring& name);
std::wstring ExpandEnvironmentText(const std::wstring& text);
// Ignores the two leading backslashes of a share path, so "\\server\share" counts as relative.
bool IsRelativePath(std::wstring_view path);

std::wstring GetProgramPath();
std::wstring GetProgramFolder(); // with its trailing backslash

// Returns false for a missing file, and also for a folder and for a file that cannot be reached. With `throwOnError`,
// throws HRX with its name for these two.
bool FileExists(const std::wstring& path, bool throwOnError = false);
bool IsDirectory(const std::wstring& path);
bool PathExists(const std::wstring& path);
bool IsLink(const std::wstring& path);

// Checks the result of a file call. The thrown error names the path: "The file cannot be found: /home/me/list.xml".
void CheckFileCall(BOOL succeeded, const std::wstring& path);

// Creates every missing folder of the path. Safe if another thread or process creates the same folders.
void CreateFolderRecursive(const std::wstring& path, bool ignoreErrors = false);
// Deletes the folder and its contents, and stops at the first failure. Links are removed, never followed, even if the
// folder itself is a link. Throws E_INVALIDARG unless the path ends in a name, so for "", the root, "." and "..".
void DeleteFolderRecursive(const std::wstring& folder);
void DeleteFolderContents(const std::wstring& folder); // the same, but keeps the folder; follows it if it is a link

class FileHandle {
public:
    explicit FileHandle(HANDLE file) : m_file(file) {}
    ~FileHandle()
    {
        if (IsValid())
            CloseHandle(m_file);
    }
    FileHandle(const FileHandle&) = delete;
    FileHandle& operator=(const FileHandle&) = delete;

    bool IsValid() const { return m_file != INVALID_HANDLE_VALUE; }
    HANDLE Get() const { return m_file; }

private:
    HANDLE m_file;
};

// Iterates over the entries that match a pattern such as "\folder\*", including "." and "..".
class FindFileIterator {
public:
    explicit FindFileIterator(std::wstring pattern) : m_pattern(std::move(pattern)) {}
    ~FindFileIterator();
    FindFileIterator(const FindFileIterator&) = delete;
    FindFileIterator& operator=(const FindFileIterator&) = delete;

    bool Next(WIN32_FIND_DATAW& entry); // returns false at the end, or if nothing matches

private:
    std::wstring m_pattern;
    FindHandle* m_find = nullptr;
};
