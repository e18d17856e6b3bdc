#pragma once
// Hashes the image while it is still being downloaded, so that the final check is nearly done when the last fragment
// arrives. MD5 must read the image from front to back; a thread of its own follows the part in front of the first
// fragment that is still missing. The engine no longer writes there. Changes by other programs are not seen here:
// ImageFile detects them.

#include "common/errorhandling/results.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>

class ImageDigest {
public:
    ImageDigest() = default;
    ~ImageDigest(); // stops
    ImageDigest(const ImageDigest&) = delete;
    ImageDigest& operator=(const ImageDigest&) = delete;

    // `missing` holds the position of every fragment that is still to be written into the image. Call it once.
    void Start(const std::wstring& imagePath, uint64_t imageSize, std::multiset<uint64_t> missing);
    // The fragment at this position is in the image and is never written again.
    void OnWritten(uint64_t position);
    void Stop(); // joins the thread

    // Waits for the digest of the whole image: 32 upper-case hexadecimal digits, empty when the image is empty or has
    // the wrong size. This object's handle of the image is closed by then. Returns nothing after Stop. Throws HRX when
    // the image cannot be read.
    std::optional<std::wstring> Wait();

private:
    void Run();
    std::optional<std::wstring> HashImage(); // nothing after Stop
    uint64_t GetStableSize() const { return m_missing.empty() ? m_size : std::min(*m_missing.begin(), m_size); }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::thread m_thread;
    std::wstring m_path;
    uint64_t m_size = 0;
    std::multiset<uint64_t> m_missing;
    std::optional<std::wstring> m_digest;
    HRES m_failure;
    bool m_stop = true;
};
