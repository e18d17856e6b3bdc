#pragma once
// Detects that another program has changed or replaced a file which this program is writing.
//
//     FileWatch watch(file, path);
//     watch.Write(data, size); // every write of this program goes through the watch
//     if (watch.WasChangedByOthers()) ...
//
// The file's change time is compared around each write. That cannot show a foreign write at the same moment or through
// mapped memory. But such a writer has either closed the file, which the system reports to the watch, or still has it
// open, which the watch asks at the end. A file can also be truncated without being opened; that leaves a hole in it.
// Not thread-safe.

#include "platform/files.h"

#include <cstdint>
#include <string>

class FileWatch {
public:
    FileWatch(HANDLE file, const std::wstring& path); // the file must stay open while the watch is used
    ~FileWatch();
    FileWatch(const FileWatch&) = delete;
    FileWatch& operator=(const FileWatch&) = delete;

    BOOL Write(const void* data, DWORD size, DWORD* written = nullptr); // as WriteFile
    // Also true in doubt: after a change of the permissions, for a file with holes, while any other handle of the file
    // is open (also one of this program), and where the system cannot tell, as on most network file systems.
    bool WasChangedByOthers() const;
    // True when the path no longer names this file, or another program had it open for writing and has closed it. False
    // in doubt.
    bool WasTakenOver() const;

private:
    struct Stamp {
        uint64_t device = 0;
        uint64_t inode = 0;
        int64_t changeTime = 0; // nanoseconds
        bool operator==(const Stamp&) const = default;
    };

    static Stamp ReadStamp(int folder, const char* name); // all zero on failure
    Stamp ReadOwnStamp() const;
    bool HasHoles() const;
    bool MayBeOpenElsewhere() const;
    bool WasClosedByWriter() const;

    const HANDLE m_file;
    const std::string m_localPath;
    const int m_notifications; // -1 when the system has none to spare
    Stamp m_stamp;             // after this program's last write
    bool m_changed = false;
};
