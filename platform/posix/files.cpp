#include "platform/files.h"

#include "platform/openfolder.h"
#include "platform/posix/fileattributes.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <unistd.h>

namespace {

struct FileObject : HandleObject {
    explicit FileObject(int descriptor) : m_descriptor(descriptor) {}
    ~FileObject() override { close(m_descriptor); }

    const int m_descriptor;
};

// Returns the handle's descriptor, or -1 and sets the last error.
int Descriptor(HANDLE handle)
{
    const auto* file = handle == INVALID_HANDLE_VALUE ? nullptr : dynamic_cast<const FileObject*>(handle);
    if (file == nullptr) {
        FailWith(ERROR_INVALID_HANDLE);
        return -1;
    }
    return file->m_descriptor;
}

std::string LocalPathOrEmpty(const wchar_t* path)
{
    return path == nullptr ? std::string() : LocalPath(path);
}

std::string_view WithoutTrailingSeparators(std::string_view path)
{
    while (path.size() > 1 && path.back() == '/')
        path.remove_suffix(1);
    return path;
}

// Sets the last error for a failed call on a path, distinguishing a missing file from a missing parent folder.
BOOL FailForPath(const std::string& path)
{
    if (errno == EINVAL) // a character that this file system does not allow
        return FailWith(ERROR_INVALID_NAME);
    if (errno != ENOENT)
        return FailWithErrno();
    const std::string_view entry = WithoutTrailingSeparators(path);
    const size_t separator = entry.rfind('/');
    const std::string folder = separator == entry.npos ? "." : std::string(entry.substr(0, separator + 1));
    struct stat status {};
    const bool folderExists = !path.empty() && stat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
    return FailWith(folderExists ? ERROR_FILE_NOT_FOUND : ERROR_PATH_NOT_FOUND);
}

int OpenFlags(DWORD access, DWORD disposition)
{
    const bool append = (access & FILE_APPEND_DATA) != 0;
    const bool write = append || (access & GENERIC_WRITE) != 0;
    const bool read = (access & GENERIC_READ) != 0;
    int flags = O_CLOEXEC | O_NOCTTY | (write && read ? O_RDWR : write ? O_WRONLY : O_RDONLY);
    if (append)
        flags |= O_APPEND;
    switch (disposition) {
    case CREATE_NEW:
        return flags | O_CREAT | O_EXCL;
    case CREATE_ALWAYS:
        return flags | O_CREAT | O_TRUNC;
    case OPEN_ALWAYS:
        return flags | O_CREAT;
    default:
        return flags;
    }
}

bool HasRoom(int file, off_t oldSize, off_t size)
{
    struct statvfs disk {};
    if (fstatvfs(file, &disk) != 0 || disk.f_blocks == 0 || uint64_t(size - oldSize) / disk.f_frsize <= disk.f_bavail)
        return true;
    errno = ENOSPC;
    return false;
}

// Reserves disk space up to `size`, if the file system can do that; `mode` is that of `fallocate`.
bool Reserve(int file, int mode, off_t oldSize, off_t size)
{
    // First, because a reservation that fails halfway would briefly fill the disk for other programs.
    if (!HasRoom(file, oldSize, size))
        return false;
    int result = 0;
    do {
        result = fallocate(file, mode, oldSize, size - oldSize);
    } while (result != 0 && errno == EINTR);
    if (result == 0 || (errno != ENOSPC && errno != EDQUOT && errno != EFBIG))
        return true;
    const int error = errno;
    if (ftruncate(file, oldSize) != 0) // release a partial reservation
        return false;
    errno = error;
    return false;
}

uint64_t ReadFileTime(const wchar_t* path, unsigned kind, statx_timestamp statx::*time)
{
    struct statx status {};
    if (statx(AT_FDCWD, LocalPathOrEmpty(path).c_str(), AT_SYMLINK_NOFOLLOW, kind, &status) != 0)
        return 0;
    return uint64_t((status.*time).tv_sec) * 100 + (status.*time).tv_nsec / 10'000'000;
}

uint64_t Mix(uint64_t value)
{
    value = (value ^ value >> 31) * 0x9E3779B97F4A7C15;
    return value ^ value >> 29;
}

} // namespace

