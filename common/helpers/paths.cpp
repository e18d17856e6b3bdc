#include "common/helpers/paths.h"

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/results.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/strings.h"
#include "platform/environment.h"

#include <algorithm>

namespace {

constexpr std::wstring_view separators = L"\\/";

constexpr bool IsSeparator(wchar_t character)
{
    return separators.find(character) != separators.npos;
}

constexpr bool HasDrive(std::wstring_view path)
{
    const wchar_t letter = path.empty() ? L'\0' : wchar_t(path[0] | 0x20);
    return path.size() > 1 && path[1] == L':' && letter >= L'a' && letter <= L'z';
}

size_t FileNameStart(std::wstring_view path)
{
    return path.find_last_of(separators) + 1; // 0 when there is none
}

void CreateFolder(const std::wstring& folder)
{
    if (GetFileAttributesW(folder.c_str()) != INVALID_FILE_ATTRIBUTES || !IsMissingFileError(GetLastError()))
        return;
    HRES created = CreateDirectoryW(folder.c_str());
    if (created.Failed() && !IsDirectory(folder)) // it may have been created concurrently
        created.ThrowIfFailed();
}

} // namespace

void EnsureTrailingBackslash(std::wstring& path)
{
    if (!path.empty() && path.back() != L'\\')
        path += L'\\';
}

void AppendTrailingSeparator(std::wstring& path, wchar_t separator)
{
    if (!path.empty() && !IsSeparator(path.back()))
        path += separator;
}

std::wstring GetFolderOfPath(std::wstring_view path)
{
    return std::wstring(path.substr(0, FileNameStart(path)));
}

std::wstring GetFileName(std::wstring_view path, bool withoutExtension)
{
    const std::wstring_view name = path.substr(FileNameStart(path));
    return std::wstring(withoutExtension ? name.substr(0, name.rfind(L'.')) : name);
}

std::wstring GetFileNameAndExtension(std::wstring_view path)
{
    const PathParts parts = SplitPath(path);
    return parts.name + parts.extension;
}

std::vector<std::wstring> SplitPathComponents(std::wstring_view path)
{
    return SplitString(path, separators, SplitSkipEmpty);
}

PathParts SplitPath(std::wstring_view path)
{
    PathParts parts;
    if (HasDrive(path)) {
        parts.drive = path.substr(0, 2);
        path.remove_prefix(2);
    }
    parts.folder = GetFolderOfPath(path);
    const std::wstring_view name = path.substr(parts.folder.size());
    const size_t extension = std::min(name.rfind(L'.'), name.size());
    parts.name = name.substr(0, extension);
    parts.extension = name.substr(extension);
    return parts;
}

std::wstring PathCombine(const std::wstring& folder, const std::wstring& name)
{
    if (name.empty())
        return folder;
    std::wstring combined;
    HRX hr = CombinePath(folder, name, combined);
    return combined;
}

std::wstring ExpandEnvironmentText(const std::wstring& text)
{
    return ExpandEnvironmentStrings(text);
}

bool IsRelativePath(std::wstring_view path)
{
    constexpr std::wstring_view longShare = L"\\\\?\\UNC\\";
    if (path.starts_with(longShare))
        path.remove_prefix(longShare.size());
    else if (path.starts_with(L"\\\\") && !path.starts_with(L"\\\\?\\"))
        path.remove_prefix(2);
    return path.empty() || (!IsSeparator(path[0]) && !HasDrive(path));
}

std::wstring GetProgramPath()
{
    return GetModulePath();
}

std::wstring GetProgramFolder()
{
    return GetModuleFolder();
}

bool FileExists(const std::wstring& path, bool throwOnError)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    DWORD error = ERROR_SUCCESS;
    if (attributes == INVALID_FILE_ATTRIBUTES)
        error = GetLastError();
    else if (attributes & FILE_ATTRIBUTE_DIRECTORY)
        error = ERROR_ACCESS_DENIED;
    else
        return true;
    if (throwOnError && !IsMissingFileError(error))
        CheckFileCall(FailWith(error), path);
    return false;
}

bool IsDirectory(const std::wstring& path)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

bool PathExists(const std::wstring& path)
{
    return GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
}

bool IsLink(const std::wstring& path)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_REPARSE_POINT);
}

void CheckFileCall(BOOL succeeded, const std::wstring& path)
{
    if (succeeded)
        return;
    const HRESULT code = HRES(succeeded).GetCode();
    HRX hr = SetErrorInfoFromHResultWithText(code, (L": " + DisplayPath(path)).c_str());
}

void CreateFolderRecursive(const std::wstring& path, bool ignoreErrors)
{
    for (size_t end = 0; end < path.size();) {
        end = std::min(path.find_first_of(separators, end + 1), path.size());
        try {
            CreateFolder(path.substr(0, end));
        } catch (const HRX&) {
            if (!ignoreErrors)
                throw;
        }
    }
}

void DeleteFolderRecursive(const std::wstring& folder)
{
    const std::vector<std::wstring> names = SplitPathComponents(folder);
    if (names.empty() || names.back() == L"." || names.back() == L"..")
        ThrowHR(E_INVALIDARG);
    if (!IsLink(folder))
        DeleteFolderContents(folder);
    CheckFileCall(RemoveDirectoryW(folder.c_str()), folder);
}

void DeleteFolderContents(const std::wstring& folder)
{
    FindFileIterator entries(folder + L"\\*");
    for (WIN32_FIND_DATAW entry; entries.Next(entry);) {
        if (entry.cFileName == L"." || entry.cFileName == L"..")
            continue;
        const std::wstring path = folder + L"\\" + entry.cFileName;
        const DWORD kind = entry.dwFileAttributes & (FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT);
        if (kind == FILE_ATTRIBUTE_DIRECTORY)
            DeleteFolderRecursive(path);
        else
            CheckFileCall(DeleteFileW(path.c_str()), path);
    }
}

FindFileIterator::~FindFileIterator()
{
    if (m_find && m_find != INVALID_FIND_HANDLE)
        FindClose(m_find);
}

bool FindFileIterator::Next(WIN32_FIND_DATAW& entry)
{
    if (m_find == INVALID_FIND_HANDLE)
        return false;
    const bool first = m_find == nullptr;
    if (first)
        m_find = FindFirstFileW(m_pattern.c_str(), &entry);
    if (first ? m_find != INVALID_FIND_HANDLE : FindNextFileW(m_find, &entry) != FALSE)
        return true;
    const DWORD error = GetLastError();
    if (first ? !IsMissingFileError(error) : error != ERROR_NO_MORE_FILES)
        ThrowHR(HRESULT_FROM_WIN32(error));
    return false;
}
