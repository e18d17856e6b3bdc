#pragma once
// A zip archive on disk: unpacked whole, read entry by entry, or written.
//
// Not thread-safe. The constructor reads the entry names once and converts their separators to backslashes. A relative
// path, like a missing file, is treated as an archive that does not exist yet.

#include "common/helpers/pathstring.h"
#include "platform/errors.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <set>

namespace DataCompressor {

class ZippedFile;

class ZipArchive {
public:
    explicit ZipArchive(const wchar_t* path); // throws HRX when the archive exists and cannot be read
    ~ZipArchive();
    ZipArchive(const ZipArchive&) = delete;
    ZipArchive& operator=(const ZipArchive&) = delete;

    // Returns S_FALSE if the archive does not exist. Fails if an entry would be written outside the folder, and with
    // ERROR_FILE_TOO_LARGE before the entries use more than `maximumSize` bytes of disk space. Files written before a
    // failure are kept. Throws only for a null folder.
    HRESULT ExtractAll(const wchar_t* folder, bool overwrite, uint64_t maximumSize = UINT64_MAX);
    // The same for one entry, which keeps its name. Fails with ZIP_E_NO_ENTRY when the archive does not have it.
    HRESULT ExtractEntry(const wchar_t* name, const wchar_t* folder, bool overwrite, uint64_t maximumSize = UINT64_MAX);

    // Open an entry and read it in chunks; reading returns 0 at its end. Both throw HRX.
    void OpenEntry(const wchar_t* name);
    int32_t Read(void* buffer, uint32_t length);

    // Add an entry and write it in chunks. The next entry or the destructor closes it. Both throw HRX.
    void CreateEntry(const wchar_t* name);
    void Write(const void* data, uint32_t length);

private:
    enum class Mode { Closed, Read, Write };
    class ReadScope;
    struct Entry {
        PathString name;
        uint64_t size;
        uint32_t checksum;
    };

    HRESULT Extract(const PathString* name, const wchar_t* folder, bool overwrite, uint64_t maximumSize);
    void SwitchMode(Mode mode); // throws HRX
    void CloseArchive();
    void CloseCurrentEntry();
    void ForEachEntry(const std::function<void(const Entry&)>& visit);
    void ExtractCurrentEntry(const Entry& entry, const PathString& target, bool overwrite, uint64_t& room);
    void CopyCurrentEntry(const Entry& entry, HANDLE target, uint64_t& room);

    PathString m_path;
    std::set<PathString> m_names;
    Mode m_mode = Mode::Closed;
    void* m_handle = nullptr; // the zip library's read or write handle, depending on the mode
    PathString m_currentEntry;
    std::unique_ptr<ZippedFile> m_writer;
};

} // namespace DataCompressor