HANDLE CreateFileW(const wchar_t* path, DWORD access, DWORD, DWORD disposition, DWORD attributes)
{
    const std::string local = LocalPathOrEmpty(path);
    struct stat status {};
    // Opening a named pipe would wait for its other end, and nothing could interrupt that.
    if (disposition != CREATE_NEW && stat(local.c_str(), &status) == 0 && S_ISFIFO(status.st_mode)) {
        FailWith(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    const int linkFlag = (attributes & FILE_FLAG_OPEN_REPARSE_POINT) != 0 ? O_NOFOLLOW : 0;
    int file = -1;
    do {
        file = open(local.c_str(), OpenFlags(access, disposition) | linkFlag, 0666);
    } while (file < 0 && errno == EINTR);
    if (file < 0) {
        if (errno == EEXIST)
            FailWith(ERROR_FILE_EXISTS);
        else
            FailForPath(local);
        return INVALID_HANDLE_VALUE;
    }
    if (fstat(file, &status) == 0 && S_ISDIR(status.st_mode)) {
        close(file);
        FailWith(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    return new FileObject(file);
}

HANDLE OpenFolder(const wchar_t* path)
{
    const std::string local = LocalPathOrEmpty(path);
    const int folder = open(local.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder >= 0)
        return new FileObject(folder);
    FailForPath(local);
    return INVALID_HANDLE_VALUE;
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* read)
{
    DWORD total = 0;
    const int descriptor = Descriptor(file);
    if (read != nullptr)
        *read = 0;
    if (descriptor < 0)
        return FALSE;
    while (total < size) {
        const ssize_t count = ::read(descriptor, static_cast<char*>(buffer) + total, size - total);
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0)
            return FailWithErrno();
        if (count == 0)
            break;
        total += DWORD(count);
    }
    if (read != nullptr)
        *read = total;
    return TRUE;
}

BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written)
{
    DWORD total = 0;
    const int descriptor = Descriptor(file);
    if (written != nullptr)
        *written = 0;
    if (descriptor < 0)
        return FALSE;
    // Almost always a single write, so lines that several processes append are not interleaved.
    while (total < size) {
        const ssize_t count = write(descriptor, static_cast<const char*>(data) + total, size - total);
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0)
            return FailWithErrno();
        total += DWORD(count);
        if (written != nullptr)
            *written = total;
    }
    return TRUE;
}

BOOL SetFilePointerEx(HANDLE file, int64_t distance, int64_t* position, DWORD method)
{
    const int descriptor = Descriptor(file);
    if (descriptor < 0)
        return FALSE;
    const int origin = method == FILE_BEGIN ? SEEK_SET : method == FILE_CURRENT ? SEEK_CUR : SEEK_END;
    const off_t result = lseek(descriptor, distance, origin);
    if (result < 0)
        return FailWithErrno();
    if (position != nullptr)
        *position = result;
    return TRUE;
}

BOOL SetEndOfFile(HANDLE file)
{
    const int descriptor = Descriptor(file);
    if (descriptor < 0)
        return FALSE;
    const off_t position = lseek(descriptor, 0, SEEK_CUR);
    struct stat status {};
    if (position < 0 || fstat(descriptor, &status) != 0)
        return FailWithErrno();
    // Without a reservation, the file becomes sparse.
    const bool hasRoom = position <= status.st_size || Reserve(descriptor, 0, status.st_size, position);
    return hasRoom && ftruncate(descriptor, position) == 0 ? TRUE : FailWithErrno();
}

BOOL CheckRoomToGrow(HANDLE file, uint64_t size, uint64_t more)
{
    uint64_t oldSize = 0;
    if (!GetFileSizeEx(file, &oldSize))
        return FALSE;
    if (size <= oldSize)
        return TRUE;
    // Only a reservation meets a quota, or the limit for the size of one file. It is given back at once.
    const int descriptor = Descriptor(file);
    const bool hasRoom = HasRoom(descriptor, off_t(oldSize), off_t(size + more)) &&
                         Reserve(descriptor, FALLOC_FL_KEEP_SIZE, off_t(oldSize), off_t(size)) &&
                         ftruncate(descriptor, off_t(oldSize)) == 0;
    return hasRoom ? TRUE : FailWithErrno();
}

BOOL GetFileSizeEx(HANDLE file, uint64_t* size)
{
    const int descriptor = Descriptor(file);
    if (descriptor < 0)
        return FALSE;
    struct stat status {};
    if (fstat(descriptor, &status) != 0)
        return FailWithErrno();
    *size = uint64_t(status.st_size);
    return TRUE;
}

BOOL FlushFileBuffers(HANDLE file)
{
    const int descriptor = Descriptor(file);
    if (descriptor < 0)
        return FALSE;
    return fsync(descriptor) == 0 ? TRUE : FailWithErrno();
}

int FileDescriptor(HANDLE file)
{
    return Descriptor(file);
}

BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* information)
{
    const int descriptor = Descriptor(file);
    if (descriptor < 0)
        return FALSE;
    struct statx status {};
    if (statx(descriptor, "", AT_EMPTY_PATH, STATX_INO | STATX_BTIME, &status) != 0)
        return FailWithErrno();
    // File systems reuse the inode of a deleted file immediately; only the creation time distinguishes the two files.
    const uint64_t birth = uint64_t(status.stx_btime.tv_sec) * 1'000'000'000 + status.stx_btime.tv_nsec;
    const uint64_t index = Mix(birth) ^ status.stx_ino;
    information->dwVolumeSerialNumber = DWORD(makedev(status.stx_dev_major, status.stx_dev_minor));
    information->nFileIndexHigh = DWORD(index >> 32);
    information->nFileIndexLow = DWORD(index);
    return TRUE;
}

