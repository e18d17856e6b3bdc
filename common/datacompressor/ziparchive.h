#pragma once
// A zip archive on disk: unpacked whole, read entry by entry, or written.
//
// One thread at a time. The names of the entries are read once, when the object is made; inside the system they have
// backslashes, whatever the archive holds. A relative path, like a missing file, is an archive that does not exist yet.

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

    // S_FALSE when the archive does not exist. An entry that would land outside the folder fails the extraction; what
    // was written before a failure stays. Fails with ERROR_FILE_TOO_LARGE before the entries take more than
    // `maximumSize` bytes of the disk. Throws only for a null folder.
    HRESULT ExtractAll(const wchar_t* folder, bool overwrite, uint64_t maximumSize = UINT64_MAX);

    // Makes an entry the current one and reads it piece by piece; 0 at its end. Both throw HRX.
    void OpenEntry(const wchar_t* name);
    int32_t Read(void* buffer, uint32_t length);

    // Adds an entry and writes it piece by piece, until the next one or the end of this object. Both throw HRX.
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

    void SwitchMode(Mode mode); // throws HRX
    void CloseArchive();
    void CloseCurrentEntry();
    void ForEachEntry(const std::function<void(const Entry&)>& visit);
    void ExtractCurrentEntry(const Entry& entry, const PathString& target, bool overwrite, uint64_t& room);
    void CopyCurrentEntry(const Entry& entry, HANDLE target, uint64_t& room);

    PathString m_path;
    std::set<PathString> m_names;
    Mode m_mode = Mode::Closed;
    void* m_handle = nullptr; // the zip library's, of the kind that the mode needs
    PathString m_currentEntry;
    std::unique_ptr<ZippedFile> m_writer;
};

} // namespace DataCompressor
