#pragma once
// What the download engine shares with its worker threads. Every member is thread-safe.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadprogress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorrecord.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imagedigest.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imagefile.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

// Wakes the front end's polling thread early. A wake-up that comes before the wait is not lost.
class WakeUp {
public:
    void Signal();
    void Wait(std::chrono::milliseconds longest);

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_signalled = false;
};

struct EngineState {
    EngineState();

    // Record the error and wake the front end.
    void SetError(HRESULT code, const std::wstring& text);
    void SetError(const HRES& failure);

    // Records that the download has changed the image, if it has. Call it after every change.
    void ClaimImage();

    std::atomic<bool> stop = false;           // never cleared
    std::atomic<bool> listIsDoubtful = false; // an error suggests that the site has another version of the package
    ErrorRecord error;
    WakeUp wakeUp;
    ImageFile image;
    ImageDigest digest;
    DownloadProgress progress;

private:
    void FlushImage();

    std::mutex m_claimMutex;
};
