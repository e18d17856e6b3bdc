#pragma once
// Detects that another program has changed or replaced a file which this program is writing.
//
//     FileWatch watch(file, path);
//     watch.Write(data, size); // every write of this program goes through the watch
//     if (watch.WasChangedByOthers()) ...
//
// The file's change time is compared around each write. That cannot show a foreign write at the same moment, so the
// watch also asks the system to report when another writer closes the file. Not thread-safe.

#include "platform/files.h"

#include <cstdint>
#include <string>

class FileWatch {
public:
    FileWatch(HANDLE file, const std::wstring& path); // the file must stay open while the watch is used
    ~FileWatch();
    FileWatch(const FileWatch&) = delete;
    FileWatch& operator=(const FileWatch&) = delete;

    BOOL Write(const void* data, DWORD size); // as WriteFile
    // Also true in doubt: after a change of the permissions, or when the file's status cannot be read.
    bool WasChangedByOthers() const;

private:
    struct Stamp {
        uint64_t device = 0;
        uint64_t inode = 0;
        int64_t changeTime = 0; // nanoseconds
        bool operator==(const Stamp&) const = default;
    };

    static Stamp ReadStamp(int folder, const char* name); // all zero on failure
    Stamp ReadOwnStamp() const;

    const HANDLE m_file;
    const std::string m_localPath;
    const int m_notifications; // -1 when the system has none to spare
    Stamp m_stamp;             // after this program's last write
    bool m_changed = false;
};
