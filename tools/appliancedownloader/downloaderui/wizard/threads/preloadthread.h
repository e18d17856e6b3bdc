#pragma once
// Finds the packages of one kind in the background. It knows no window.
//
//     PreloadThread preload([&] { /* post a message; its handler calls TakeResult */ });
//     preload.Start(DownloadMode::Appliance);
//
// One thread owns the object and makes all calls. The list is fetched once; later starts only read it again.

#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include <functional>
#include <thread>

struct PackageChoice {
    std::wstring id;
    std::wstring name;
    std::wstring location; // empty when the list gives none
};

struct PreloadResult {
    std::vector<PackageChoice> packages; // empty after a failure
    std::wstring errorMessage;
};

class PreloadThread {
public:
    // `onFinished` is called on the background thread. It must not wait for the owner.
    explicit PreloadThread(std::function<void()> onFinished) : m_onFinished(std::move(onFinished)) {}
    ~PreloadThread() { Stop(); }

    void Start(DownloadMode mode); // in place of an earlier preload
    void Stop();                   // returns when the thread has ended; its result is dropped
    // Returns the result once, and nothing while the preload runs: a late notification of an earlier one is harmless.
    std::optional<PreloadResult> TakeResult();

private:
    void ProcessPreload(DownloadMode mode);
    PreloadResult FindPackages(DownloadMode mode);

    const std::function<void()> m_onFinished;
    PackageListPreload m_list;
    PreloadResult m_result; // belongs to the thread until m_finished is set
    std::atomic<bool> m_finished = false;
    std::atomic<bool> m_stop = false;
    std::thread m_thread;
};
