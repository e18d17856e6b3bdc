#pragma once
// The image that a download assembles: created in its full size at once, then filled fragment by fragment.
//
// A file of the user's that has the image's name stays as it is until the first fragment takes its place.

#include "common/helpers/paths.h"
#include "platform/filewatch.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

class ImageFile {
public:
    // Opens or creates the file. Refuses a link, and a disk without room for the size. Sets the size now if the file is
    // new or the download's, else with the first write. In that case, a file that must grow needs room for the
    // fragments' files too: a download that fails after that write has cost the user the old file. When it throws,
    // everything is as before.
    void Open(const std::wstring& path, uint64_t size, bool isDownloads, uint64_t fragmentRoom);
    void Close();
    bool IsOpen() const { return m_watch.has_value(); }
    // True when this object has created, resized or written the file.
    bool HasChanged() const { return m_changed; }
    const std::wstring& GetPath() const { return m_path; }

    // The calls below may come from any thread while the file is open.

    // False until the first write when the file is the user's and has another size.
    bool HasSize() const { return m_hasSize; }
    // True when 4 KiB of zeros begin here, as they do where nothing was written yet.
    bool IsBlankAt(uint64_t position) const;
    // True when this range of the file has the digest (32 upper-case hexadecimal digits). Returns false when cancelled.
    bool Holds(uint64_t position, uint64_t size, const std::wstring& digest, const std::atomic<bool>& cancel) const;
    // Copies a whole file to a position, one copy at a time. Throws ERROR_INVALID_DATA when it does not fit.
    void Write(const std::wstring& fragmentPath, uint64_t position);
    // Returns when everything written so far is on the disk.
    void Flush();
    // True when another program may have changed or replaced the file since Open. Call it when this program reads the
    // image no more: its open handles count as foreign ones.
    bool WasChangedByOthers();
    // True when another program has replaced or overwritten the file since Open. False in doubt.
    bool WasTakenOver();

private:
    std::shared_ptr<FileHandle> GetFile();

    // Constant while the image is open.
    std::wstring m_path;
    uint64_t m_size = 0;
    std::atomic<bool> m_changed = false;
    std::atomic<bool> m_hasSize = false;
    std::atomic<bool> m_isFlushed = true;

    std::mutex m_writeMutex;
    std::optional<FileWatch> m_watch;

    std::mutex m_fileMutex;
    std::shared_ptr<FileHandle> m_file;
};
