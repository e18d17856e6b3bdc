// The folders for temporary files and for locks. /tmp is writable by all users, and lists, logs and locks have fixed
// names that another user could create first. So in a shared folder the program uses a private subfolder.

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/namedmutex.h"

#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool IsFolderOfOurs(const std::string& path, mode_t forbidden)
{
    struct stat status {};
    return lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           (status.st_mode & forbidden) == 0;
}

// Returns a private folder below `shared`. Names that another user owns are skipped.
std::string PrivateFolderIn(const std::string& shared)
{
    const std::string base = shared + "/velnora-" + std::to_string(geteuid());
    for (int attempt = 0; attempt < 100; ++attempt) {
        const std::string folder = attempt == 0 ? base : base + "-" + std::to_string(attempt);
        if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST) {
            FailWithErrno();
            return {};
        }
        if (IsFolderOfOurs(folder, 0077))
            return folder;
    }
    FailWith(ERROR_ACCESS_DENIED);
    return {};
}

} // namespace

std::wstring GetTempFolder()
{
    for (const wchar_t* variable : {L"TMPDIR", L"TMP", L"TEMP", L""}) {
        const std::string place = *variable ? LocalPath(GetEnvironmentValue(variable).value_or(L"")) : "/tmp";
        if (!place.starts_with('/'))
            continue;
        if (access(place.c_str(), W_OK | X_OK) != 0) {
            FailWithErrno();
            continue;
        }
        const std::string folder = IsFolderOfOurs(place, 0022) ? place : PrivateFolderIn(place);
        if (!folder.empty())
            return PathFromLocal(folder.ends_with('/') ? folder : folder + "/");
    }
    return {};
}

std::string GetRuntimeFolder()
{
    // Only tests set this variable: they run side by side, each like a user of its own.
    const std::string ofTest = LocalPath(GetEnvironmentValue(L"VELNORA_LOCK_FOLDER").value_or(L""));
    return PrivateFolderIn(ofTest.empty() ? "/tmp" : ofTest);
}
