#include "platform/filewatch.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>

namespace {

// Returns a descriptor that becomes readable when a writer closes the file, or -1.
int WatchForClosingWriters(const std::string& path)
{
    const int notifications = inotify_init1(IN_CLOEXEC);
    if (notifications < 0 || inotify_add_watch(notifications, path.c_str(), IN_CLOSE_WRITE) >= 0)
        return notifications;
    close(notifications);
    return -1;
}

} // namespace

FileWatch::FileWatch(HANDLE file, const std::wstring& path)
    : m_file(file)
    , m_localPath(LocalPath(path))
    , m_notifications(WatchForClosingWriters(m_localPath))
    , m_stamp(ReadOwnStamp())
{
}

FileWatch::~FileWatch()
{
    if (m_notifications >= 0)
        close(m_notifications);
}

BOOL FileWatch::Write(const void* data, DWORD size, DWORD* written)
{
    m_changed = m_changed || ReadOwnStamp() != m_stamp;
    if (!WriteFile(m_file, data, size, written))
        return FALSE;
    m_stamp = ReadOwnStamp();
    return TRUE;
}

bool FileWatch::WasChangedByOthers() const
{
    // In this order, a writer that closes the file during the call is seen by one of the last two tests.
    return m_changed || m_stamp == Stamp() || ReadStamp(AT_FDCWD, m_localPath.c_str()) != m_stamp || HasHoles() ||
           MayBeOpenElsewhere() || m_notifications < 0 || WasClosedByWriter();
}

bool FileWatch::WasTakenOver() const
{
    const Stamp own = ReadOwnStamp();
    const Stamp named = ReadStamp(AT_FDCWD, m_localPath.c_str());
    return own.device != named.device || own.inode != named.inode || WasClosedByWriter();
}

bool FileWatch::HasHoles() const
{
    constexpr int64_t BlockSize = 512; // of this count, on every file system
    struct stat status {};
    return fstat(FileDescriptor(m_file), &status) != 0 || status.st_blocks * BlockSize < status.st_size;
}

// The system grants a write lease only for the sole open handle of a file.
bool FileWatch::MayBeOpenElsewhere() const
{
    const int file = FileDescriptor(m_file);
    // An open during the lease raises a signal. The default one, SIGIO, would end the program; SIGURG is ignored.
    if (fcntl(file, F_SETSIG, SIGURG) != 0 || fcntl(file, F_SETLEASE, F_WRLCK) != 0)
        return true;
    fcntl(file, F_SETLEASE, F_UNLCK);
    return false;
}

bool FileWatch::WasClosedByWriter() const
{
    pollfd notification{m_notifications, POLLIN, 0}; // poll ignores a descriptor of -1
    return poll(&notification, 1, 0) > 0;
}

FileWatch::Stamp FileWatch::ReadStamp(int folder, const char* name)
{
    struct stat status {};
    if (fstatat(folder, name, &status, AT_EMPTY_PATH) != 0)
        return {};
    return {status.st_dev, status.st_ino, status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

FileWatch::Stamp FileWatch::ReadOwnStamp() const
{
    return ReadStamp(FileDescriptor(m_file), "");
}