BOOL ReadWholeFile(const wchar_t* path, std::string& content)
{
    const HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL);
    if (file == INVALID_HANDLE_VALUE)
        return FALSE;
    const std::unique_ptr<HandleObject> owner(file);
    // The size is only a hint: the file may grow meanwhile, and some files report no size.
    uint64_t size = 0;
    if (!GetFileSizeEx(file, &size))
        return FALSE;
    std::string bytes(size_t(size) + 1, '\0');
    size_t used = 0;
    for (;;) {
        DWORD read = 0;
        if (!ReadFile(file, bytes.data() + used, DWORD(std::min<size_t>(bytes.size() - used, 1 << 30)), &read))
            return FALSE;
        if (read == 0)
            break;
        used += read;
        if (used == bytes.size())
            bytes.resize(bytes.size() + bytes.size() / 2 + 4096);
    }
    bytes.resize(used);
    content = std::move(bytes);
    return TRUE;
}

DWORD FileAttributesAt(int folder, const char* name, uint64_t& size)
{
    struct stat status {};
    if (fstatat(folder, name, &status, AT_SYMLINK_NOFOLLOW) != 0)
        return INVALID_FILE_ATTRIBUTES;
    size = S_ISREG(status.st_mode) ? uint64_t(status.st_size) : 0;
    DWORD attributes = 0;
    if (S_ISLNK(status.st_mode)) {
        attributes = FILE_ATTRIBUTE_REPARSE_POINT;
        if (fstatat(folder, name, &status, 0) != 0)
            return attributes;
    }
    if (S_ISDIR(status.st_mode))
        attributes |= FILE_ATTRIBUTE_DIRECTORY;
    else if ((status.st_mode & 0222) == 0)
        attributes |= FILE_ATTRIBUTE_READONLY;
    return attributes != 0 ? attributes : FILE_ATTRIBUTE_NORMAL;
}

