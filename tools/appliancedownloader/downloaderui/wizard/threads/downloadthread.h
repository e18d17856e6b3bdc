#pragma once
// The wizard's download: runs it in the background and decides what becomes of it. It knows no window.
//
// Only completion or the user's own answer deletes or forgets an unfinished download. The state says what may happen
// next:
//
//     state                        Stop, Back           closing the window
//     running                      ask, then remove     ask, then keep or remove
//     paused                       -                    keep
//     failed, a part has arrived   ask, then remove     ask, then keep or remove
//     failed, nothing has arrived  remove               remove, but keep what an earlier run has left
//     idle, completed, ending      -                    nothing is left to decide
//
//     DownloadThread download([&] { /* post a message; its handler calls TakeEndResult and GetStatus */ });
//     download.Choose(params);
//     download.Start();
//     download.Pause();   // the state becomes Paused when the progress is saved
//     download.Start();   // resumes; also retries after a failure
//     download.End(DownloadEnd::Remove, operation);   // the state is Ending until the files are gone
//
// One thread owns the object and makes all calls. Only PauseAndWait waits: flushing or deleting a large image takes
// seconds on a slow disk.

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"

#include <functional>
#include <mutex>
#include <optional>
#include <thread>

enum class DownloadEnd {
    None,
    Ask,  // the user decides
    Keep, // the next start of the program resumes it
    Remove,
};

class DownloadThread final : private DownloadObserver {
public:
    // `onChange` is called after every change of the status, on either thread. It must not wait for the owner.
    explicit DownloadThread(std::function<void()> onChange) : m_onChange(std::move(onChange)) {}

    // Says what Start downloads, and whether an earlier run has left it unfinished. Call it while no download is busy.
    void Choose(const DownloadParams& params, bool wasLeft = false);

    void Start(); // does nothing while a download is busy
    void Pause();
    void PauseAndWait(); // also lets End finish

    DownloadEnd GetEndOnStop() const;
    DownloadEnd GetEndOnClose() const;
    // Stops the download and keeps or removes it, unless it has completed. A failure is logged as one of `operation`.
    void End(DownloadEnd end, const wchar_t* operation);
    // Returns the result of End once, and nothing before. The state is Idle, Paused or Completed then, whatever failed.
    std::optional<HRES> TakeEndResult();

    bool IsBusy() const; // running or ending
    DownloadStatus GetStatus() const;
    std::wstring GetImagePath() const; // of a completed download

private:
    void ProcessDownload(const std::stop_token& stop);
    HRES KeepOrRemove(DownloadEnd end, const wchar_t* operation);
    void PostState(DownloadState state);
    void PostError(const std::wstring& text, bool networkFailed);
    void ChangeStatus(const std::function<void(DownloadStatus&)>& change);

    void OnInitialized(const DownloadParams&) override;
    void OnStarted(uint64_t imageSize) override;
    void OnProgress(uint64_t downloadedSize, bool allWritten) override;

    const std::function<void()> m_onChange;

    // While the download is busy, these belong to its thread.
    DownloadParams m_params;
    bool m_wasLeft = false;
    bool m_hasFolder = false;         // an attempt has opened it
    std::optional<DownloadJob> m_job; // destroyed when the attempt has ended
    DownloadOutcome m_outcome = DownloadOutcome::Failed;

    mutable std::mutex m_mutex;
    DownloadStatus m_status;
    std::optional<HRES> m_endResult;

    std::jthread m_thread; // the last member: it uses the others
};
