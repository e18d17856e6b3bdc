#include "platform/filewatch.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

FileWatch::FileWatch(HANDLE file, const std::wstring& path)
    : m_file(file)
    , m_localPath(LocalPath(path))
    , m_notifications(inotify_init1(IN_CLOEXEC))
    , m_stamp(ReadOwnStamp())
{
    if (m_notifications >= 0)
        inotify_add_watch(m_notifications, m_localPath.c_str(), IN_CLOSE_WRITE);
}

FileWatch::~FileWatch()
{
    if (m_notifications >= 0)
        close(m_notifications);
}

BOOL FileWatch::Write(const void* data, DWORD size)
{
    m_changed = m_changed || ReadOwnStamp() != m_stamp;
    if (!WriteFile(m_file, data, size, nullptr))
        return FALSE;
    m_stamp = ReadOwnStamp();
    return TRUE;
}

bool FileWatch::WasChangedByOthers() const
{
    pollfd closedByWriter{m_notifications, POLLIN, 0};
    return m_changed || m_stamp == Stamp() || ReadStamp(AT_FDCWD, m_localPath.c_str()) != m_stamp ||
           poll(&closedByWriter, 1, 0) != 0;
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
