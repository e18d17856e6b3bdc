#pragma once
// Runs one download at a time in the background and keeps its status. It knows no window.
//
//     DownloadThread download([&] { /* post a message; its handler calls GetStatus */ });
//     download.Start(params);
//     download.Pause();        // returns when the thread has ended
//     download.Start(params);  // resumes; retries after a failure
//
// One thread owns the object and makes all calls. The download may end at any moment, so Pause and Discard are safe in
// every state.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"

#include <functional>
#include <mutex>
#include <thread>

class DownloadThread final : private DownloadObserver {
public:
    // `onChange` is called after every change of the status, on either thread. It must not wait for the owner.
    explicit DownloadThread(std::function<void()> onChange) : m_onChange(std::move(onChange)) {}
    ~DownloadThread() { Pause(); }

    void Start(const DownloadParams& params); // does nothing while a download is in progress
    void Pause();
    // Stops the download and removes its files. Does nothing to a completed download. When it throws, files are left
    // but the state is Idle all the same.
    void Discard();

    bool IsInProgress() const;
    DownloadStatus GetStatus() const;
    std::wstring GetImagePath() const; // empty unless the download has completed

private:
    void ProcessDownload();
    void ReportException(const wchar_t* operation);
    void ReportError(const std::wstring& text);
    void ReportState(DownloadState state);
    void ChangeStatus(const std::function<void(DownloadStatus&)>& change);

    void OnInitialized(const DownloadParams&) override;
    void OnStarted(uint64_t imageSize) override;
    void OnProgress(uint64_t downloadedSize, bool allWritten) override;

    const std::function<void()> m_onChange;
    std::unique_ptr<DownloadJob> m_job; // replaced only while no thread runs
    std::thread m_thread;
    mutable std::mutex m_statusMutex;
    DownloadStatus m_status;
};
