#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadprogress.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"

#include <algorithm>

namespace {

// Of the time between two saves, one part in this many may be spent on saving.
constexpr int ShareOfTime = 20;
constexpr std::chrono::seconds LongestPause(10);

} // namespace

FragmentState GetFragmentState(const HVNodePtr& fragment)
{
    const int32_t state = fragment.GetLongAttributeOr(L"State", 0);
    const bool known = state >= int32_t(FragmentState::GivenUp) && state <= int32_t(FragmentState::Written);
    return known ? FragmentState(state) : FragmentState::Missing;
}

void SetFragmentState(HVNodePtr& fragment, FragmentState state)
{
    fragment.SetLongAttribute(L"State", int32_t(state));
}

void ForEachFragment(const HVNodePtr& root, const std::function<void(HVNodePtr&)>& visit)
{
    if (!root)
        return;
    root.ForEachChild([&](HVNodePtr& child) {
        if (child.GetType() == L"Fragment")
            visit(child);
    });
}

void DownloadProgress::Open(const std::wstring& path)
{
    SetRoot({});
    {
        std::lock_guard lock(m_obsoleteMutex);
        m_obsoleteFiles.clear();
    }
    std::lock_guard lock(m_saveMutex);
    m_path = path;
    m_discarded = false;
    m_nextSave = {};
    m_unsavedSteps = false;
}

HVNodePtr DownloadProgress::GetRoot() const
{
    std::lock_guard lock(m_rootMutex);
    return m_root;
}

void DownloadProgress::SetRoot(const HVNodePtr& root)
{
    HVNodePtr newRoot = root;
    std::lock_guard lock(m_rootMutex);
    std::swap(m_root, newRoot);
}

void DownloadProgress::Save()
{
    std::lock_guard lock(m_saveMutex);
    SaveLocked();
}

void DownloadProgress::TrySave()
{
    std::lock_guard lock(m_saveMutex);
    TrySaveLocked();
}

void DownloadProgress::SaveWhenDue()
{
    m_unsavedSteps = true;
    std::unique_lock lock(m_saveMutex, std::try_to_lock);
    if (lock && Clock::now() >= m_nextSave)
        TrySaveLocked();
}

void DownloadProgress::TrySaveLocked()
{
    try {
        SaveLocked();
    } catch (...) {
        LogCurrentException(L"CDownloadMaster::SaveProgress");
    }
}

void DownloadProgress::SaveLocked()
{
    const HVNodePtr root = GetRoot();
    if (m_discarded || !root)
        return;

    const Clock::time_point start = Clock::now();
    const size_t obsoleteFiles = CountObsoleteFiles();
    m_unsavedSteps = false;
    try {
        const std::wstring newFile = m_path + L".bak";
        WriteTree(newFile, root);
        FlushImage(); // after the states were taken, before anybody can read them
        const HRES replaced = FileExists(m_path) ? ReplaceFileW(m_path.c_str(), newFile.c_str(), nullptr)
                                                 : MoveFileW(newFile.c_str(), m_path.c_str());
        if (replaced.Succeeded())
            DeleteObsoleteFiles(obsoleteFiles);
        else // the old file stands and stays true as long as every fragment's own file is kept
            LogFailed(L"CDownloadMaster::SaveProgress", replaced);
    } catch (...) {
        m_unsavedSteps = true;
        throw;
    }
    const Clock::time_point end = Clock::now();
    m_nextSave = end + std::min<Clock::duration>((end - start) * ShareOfTime, LongestPause);
}

void DownloadProgress::WriteTree(const std::wstring& path, const HVNodePtr& root)
{
    try {
        SaveNodesToFile(path, {&root, 1});
    } catch (const HRX& error) {
        const size_t obsoleteFiles = CountObsoleteFiles();
        if (error.GetCode() != HRESULT_FROM_WIN32(ERROR_DISK_FULL) || obsoleteFiles == 0)
            throw;
        // A crash before the next save costs these fragments. Not to go on would cost more.
        DeleteObsoleteFiles(obsoleteFiles);
        SaveNodesToFile(path, {&root, 1});
    }
}

void DownloadProgress::FlushImage()
{
    try {
        m_flushImage();
    } catch (...) {
        m_discarded = true;
        throw;
    }
}

void DownloadProgress::DeleteAfterSave(const std::wstring& fragmentPath)
{
    m_unsavedSteps = true;
    std::lock_guard lock(m_obsoleteMutex);
    m_obsoleteFiles.push_back(fragmentPath);
}

size_t DownloadProgress::CountObsoleteFiles() const
{
    std::lock_guard lock(m_obsoleteMutex);
    return m_obsoleteFiles.size();
}

void DownloadProgress::DeleteObsoleteFiles(size_t count)
{
    std::vector<std::wstring> files;
    {
        std::lock_guard lock(m_obsoleteMutex);
        const auto end = m_obsoleteFiles.begin() + ptrdiff_t(std::min(count, m_obsoleteFiles.size()));
        files.assign(m_obsoleteFiles.begin(), end);
        m_obsoleteFiles.erase(m_obsoleteFiles.begin(), end);
    }
    for (const std::wstring& file : files)
        DeleteFileW(file.c_str());
}

void DownloadProgress::Discard()
{
    std::lock_guard lock(m_saveMutex);
    m_discarded = true;
}
