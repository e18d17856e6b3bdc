#pragma once
// The image that a download assembles: made in its full size at once, then filled fragment by fragment.

#include "common/helpers/paths.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

class ImageFile {
public:
    // Opens or makes the file and gives it its size. False when it was not there in this size: then nothing that an
    // earlier run wrote can be relied on.
    bool Open(const std::wstring& path, uint64_t size);
    void Close();

    // Whether a part of the file has this digest (32 upper-case hexadecimal digits). No answer but false once `cancel`
    // is set. From any thread.
    bool Holds(uint64_t position, uint64_t size, const std::wstring& digest, const std::atomic<bool>& cancel) const;
    // Copies a whole file to a position; one that would not fit into the image is refused (ERROR_INVALID_DATA). From
    // any thread; one copy at a time.
    void Write(const std::wstring& fragmentPath, uint64_t position);
    // Returns when everything written so far is on the disk.
    void Flush();

private:
    std::shared_ptr<FileHandle> GetFile();

    std::wstring m_path; // constant while the image is open
    std::mutex m_writeMutex;
    std::mutex m_fileMutex;
    std::shared_ptr<FileHandle> m_file;
    uint64_t m_size = 0;
};
