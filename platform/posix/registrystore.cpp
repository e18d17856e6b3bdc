#include "platform/posix/registrystore.h"

#include "platform/files.h"
#include "platform/registry.h"
#include "platform/shell.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The default browser, used when the user has not chosen one.
constexpr std::string_view initialContent = R"(
[HKEY_LOCAL_MACHINE\Software\Clients\StartMenuInternet]
=Desktop
[HKEY_LOCAL_MACHINE\Software\Clients\StartMenuInternet\Desktop\shell\open\command]
=xdg-open
)";

std::string RegistryFile()
{
    return RegistryFolder() + "/registry.ini";
}

// The content is empty if the file does not exist yet.
DWORD ReadContent(std::string& content)
{
    if (ReadWholeFile(PathFromLocal(RegistryFile()).c_str(), content))
        return ERROR_SUCCESS;
    const DWORD error = GetLastError();
    return IsMissingFileError(error) ? ERROR_SUCCESS : error;
}

using File = std::unique_ptr<HandleObject>;

File OpenFile(const std::string& path, DWORD disposition)
{
    const HANDLE file = CreateFileW(PathFromLocal(path).c_str(), GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                                    disposition, FILE_ATTRIBUTE_NORMAL);
    return File(file == INVALID_HANDLE_VALUE ? nullptr : file);
}

DWORD WriteContent(const std::string& content)
{
    const DWORD written = ReplaceWholeFile(RegistryFile(), content);
    if (written != ERROR_SUCCESS)
        return written;
    // Sync the folder so that the rename survives a power failure. If the file system cannot, the change still
    // succeeds.
    const int folder = open(RegistryFolder().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
    return ERROR_SUCCESS;
}

} // namespace

std::wstring GetRegistryFile()
{
    return PathFromLocal(RegistryFile());
}

std::string RegistryFolder()
{
    return GetConfigFolder() + "/velnora";
}

DWORD CreatePrivateFolders(const std::string& path)
{
    if (mkdir(path.c_str(), 0700) == 0 || errno == EEXIST)
        return ERROR_SUCCESS;
    const size_t separator = path.rfind('/');
    if (errno != ENOENT || separator == path.npos || separator == 0)
        return Win32FromErrno(errno);
    const DWORD error = CreatePrivateFolders(path.substr(0, separator));
    if (error != ERROR_SUCCESS)
        return error;
    return mkdir(path.c_str(), 0700) == 0 || errno == EEXIST ? DWORD(ERROR_SUCCESS) : Win32FromErrno(errno);
}

DWORD ReplaceWholeFile(const std::string& path, std::string_view content)
{
    const std::string fresh = path + ".new";
    const File file = OpenFile(fresh, CREATE_ALWAYS);
    const bool written =
        file && WriteFile(file.get(), content.data(), DWORD(content.size()), nullptr) && FlushFileBuffers(file.get());
    if (!written)
        return GetLastError();
    return rename(fresh.c_str(), path.c_str()) == 0 ? DWORD(ERROR_SUCCESS) : Win32FromErrno(errno);
}

DWORD ReadRegistry(RegistryDocument& document)
{
    std::string content;
    const DWORD error = ReadContent(content);
    if (error == ERROR_SUCCESS)
        document = RegistryDocument(content.append(initialContent)); // of duplicate values the first wins
    return error;
}

DWORD ChangeRegistry(const std::function<DWORD(RegistryDocument&)>& change)
{
    const DWORD created = CreatePrivateFolders(RegistryFolder());
    if (created != ERROR_SUCCESS)
        return created;
    const File lock = OpenFile(RegistryFolder() + "/registry.lock", OPEN_ALWAYS);
    if (!lock)
        return GetLastError();
    while (flock(FileDescriptor(lock.get()), LOCK_EX) != 0) {
        if (errno != EINTR)
            return Win32FromErrno(errno);
    }

    std::string content;
    DWORD error = ReadContent(content);
    if (error != ERROR_SUCCESS)
        return error;
    RegistryDocument document(content);
    error = change(document);
    if (error != ERROR_SUCCESS)
        return error;
    const std::string changed = document.Content();
    return changed == content ? ERROR_SUCCESS : WriteContent(changed);
}
