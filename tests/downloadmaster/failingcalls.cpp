#include "tests/downloadmaster/failingcalls.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <string>

namespace {

std::string watchedFolder; // constant while isArmed is set
std::atomic<bool> isArmed = false;
std::atomic<size_t> callCount = 0;
std::atomic<bool> hasLostData = false;
size_t firstToFail = 0;
FailingCalls::Extent extent = FailingCalls::Once;

std::string ResolveLink(const std::string& link)
{
    char target[4096];
    const ssize_t length = readlink(link.c_str(), target, sizeof(target));
    return length > 0 ? std::string(target, size_t(length)) : std::string();
}

// The program reaches the files of an open folder through "/proc/self/fd/N/".
std::string Resolve(const std::string& path)
{
    const size_t name = path.rfind('/');
    if (!path.starts_with("/proc/") || name == path.npos)
        return path;
    return ResolveLink(path.substr(0, name)) + path.substr(name);
}

bool ShallFail(const std::string& path)
{
    if (!isArmed || !Resolve(path).starts_with(watchedFolder))
        return false;
    const size_t call = callCount++;
    return extent == FailingCalls::FromThenOn ? call >= firstToFail
                                              : extent == FailingCalls::Once && call == firstToFail;
}

bool ShallFail(int file)
{
    return isArmed && ShallFail(ResolveLink("/proc/self/fd/" + std::to_string(file)));
}

std::string diskFolder; // constant while diskSize is set
std::atomic<uint64_t> diskSize = 0;

uint64_t GetFreeSize()
{
    uint64_t used = 0;
    std::error_code error; // other threads delete files meanwhile
    for (std::filesystem::recursive_directory_iterator entry(diskFolder, error), end; entry != end;
         entry.increment(error))
        if (const uint64_t size = entry->is_regular_file(error) ? entry->file_size(error) : 0; !error)
            used += size;
    return diskSize - std::min<uint64_t>(used, diskSize);
}

bool IsOnSmallDisk(int file)
{
    return diskSize != 0 && ResolveLink("/proc/self/fd/" + std::to_string(file)).starts_with(diskFolder);
}

bool HasRoom(int file, off_t end)
{
    struct stat status {};
    return !IsOnSmallDisk(file) || fstat(file, &status) != 0 || end <= status.st_size ||
           uint64_t(end - status.st_size) <= GetFreeSize();
}

int Fail(int error)
{
    errno = error;
    return -1;
}

template <class Function>
Function* Find(Function*, const char* name)
{
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

} // namespace

// `call` is the C library's function of the same name.
#define FORWARD(name, ...)                                                                                             \
    static const auto call = Find(&name, #name);                                                                       \
    return call(__VA_ARGS__)

extern "C" {

int open(const char* path, int flags, ...)
{
    if (ShallFail(path))
        return Fail(EACCES);
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = (flags & O_CREAT) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    FORWARD(open, path, flags, mode);
}

ssize_t write(int file, const void* data, size_t size)
{
    if (ShallFail(file) || !HasRoom(file, lseek(file, 0, SEEK_CUR) + off_t(size)))
        return Fail(ENOSPC);
    if (IsOnSmallDisk(file) &&
        std::filesystem::path(ResolveLink("/proc/self/fd/" + std::to_string(file))).parent_path() == diskFolder)
        usleep(50'000);
    FORWARD(write, file, data, size);
}

int ftruncate(int file, off_t size) noexcept
{
    if (ShallFail(file))
        return Fail(EFBIG);
    FORWARD(ftruncate, file, size);
}

int fallocate(int file, int mode, off_t position, off_t size)
{
    if (ShallFail(file) || (isArmed && extent == FailingCalls::Reserving) || !HasRoom(file, position + size))
        return Fail(ENOSPC);
    FORWARD(fallocate, file, mode, position, size);
}

int fstatvfs(int file, struct statvfs* disk) noexcept
{
    static const auto call = Find(&fstatvfs, "fstatvfs");
    const int result = call(file, disk);
    if (result == 0 && IsOnSmallDisk(file))
        disk->f_bavail = GetFreeSize() / disk->f_frsize;
    return result;
}

// Never forwarded: no test here cuts the power, and a slow disk would take minutes for thousands of calls.
int fsync(int file)
{
    if (!ShallFail(file))
        return 0;
    hasLostData = true;
    return Fail(EIO);
}

int mkdir(const char* path, mode_t mode) noexcept
{
    if (ShallFail(path))
        return Fail(ENOSPC);
    FORWARD(mkdir, path, mode);
}

int unlink(const char* path) noexcept
{
    if (ShallFail(path))
        return Fail(EACCES);
    FORWARD(unlink, path);
}

int rmdir(const char* path) noexcept
{
    if (ShallFail(path))
        return Fail(EACCES);
    FORWARD(rmdir, path);
}

int rename(const char* from, const char* to) noexcept
{
    if (ShallFail(from))
        return Fail(EACCES);
    FORWARD(rename, from, to);
}

int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept
{
    if (ShallFail(from))
        return Fail(EACCES);
    FORWARD(renameat2, fromFolder, from, toFolder, to, flags);
}

} // extern "C"

FailingCalls::FailingCalls(const std::filesystem::path& folder, size_t first, Extent calls)
{
    watchedFolder = std::filesystem::canonical(folder);
    firstToFail = first;
    extent = calls;
    callCount = 0;
    hasLostData = false;
    isArmed = true;
}

FailingCalls::~FailingCalls()
{
    isArmed = false;
}

bool FailingCalls::HasLostData() const
{
    return hasLostData;
}

size_t FailingCalls::GetCount() const
{
    return callCount;
}

SmallDisk::SmallDisk(const std::filesystem::path& folder, uint64_t size)
{
    diskFolder = std::filesystem::canonical(folder);
    diskSize = size;
}

SmallDisk::~SmallDisk()
{
    diskSize = 0;
}
