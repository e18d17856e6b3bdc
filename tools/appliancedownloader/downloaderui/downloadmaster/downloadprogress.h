#pragma once
// What is known of a download and its fragments, in memory and in the progress file from which it can go on after a
// pause, a crash or a power cut.
//
// The file never claims more than the disk holds: a save flushes the image before the file takes the place of the old
// one, and a fragment's own file is kept until a saved progress tells of it in the image.

#include "general/datalayer/hvnodeptr.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

enum class FragmentState : int32_t {
    GivenUp = -1,
    Missing = 0,
    Downloading = 1,
    Downloaded = 2, // its file is in the working folder
    Verified = 3,
    Written = 4, // into the image
};

enum class PackageState : int32_t {
    ListDoubtful = 0, // it does not fit what the site has: there may be another version of the package by now
    ListLoaded = 1,
    AllWritten = 2,
    Verified = 4,
};

FragmentState GetFragmentState(const HVNodePtr& fragment);
void SetFragmentState(HVNodePtr& fragment, FragmentState state);
void ForEachFragment(const HVNodePtr& root, const std::function<void(HVNodePtr&)>& visit); // none in a null tree

class DownloadProgress {
public:
    // `flushImage` returns when the image's bytes are on the disk. When it throws, nothing is saved any more: nobody
    // knows what the disk has lost.
    explicit DownloadProgress(std::function<void()> flushImage) : m_flushImage(std::move(flushImage)) {}

    // Begins anew with another file. Nothing is read or written yet.
    void Open(const std::wstring& path);

    // Null until a tree is set. The nodes guard themselves: any thread may read and change them.
    HVNodePtr GetRoot() const;
    void SetRoot(const HVNodePtr& root);

    void Save();
    void TrySave(); // a failure is logged
    // The same, unless that would take more than a small part of the time: a list of many thousand fragments takes long
    // to write. What was left out is saved by a later call.
    void SaveWhenDue();
    bool HasUnsavedSteps() const { return m_unsavedSteps; }

    // The fragment stands in the image: its file may go as soon as a saved progress tells so, or when a full disk
    // leaves no room for saving.
    void DeleteAfterSave(const std::wstring& fragmentPath);

    // Nothing is saved from now on: the download is being removed.
    void Discard();

private:
    using Clock = std::chrono::steady_clock;

    void SaveLocked();
    void TrySaveLocked();
    void WriteTree(const std::wstring& path, const HVNodePtr& root);
    void FlushImage();
    size_t CountObsoleteFiles() const;
    void DeleteObsoleteFiles(size_t count); // the first so many

    const std::function<void()> m_flushImage;

    mutable std::mutex m_rootMutex; // never held for long
    HVNodePtr m_root;
    mutable std::mutex m_obsoleteMutex; // the same
    std::vector<std::wstring> m_obsoleteFiles;

    std::mutex m_saveMutex; // held for a whole save
    std::wstring m_path;
    bool m_discarded = false;
    Clock::time_point m_nextSave;
    std::atomic<bool> m_unsavedSteps = false;
};