DWORD GetFileAttributesW(const wchar_t* path)
{
    const std::string local = LocalPathOrEmpty(path);
    const std::string entry(WithoutTrailingSeparators(local));
    uint64_t size = 0;
    const DWORD attributes = FileAttributesAt(AT_FDCWD, entry.c_str(), size);
    if (attributes == INVALID_FILE_ATTRIBUTES) {
        FailForPath(local);
    } else if (entry.size() < local.size() && (attributes & FILE_ATTRIBUTE_DIRECTORY) == 0) {
        FailWith(ERROR_PATH_NOT_FOUND); // "file\" uses a file as a folder
        return INVALID_FILE_ATTRIBUTES;
    }
    return attributes;
}

BOOL GetFileSizeByPath(const wchar_t* path, uint64_t* size)
{
    const std::string local = LocalPathOrEmpty(path);
    struct stat status {};
    if (stat(local.c_str(), &status) != 0)
        return FailForPath(local);
    if (S_ISDIR(status.st_mode))
        return FailWith(ERROR_ACCESS_DENIED);
    *size = uint64_t(status.st_size);
    return TRUE;
}

uint64_t GetFileCreationTime(const wchar_t* path)
{
    return ReadFileTime(path, STATX_BTIME, &statx::stx_btime);
}

uint64_t GetFileWriteTime(const wchar_t* path)
{
    return ReadFileTime(path, STATX_MTIME, &statx::stx_mtime);
}

BOOL GetFileOwner(const wchar_t* path, DWORD* userId)
{
    const std::string local = LocalPathOrEmpty(path);
    struct stat status {};
    if (stat(local.c_str(), &status) != 0)
        return FailForPath(local);
    *userId = status.st_uid;
    return TRUE;
}

DWORD GetCurrentUserId()
{
    return geteuid();
}

BOOL CreateDirectoryW(const wchar_t* path)
{
    const std::string local = LocalPathOrEmpty(path);
    return mkdir(local.c_str(), 0777) == 0 ? TRUE : FailForPath(local);
}

BOOL RemoveDirectoryW(const wchar_t* path)
{
    const std::string local = LocalPathOrEmpty(path);
    if (rmdir(local.c_str()) == 0)
        return TRUE;
    if (errno != ENOTDIR)
        return FailForPath(local);
    // A link to a folder is removed like a folder; its target is kept.
    const std::string entry(WithoutTrailingSeparators(local));
    struct stat status {};
    if (stat(entry.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && unlink(entry.c_str()) == 0)
        return TRUE;
    return FailWith(ERROR_PATH_NOT_FOUND);
}

BOOL DeleteFileW(const wchar_t* path)
{
    const std::string local = LocalPathOrEmpty(path);
    return unlink(local.c_str()) == 0 ? TRUE : FailForPath(local);
}

BOOL MoveFileW(const wchar_t* from, const wchar_t* to)
{
    const std::string source = LocalPathOrEmpty(from);
    const std::string target = LocalPathOrEmpty(to);
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
        return TRUE;
    if (errno == EINVAL || errno == ENOSYS) { // some network file systems lack RENAME_NOREPLACE
        struct stat status {};
        if (lstat(target.c_str(), &status) == 0)
            return FailWith(ERROR_ALREADY_EXISTS);
        if (rename(source.c_str(), target.c_str()) == 0)
            return TRUE;
    }
    struct stat status {};
    const int error = errno;
    const bool sourceExists = lstat(source.c_str(), &status) == 0;
    errno = error;
    return FailForPath(sourceExists ? target : source);
}

BOOL ReplaceFileW(const wchar_t* replaced, const wchar_t* replacement, const wchar_t* backup)
{
    const std::string target = LocalPathOrEmpty(replaced);
    const std::string source = LocalPathOrEmpty(replacement);
    struct stat status {};
    if (stat(target.c_str(), &status) != 0)
        return FailForPath(target);
    if (backup != nullptr) {
        // Make the backup a hard link, so that the original name always exists.
        const std::string old = LocalPath(backup);
        if ((unlink(old.c_str()) != 0 && errno != ENOENT) || link(target.c_str(), old.c_str()) != 0)
            return FailForPath(old);
    }
    return rename(source.c_str(), target.c_str()) == 0 ? TRUE : FailForPath(source);
}
