#pragma once
// Path texts, what a path names, and whole folder trees.
//
// A backslash separates the parts and is what these functions add; both the backslash and the slash are taken as
// separators where one is looked for. What fails throws an HRX with the system's error, unless said otherwise.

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
    std::wstring extension; // with its point
};
PathParts SplitPath(std::wstring_view path);

// An empty name gives the folder as it is; an absolute name wins over the folder.
std::wstring PathCombine(const std::wstring& folder, const std::wstring& name);
std::wstring ExpandEnvironmentText(const std::wstring& text);
// Judges a share path by what follows its two backslashes: "\\server\share" counts as relative.
bool IsRelativePath(std::wstring_view path);

std::wstring GetProgramPath();
std::wstring GetProgramFolder(); // with its trailing backslash

// A folder is no file: it gives false, and ERROR_ACCESS_DENIED where errors are thrown. A missing path is no error.
bool FileExists(const std::wstring& path, bool throwOnError = false);
bool IsDirectory(const std::wstring& path);
bool PathExists(const std::wstring& path);
bool IsLink(const std::wstring& path);

// Checks the result of a file call. The thrown error names the path: "The file cannot be found: /home/me/list.xml".
void CheckFileCall(BOOL succeeded, const std::wstring& path);

// Makes every missing folder of the path. Others may be making the same ones.
void CreateFolderRecursive(const std::wstring& path, bool ignoreErrors = false);
// Deletes the folder with all that is in it, and stops at the first failure. Links are removed, never followed, also
// when the folder itself is one. Throws E_INVALIDARG unless the path ends in a name: "", the root, "." and ".." do not.
void DeleteFolderRecursive(const std::wstring& folder);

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

// Walks what matches a pattern such as "\folder\*"; "." and ".." are found too.
class FindFileIterator {
public:
    explicit FindFileIterator(std::wstring pattern) : m_pattern(std::move(pattern)) {}
    ~FindFileIterator();
    FindFileIterator(const FindFileIterator&) = delete;
    FindFileIterator& operator=(const FindFileIterator&) = delete;

    bool Next(WIN32_FIND_DATAW& entry); // false at the end, and when there is nothing at all

private:
    std::wstring m_pattern;
    FindHandle* m_find = nullptr;
};
