#pragma once
// Hashes the image while it is still being downloaded, so that the final check is nearly done when the last fragment
// arrives. MD5 must read the image from front to back; a thread of its own follows the part in front of the first
// fragment that is still missing. Nothing is written there any more, so what is hashed is what stands in the file.

#include "platform/errors.h"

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

    // `missing` holds the position of every fragment that will yet be written into the image.
    void Start(const std::wstring& imagePath, uint64_t imageSize, std::multiset<uint64_t> missing);
    // The fragment at this position stands in the image and is never written again.
    void OnWritten(uint64_t position);
    void Stop(); // waits for the thread; Start may follow

    // Waits for the digest of the whole image: 32 upper-case hexadecimal digits, empty for an empty image and for one
    // that has not the size it should have. Nothing when Stop was called. Throws HRX when the image cannot be read.
    std::optional<std::wstring> Wait();

private:
    void Run();
    void HashImage();
    uint64_t GetStableSize() const { return m_missing.empty() ? m_size : std::min(*m_missing.begin(), m_size); }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::thread m_thread;
    std::wstring m_path;
    uint64_t m_size = 0;
    std::multiset<uint64_t> m_missing;
    std::optional<std::wstring> m_digest;
    HRESULT m_failure = S_OK;
    bool m_stop = true;
};
