#pragma once
// The state of a download and its fragments, in memory and in the progress file from which it resumes after a pause, a
// crash or a power cut.
//
// The file never claims more than the disk holds: a save flushes the image before the new file replaces the old one,
// and a fragment's own file is kept until a saved progress records the fragment as written.

#include "tools/appliancedownloader/downloaderui/downloadmaster/package.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

class DownloadProgress {
public:
    // `flushImage` returns when the image's bytes are on the disk. After it has thrown, nothing is saved any more,
    // because it is unknown which bytes were lost.
    explicit DownloadProgress(std::function<void()> flushImage) : m_flushImage(std::move(flushImage)) {}

    // Sets the package and the file that it is saved to. Nothing is written yet.
    void Open(const std::wstring& path, Package package);
    Package GetPackage() const; // empty before Open

    void Save();
    void TrySave(); // logs a failure
    // Like TrySave, but skipped when the last save was too recent: a list of many thousand fragments takes long to
    // write. A later call saves the skipped steps.
    void SaveWhenDue();
    bool HasUnsavedSteps() const { return m_unsavedSteps; }

    // Deletes the file of a written fragment after the next save, or earlier when a full disk leaves no room to save.
    void DeleteAfterSave(const std::wstring& fragmentPath);

    // Turns all later saves off, because the download is being removed.
    void Discard();

private:
    using Clock = std::chrono::steady_clock;

    bool IsDueLocked() const;
    void SaveLocked();
    void TrySaveLocked();
    void WritePackage(const std::wstring& path, const Package& package);
    void FlushImage();
    size_t CountObsoleteFiles() const;
    void DeleteObsoleteFiles(size_t count); // the oldest ones

    const std::function<void()> m_flushImage;

    mutable std::mutex m_packageMutex;
    Package m_package;
    mutable std::mutex m_obsoleteMutex;
    std::vector<std::wstring> m_obsoleteFiles;

    std::mutex m_saveMutex; // held for a whole save
    std::wstring m_path;
    bool m_discarded = false;
    Clock::time_point m_nextSave;
    size_t m_fragmentCount = 0;
    std::atomic<size_t> m_unsavedFragments = 0; // written since the last attempt to save
    std::atomic<bool> m_unsavedSteps = false;
};
