#pragma once
// A front end's view of its download: source and destination, progress, and failure. The records have no lock; callers
// that share them between threads provide one.

#include <cstdint>
#include <string>

enum class DownloadState : int32_t {
    Idle = 0, // also: stopped by the user
    LoadingPackageList = 1,
    Preparing = 3,
    Downloading = 4,
    Verifying = 5,
    Completed = 6,
    Paused = 7,
    Ending = 8, // the user's answer is being carried out
};

struct DownloadStatus {
    // Begins a new phase without an error. The sizes stay until new ones are known.
    void Reset(DownloadState state)
    {
        State = state;
        Failed = false;
        ErrorMessage.clear();
        NetworkFailed = false;
    }

    void ClearSizes() { TotalSize = DownloadedSize = 0; }

    uint8_t GetPercent() const { return TotalSize == 0 ? 0 : uint8_t(DownloadedSize * 100 / TotalSize); }

    DownloadState State = DownloadState::Idle; // after a failure: the phase that failed
    uint64_t TotalSize = 0;                    // bytes of the image
    uint64_t DownloadedSize = 0;               // bytes written into it
    bool Failed = false;
    std::wstring ErrorMessage;  // ready to show
    bool NetworkFailed = false; // the failure is the connection's, not the site's or the disk's
    bool CanRetry = false;      // another attempt may succeed
};

enum class DownloadMode : int32_t {
    Setup = 0, // installation package for an on-premises deployment
    Appliance = 1,
};

struct DownloadParams {
    std::wstring ResultPath; // file name of the image
    std::wstring DestFolder; // in the system's form (PathFromDisplay)
    std::wstring ListURL;    // location of the download list, absolute or relative to the package list
    std::wstring PackageGUID;
    DownloadMode Mode = DownloadMode::Setup;
    bool HasArrived = false; // a part of the package is on the disk, as far as the last attempt could see
};
