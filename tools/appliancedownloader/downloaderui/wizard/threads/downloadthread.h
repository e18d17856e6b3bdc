#pragma once
// Runs one download at a time in the background and keeps its status. It knows no window.
//
//     DownloadThread download([&] { /* post a message; its handler calls GetStatus */ });
//     download.Start(params);
//     download.Pause();        // the state becomes Paused when the progress is saved
//     download.Start(params);  // then resumes; retries after a failure
//
// One thread owns the object and makes all calls. The download may end at any moment, so Pause and Discard are safe in
// every state. Neither waits: flushing or deleting a large image takes seconds on a slow disk.

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"

#include <functional>
#include <future>
#include <mutex>
#include <optional>
#include <thread>

class DownloadThread final : private DownloadObserver {
public:
    // `onChange` is called after every change of the status, on either thread. It must not wait for the owner.
    explicit DownloadThread(std::function<void()> onChange) : m_onChange(std::move(onChange)) {}
    ~DownloadThread() { PauseAndWait(); }

    void Start(const DownloadParams& params); // does nothing while a download is in progress or being discarded
    void Pause();
    bool IsSaving() const; // after Pause, until the progress is on the disk
    void PauseAndWait();   // also lets a Discard finish

    // Stops the download and removes its files, unless it has completed. `onChange` is called when that has ended.
    // When files are left, that is logged as a failure of `operation`; the result is a failure only with
    // `reportFailure`.
    void Discard(const wchar_t* operation, bool reportFailure = false);
    bool IsDiscarding() const { return m_discard.valid(); } // until the result is taken
    // Returns the result once, and nothing before the end. The state is Idle then, even if files are left.
    std::optional<HRES> TakeDiscardResult();

    bool IsInProgress() const;
    DownloadStatus GetStatus() const;
    std::wstring GetImagePath() const; // empty unless the download has completed

private:
    void ProcessDownload();
    HRES RemoveDownload(const wchar_t* operation);
    void PostException(const wchar_t* operation);
    void PostError(const std::wstring& text, bool networkFailed = false);
    void PostState(DownloadState state);
    void ChangeStatus(const std::function<void(DownloadStatus&)>& change);

    void OnInitialized(const DownloadParams&) override;
    void OnStarted(uint64_t imageSize) override;
    void OnProgress(uint64_t downloadedSize, bool allWritten) override;

    const std::function<void()> m_onChange;
    std::unique_ptr<DownloadJob> m_job; // replaced only while no thread runs
    std::thread m_thread;
    std::future<HRES> m_discard;
    mutable std::mutex m_statusMutex;
    DownloadStatus m_status;
};
