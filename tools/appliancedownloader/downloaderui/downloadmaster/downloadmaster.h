#pragma once
// The download engine: fetches the fragments of one package, checks each, assembles them into the image and checks
// that. Front ends use it through DownloadJob, which makes these calls:
//
//     Initialize, StartDownload                false: an error is recorded, or the engine was stopped
//     IsDownloadCompleted, GetDownloadedSize   until everything is written, or HasError
//     StartCheckResult, IsResultChecked        until the image is verified, or HasError
//     Cancel(true)                             removes everything but the image
//
// One engine serves one attempt: once stopped, it stays stopped. Whatever interrupts a download, a new engine with the
// same folder resumes from the progress file. The calls throw HRX; failures in the engine's own threads go into the
// error record.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadlist.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadworkers.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imageclaim.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/workingfolder.h"

#include <chrono>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

// The names under which an unfinished download is stored and found again.
struct DownloadNames {
    static DownloadNames FromResources(); // the program's own

    std::wstring workingFolder; // inside the destination
    std::wstring progressFile;  // inside the working folder
    std::wstring runOnceValue;
    std::wstring progressPathValue;
};

class CDownloadMaster {
public:
    CDownloadMaster(uint8_t threadCount, DownloadNames names); // a thread count of 0 means 1
    ~CDownloadMaster();
    CDownloadMaster(const CDownloadMaster&) = delete;
    CDownloadMaster& operator=(const CDownloadMaster&) = delete;

    // The list URL is absolute or relative to the base URL. An empty base URL or destination folder resumes the paused
    // download. When a part has arrived, throws HRX unless its folder is there. Also works on a stopped engine, so that
    // Cancel knows what to remove.
    void Initialize(const std::wstring& baseURL, const std::wstring& listURL, const std::wstring& destFolder,
                    DownloadMode mode, bool hasArrived = false);
    // Optional, after Initialize: lets the next start of the program find the download although its list has not
    // arrived. StartDownload does so only when it has the list.
    void RememberDownload();
    bool StartDownload();
    void StartCheckResult();

    // These return false, 0 and an empty name until the list is loaded.
    bool IsDownloadCompleted();
    uint64_t GetDownloadedSize() const;
    bool IsResultChecked() const;
    uint64_t GetImageSize() const;
    std::wstring GetImageName() const;
    // Whether a part of the package is on the disk. Nothing when Initialize has failed.
    std::optional<bool> HasArrived() const;

    // Sleeps between two polls. Returns early when everything is written, the image is checked, an error is recorded
    // or a stop is requested. For one thread at a time.
    void WaitForNews(std::chrono::milliseconds longest) { m_state.wakeUp.Wait(longest); }

    std::wstring GetDestFolder() const { return m_folder.GetDestFolder(); } // ends in a backslash
    std::wstring GetListURL() const { return m_list.url; }                  // absolute

    // Tells all work to end, and does not wait. From any thread and at any time, also before Initialize.
    void RequestStop();
    bool IsStopRequested() const { return m_state.stop; }

    // These stop the engine and join its threads. From any thread but the engine's own.
    void Shutdown();
    void Pause(); // keeps everything
    // Removes everything that the download has written, or all of it but the image, and forgets it. Does nothing when
    // the engine has never opened the folder. Throws HRX when the image cannot be removed, and keeps the download then;
    // other files that are left are only logged.
    void Cancel(bool keepResult);

    void ResetErrors(); // lets the next attempt try the failed fragments again; call it after Shutdown
    void CloseFiles();  // call it last, after Shutdown: an open file keeps the user from ejecting the disk
    void SetError(HRESULT code, const std::wstring& text) { m_state.SetError(code, text); }
    void ClearError() { m_state.error.Clear(); }
    void GetError(HRESULT& code, std::wstring& text) const { m_state.error.Get(code, text); }
    bool HasError() const { return m_state.error.HasError(); }

    // Returns true when the registry names a working folder that holds a progress file, and loads that file. Throws HRX
    // when one of them cannot be read, or the folder is missing: its disk may be away.
    static bool IsPaused(Package& progress, const DownloadNames& names);
    // Stores what IsPaused and the next login need. Returns false and sets the last error when that fails.
    static bool Register(const std::wstring& destFolder, const DownloadNames& names);

private:
    std::wstring GetImagePath(const Package& package) const { return GetDestFolder() + package.GetImageName(); }
    ImageClaim GetClaim(const Package& package) const { return {package, GetImagePath(package)}; }
    bool IsImageThere(const Package& package) const;
    void StartWorkers(Package package, bool imageWasThere);
    void Unregister() const;
    void CheckResultThread();
    void CheckImage();
    void StopThreads();

    const uint8_t m_threadCount;
    const DownloadNames m_names;

    // Set by Initialize.
    WorkingFolder m_folder;
    ListLocation m_list;
    DownloadMode m_mode = DownloadMode::Setup;

    EngineState m_state;
    std::atomic<bool> m_imageIsWrong = false;

    // Held while threads are started or stopped. Stopping sets the stop flag first, so that a running start gives up.
    std::mutex m_runMutex;
    DownloadWorkers m_workers{m_state};
    std::thread m_checkThread;
};
