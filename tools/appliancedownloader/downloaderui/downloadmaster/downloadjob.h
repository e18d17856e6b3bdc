#pragma once
// One attempt to download a package, as the console and the wizard run it.
//
//     DownloadJob job(params);                  // a new job for every start, resume and retry
//     outcome = job.Run(observer, interval);    // on the download thread
//     job.RequestStop();                        // on any thread: Run returns soon, and the download stays resumable
//     DiscardDownload(job.GetParams());         // after Run, when the user does not want to resume
//
// Only completion and DiscardDownload end a download: after every other end, also a failure, a new job continues it.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"

#include <chrono>
#include <memory>
#include <optional>
#include <string>

class CDownloadMaster;

// Called on the thread that runs the job, in this order.
class DownloadObserver {
public:
    // The folder is usable. DestFolder and ListURL are absolute now; the download list is fetched next.
    virtual void OnInitialized(const DownloadParams&) {}
    virtual void OnStarted(uint64_t imageSize) = 0;
    // Called at every poll, also when the size is unchanged. After the call with `allWritten` the image is checked.
    virtual void OnProgress(uint64_t downloadedSize, bool allWritten) = 0;

protected:
    ~DownloadObserver() = default;
};

enum class DownloadOutcome {
    Completed, // the checked image is in its folder, and everything else is removed
    Stopped,
    Failed, // GetErrorMessage says why; a new job resumes
};

class DownloadJob {
public:
    explicit DownloadJob(DownloadParams params);
    ~DownloadJob();

    // Blocks until the download has ended; call it once. Throws HRX when the folder, the download list or the image
    // file cannot be used. However it ends, the engine's threads are joined, the progress is saved, and no file of the
    // download is open any more.
    DownloadOutcome Run(DownloadObserver& observer, std::chrono::milliseconds pollInterval);

    // Does not wait, and is not lost when it comes before Run. Run still returns Completed when the image was checked
    // before it saw the request.
    void RequestStop();

    // For OnInitialized: makes FindPausedDownload return this download at once, and not only when its list has arrived.
    // It then takes the place of an earlier unfinished download even if the list never arrives. Throws HRX.
    void Remember();

    // The calls below are for the time after Run.

    // Has ResultPath after Completed, and HasArrived after every end at which the folder could be opened.
    const DownloadParams& GetParams() const { return m_params; }
    const std::wstring& GetErrorMessage() const { return m_errorMessage; } // "Error 404: Not Found"
    bool HasNetworkFailed() const { return m_networkFailed; }

private:
    bool DownloadAndCheck(DownloadObserver& observer, std::chrono::milliseconds pollInterval);
    bool IsInterrupted() const;
    void ShutDown();

    DownloadParams m_params;
    const std::unique_ptr<CDownloadMaster> m_engine;
    std::wstring m_errorMessage;
    bool m_networkFailed = false;
};

// The download that an earlier run left unfinished, ready for a DownloadJob; ResultPath is the image's name, if it is
// known yet. Returns nothing when there is none. Throws HRX when it cannot be read, or its folder is missing.
std::optional<DownloadParams> FindPausedDownload();

// Makes FindPausedDownload and the next login find an unfinished download. Throws HRX when that cannot be stored.
void RememberDownload(const DownloadParams& params);

// Removes an unfinished download with its image, and forgets it. For the user's own answer only, while no job runs.
// Throws HRX when the image cannot be removed, and keeps the download then.
void DiscardDownload(const DownloadParams& params);
