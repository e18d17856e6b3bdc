#pragma once
// Fetches one URL into one file of a folder. One object serves one transfer: take a fresh one for every attempt.
//
// The calling thread waits until the transfer is over; the body goes from the network to the file block by block. An
// older file of the same name is replaced only when the server has answered with success; what a failed transfer has
// written is deleted. Redirects are followed, but never from https to http.

#include "platform/errors.h"

#include <atomic>
#include <functional>
#include <future>
#include <memory>
#include <string>

class FileRequest;

class CSimpleDownloader {
public:
    // Called on the waiting thread at least every 500 ms; the total is 0 until the server has told it.
    using ProgressCallback = std::function<void(uint64_t completed, uint64_t total)>;

    // More than any list needs. A server that never stops sending must not fill the disk.
    static constexpr uint64_t DefaultMaximumSize = 64 << 20;

    explicit CSimpleDownloader(uint64_t maximumSize = DefaultMaximumSize);
    ~CSimpleDownloader();
    CSimpleDownloader(const CSimpleDownloader&) = delete;
    CSimpleDownloader& operator=(const CSimpleDownloader&) = delete;

    // The file is named after the last segment of the URL. False when the transfer failed: GetLastError tells why.
    // Throws HRX (ERROR_NOT_SUPPORTED) when the object has served a transfer already.
    bool DownloadFile(const std::wstring& url, const std::wstring& folder, const ProgressCallback& progress = {});
    // The same, cancelled within 500 ms after another thread has set `stop`.
    bool DownloadFileEx(const std::wstring& url, const std::wstring& folder, const std::atomic<bool>& stop);

    // From any thread, any number of times.
    void Cancel();
    bool IsCanceled() const;
    // A name server that does not answer can hold a cancelled transfer for a minute, long after everybody has gone on.
    // The HTTP library makes the normal end of the process wait for it.
    static bool AreTransfersLeft();

    // An HRESULT, one of the ERROR_WINHTTP numbers, or the HTTP status of a refusal; 0 while nothing failed.
    void GetLastError(uint32_t& code, std::wstring& text) const;
    // The server could not prove who it is. Such a transfer must not be repeated without encryption.
    bool IsCertificateRefused() const;

private:
    enum class State { Idle, Running = 2, Completed, Cancelled, Failed };
    struct Cancellation;

    void Transfer(const std::wstring& url, const ProgressCallback& progress);
    void WaitFor(FileRequest& request, const std::future<void>& done, const ProgressCallback& progress);
    void LogProgress(uint64_t completed, uint64_t total) const;
    void RecordFailure();
    void SetLastError(uint32_t code, const std::wstring& text);

    const uint64_t m_maximumSize;
    std::atomic<State> m_state = State::Idle;
    std::unique_ptr<Cancellation> m_cancellation;
    std::wstring m_targetPath;
    uint32_t m_lastError = 0;
    std::wstring m_lastErrorText;
    bool m_certificateRefused = false;
};
