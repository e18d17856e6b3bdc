// Listing a folder.

#include "platform/files.h"
#include "platform/posix/fileattributes.h"

#include <cerrno>
#include <dirent.h>
#include <memory>

struct FindHandle {
    FindHandle(DIR* folder, std::wstring_view pattern) : m_folder(folder), m_pattern(pattern) {}
    ~FindHandle() { closedir(m_folder); }
    FindHandle(const FindHandle&) = delete;
    FindHandle& operator=(const FindHandle&) = delete;

    DIR* const m_folder;
    const std::wstring m_pattern;
};

namespace {

// "*" matches any characters, "?" matches one. Case-sensitive, like file names on this system.
bool Matches(std::wstring_view name, std::wstring_view pattern)
{
    size_t position = 0;
    size_t next = 0;
    size_t star = pattern.npos; // the last "*" seen, and the text that it has matched so far
    size_t swallowed = 0;
    while (position < name.size()) {
        if (next < pattern.size() && pattern[next] == L'*') {
            star = next++;
            swallowed = position;
        } else if (next < pattern.size() && (pattern[next] == L'?' || pattern[next] == name[position])) {
            ++next;
            ++position;
        } else if (star != pattern.npos) {
            next = star + 1;
            position = ++swallowed;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of(L'*', next) == pattern.npos;
}

} // namespace

FindHandle* FindFirstFileW(const wchar_t* pattern, WIN32_FIND_DATAW* data)
{
    const std::wstring_view path = pattern == nullptr ? std::wstring_view() : pattern;
    const size_t name = path.find_last_of(L"\\/") + 1; // 0 without a folder
    const std::string folder = name == 0 ? "." : LocalPath(path.substr(0, name));
    DIR* opened = path.empty() ? nullptr : opendir(folder.c_str());
    if (opened == nullptr) {
        if (path.empty() || errno == ENOENT)
            FailWith(ERROR_PATH_NOT_FOUND);
        else
            FailWithErrno();
        return INVALID_FIND_HANDLE;
    }
    auto find = std::make_unique<FindHandle>(opened, path.substr(name));
    if (!FindNextFileW(find.get(), data)) {
        if (GetLastError() == ERROR_NO_MORE_FILES)
            FailWith(ERROR_FILE_NOT_FOUND);
        return INVALID_FIND_HANDLE;
    }
    return find.release();
}

BOOL FindNextFileW(FindHandle* find, WIN32_FIND_DATAW* data)
{
    if (find == nullptr || find == INVALID_FIND_HANDLE)
        return FailWith(ERROR_INVALID_HANDLE);
    for (;;) {
        errno = 0;
        const dirent* entry = readdir(find->m_folder);
        if (entry == nullptr)
            return errno == 0 ? FailWith(ERROR_NO_MORE_FILES) : FailWithErrno();
        data->cFileName = PathFromLocal(entry->d_name);
        if (!Matches(data->cFileName, find->m_pattern))
            continue;
        data->dwFileAttributes = FileAttributesAt(dirfd(find->m_folder), entry->d_name, data->nFileSize);
        if (data->dwFileAttributes != INVALID_FILE_ATTRIBUTES) // otherwise deleted since it was listed
            return TRUE;
    }
}

BOOL FindClose(FindHandle* find)
{
    if (find == nullptr || find == INVALID_FIND_HANDLE)
        return FailWith(ERROR_INVALID_HANDLE);
    delete find;
    return TRUE;
}
