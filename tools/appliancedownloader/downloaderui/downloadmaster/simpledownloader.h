#pragma once
// Fetches one URL into one file of a folder. One object serves one transfer: create a new one for every attempt.
//
// The calling thread waits until the transfer is over; the body goes from the network to the file block by block. An
// older file of the same name is replaced only when the server has responded with success; what a failed transfer has
// written is deleted. Redirects are followed; webroute.h says where to.

#include "platform/errors.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>

class FileRequest;

class CSimpleDownloader {
public:
    // Called on the waiting thread at least every 50 ms and at the end. The total is 0 until the server has sent it.
    using ProgressCallback = std::function<void(uint64_t completed, uint64_t total)>;

    // More than any list needs. A server that never stops sending must not fill the disk.
    static constexpr uint64_t DefaultMaximumSize = 64 << 20;
    static constexpr int ListAttempts = 3; // for the package list, and for a package's download list

    // After a failure the next transfer looks for the server anew, with new connections. But when a connection is cut
    // in the first try for a file, this may be chance, and the others stay.
    explicit CSimpleDownloader(uint64_t maximumSize = DefaultMaximumSize, bool isFirstTry = false);
    ~CSimpleDownloader();
    CSimpleDownloader(const CSimpleDownloader&) = delete;
    CSimpleDownloader& operator=(const CSimpleDownloader&) = delete;

    // The file is named after the last segment of the URL. Returns false on failure; see GetLastError.
    // Throws HRX (ERROR_NOT_SUPPORTED) when the object has served a transfer already.
    bool DownloadFile(const std::wstring& url, const std::wstring& folder, const ProgressCallback& progress = {});
    // The same, cancelled within 50 ms after another thread has set `stop`.
    bool DownloadFileEx(const std::wstring& url, const std::wstring& folder, const std::atomic<bool>& stop);

    // From any thread, any number of times.
    void Cancel();
    bool IsCanceled() const;
    // True while the HTTP library still works on a cancelled transfer, which a silent name server can hold for a
    // minute. A normal exit of the process would wait for it.
    static bool AreTransfersLeft();

    // The code is an HRESULT, or the HTTP status of a refusal; 0 while nothing has failed.
    void GetLastError(uint32_t& code, std::wstring& text) const;

private:
    enum class State { Idle, Running = 2, Completed, Cancelled, Failed };
    struct Cancellation;

    void Transfer(const std::wstring& url, const ProgressCallback& progress);
    void WaitFor(FileRequest& request, const ProgressCallback& progress);
    // Throws after Cancel.
    void ReportProgress(const ProgressCallback& progress, uint64_t completed, uint64_t total) const;
    void FinalizeDownloadTask(FileRequest& request) const; // throws the failure of an ended transfer
    void LogProgress(uint64_t completed, uint64_t total) const;
    void RecordFailure();
    void SetLastError(uint32_t code, const std::wstring& text);

    const uint64_t m_maximumSize;
    const bool m_isFirstTry;
    std::atomic<State> m_state = State::Idle;
    std::unique_ptr<Cancellation> m_cancellation;
    std::wstring m_targetPath;
    uint32_t m_lastError = 0;
    std::wstring m_lastErrorText;
};
