#pragma once
// The download engine: fetches the fragments of one package, checks each, assembles them into the image and checks
// that.
//
// A front end makes one engine for a download, drives it from threads of its own and polls it:
//
//     Initialize, StartDownload            false: the error record says why, or it was stopped meanwhile
//     IsDownloadCompleted, GetDownloadedSize   until everything is written, or HasError
//     StartCheckResult, IsResultChecked        until the image is verified, or HasError
//     Cancel(true)                             removes all traces but the image
//
// Pause and Cancel may come at any time from any thread but the engine's own. They end what Initialize has begun: a
// front end that may be interrupted before that asks a flag of its own afterwards. Whatever interrupts a download, an
// engine that is later initialised with the same folder goes on from the progress file. What fails in the calls throws
// HRX; what fails in the engine's threads goes into the error record.

#include "common/errorhandling/results.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadprogress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorrecord.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/fragmentqueue.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imagedigest.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imagefile.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class CSimpleDownloader;

class CDownloadMaster {
public:
    // The names are those of the working folder inside the destination, of the progress file in it, and of the two
    // registry values that make an unfinished download findable. At least one worker runs, whatever the thread count.
    CDownloadMaster(uint8_t threadCount, std::wstring workingSubfolder, std::wstring progressFileName,
                    std::wstring runOnceValueName, std::wstring progressPathValueName);
    ~CDownloadMaster();
    CDownloadMaster(const CDownloadMaster&) = delete;
    CDownloadMaster& operator=(const CDownloadMaster&) = delete;

    // The list URL is absolute or relative to the base URL. An empty base URL or destination folder continues the
    // paused download that the registry knows of. After a Shutdown the engine may be initialised again.
    void Initialize(const std::wstring& baseURL, const std::wstring& listURL, const std::wstring& destFolder,
                    DownloadMode mode);
    bool StartDownload();

    // Answers false, 0 and an empty name while there is no list yet.
    bool IsDownloadCompleted();
    uint64_t GetDownloadedSize() const;
    bool IsResultChecked() const;
    uint64_t GetImageSize() const;
    std::wstring GetImageName() const;
    void StartCheckResult();

    // Sleeps between two polls, but not past the moment when everything is written, the image is checked, or an error
    // is recorded. One front end thread at a time.
    void WaitForNews(uint32_t milliseconds);

    std::wstring GetDestFolder() const; // with its trailing backslash
    std::wstring GetListURL() const;    // absolute

    void Pause();                 // keeps everything
    void Cancel(bool keepResult); // removes everything, or everything but the image
    void Shutdown();              // stops the threads and waits for them
    void ResetErrors();           // gives failed fragments a new chance; call it after Shutdown

    void SetError(HRESULT code, const std::wstring& text);
    void ClearError() { m_error.Clear(); }
    void GetError(HRESULT& code, std::wstring& text) const { m_error.Get(code, text); }
    bool HasError() const { return m_error.HasError(); }

    // The one top-level node of a file; an empty pointer when there is none or more than one.
    static HVNodePtr LoadXML(const std::wstring& path);
    // Whether a paused download lies where the registry says, and its progress.
    static bool IsPaused(HVNodePtr& progress, const std::wstring& progressFileName,
                         const std::wstring& progressPathValueName);

private:
    using FragmentQueue = CBlockingQueue<HVNodePtr>;

    HVNodePtr LoadProgress() const; // of this very package, else empty
    HVNodePtr FetchList();
    static void UnZip(const std::wstring& archive, const std::wstring& folder);
    void SetErrorInfo(const CSimpleDownloader& downloader);
    void CheckNames(const HVNodePtr& root) const;
    void PrepareFragment(HVNodePtr& fragment);
    void QueueFragments();
    void SetError(const HRES& error);
    void FlushImage();
    void StopThreads();
    std::wstring GetImagePath() const; // empty while there is no list

    // The workers take each fragment from state to state until it stands in the image. A step answers false when the
    // fragment has failed too often and is given up.
    void ProcessThread(const std::shared_ptr<FragmentQueue>& queue);
    void ProcessFragment(HVNodePtr& fragment, FragmentQueue& queue);
    bool IsInImage(const HVNodePtr& fragment) const;
    bool DownloadFile(HVNodePtr& fragment);
    bool CheckHash(HVNodePtr& fragment);
    void WriteToDestination(HVNodePtr& fragment);
    void SetWritten(HVNodePtr& fragment);
    // Counts an error; true when it was one too many.
    bool ProcessError(HVNodePtr& fragment, const HRES& error, const std::wstring& text);
    std::wstring GetFragmentPath(const HVNodePtr& fragment) const;

    void CheckResultThread();
    void CheckImage();
    void TellNews();

    const uint8_t m_threadCount;
    const std::wstring m_workingSubfolder;
    const std::wstring m_progressFileName;
    const std::wstring m_runOnceValueName;
    const std::wstring m_progressPathValueName;

    // Set by Initialize, constant while the threads run.
    std::wstring m_listURL;
    std::wstring m_fragmentBaseURL;
    std::wstring m_destFolder;
    std::wstring m_workingFolder;
    DownloadMode m_mode = DownloadMode::Setup;
    bool m_imageWasThere = false; // before this start

    ErrorRecord m_error;
    ImageFile m_image;
    ImageDigest m_digest;
    DownloadProgress m_progress{[this] { FlushImage(); }};

    // Held by whoever starts or stops threads. Stopping sets the flag first, so that a start under way gives up.
    std::mutex m_runMutex;
    std::atomic<bool> m_stop = false;
    std::atomic<bool> m_imageIsWrong = false;
    std::atomic<bool> m_listIsDoubtful = false;
    std::shared_ptr<FragmentQueue> m_queue;
    std::vector<std::thread> m_threads;

    std::atomic<size_t> m_missingFragments = 0;
    std::mutex m_newsMutex;
    std::condition_variable m_newsChanged;
    bool m_news = false;
};

// An engine with the program's own names and the configured number of workers.
std::shared_ptr<CDownloadMaster> CreateDownloadMaster();

// The user's own temporary folder, where the package list is kept.
std::wstring GetListsTempFolder();
