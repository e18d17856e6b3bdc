#pragma once
// What is known of a download and its fragments, in memory and in the progress file from which it can go on after a
// pause, a crash or a power cut.
//
// The file never claims more than the disk holds: a save flushes the image before the file takes the place of the old
// one, and a fragment's own file is deleted only after a save that tells of it in the image.

#include "general/datalayer/hvnodeptr.h"

#include <atomic>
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
    ListLoaded = 1,
    AllWritten = 2,
    Verified = 4,
};

FragmentState GetFragmentState(const HVNodePtr& fragment);
void SetFragmentState(HVNodePtr& fragment, FragmentState state);

class DownloadProgress {
public:
    // `flushImage` returns when the image's bytes are on the disk.
    explicit DownloadProgress(std::function<void()> flushImage) : m_flushImage(std::move(flushImage)) {}

    // Begins anew with another file. Nothing is read or written yet.
    void Open(const std::wstring& path);

    // Null until a tree is set. The nodes guard themselves: any thread may read and change them.
    HVNodePtr GetRoot() const;
    void SetRoot(const HVNodePtr& root);

    void ForEachFragment(const std::function<void(HVNodePtr&)>& visit) const;

    void Save();
    // Saves unless that would take more than a small part of the time: a list of many thousand fragments takes long to
    // write. What was left out is saved by a later call; a crash until then costs those fragments, nothing else.
    void SaveWhenDue();
    bool HasUnsavedSteps() const { return m_unsavedSteps; }

    // The file may go as soon as a saved progress no longer needs it.
    void DeleteAfterSave(const std::wstring& fragmentPath);

    // Nothing is saved from now on: the download is being removed.
    void Discard();

private:
    void SaveLocked();

    const std::function<void()> m_flushImage;

    mutable std::mutex m_rootMutex; // guards the pointer and the list of files, never held for long
    HVNodePtr m_root;
    std::vector<std::wstring> m_obsoleteFiles;

    std::mutex m_saveMutex; // held for a whole save
    std::wstring m_path;
    bool m_discarded = false;
    uint64_t m_lastSaveEnd = 0; // performance counter
    uint64_t m_lastSaveDuration = 0;
    std::atomic<bool> m_unsavedSteps = false;
};
