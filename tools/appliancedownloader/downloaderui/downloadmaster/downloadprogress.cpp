#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadprogress.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "platform/sync.h"

namespace {

// Of the time between two saves, one part in this many may be spent on saving.
constexpr uint64_t ShareOfTime = 20;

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

void DownloadProgress::Open(const std::wstring& path)
{
    SetRoot({});
    std::lock_guard lock(m_saveMutex);
    m_path = path;
    m_discarded = false;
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

void DownloadProgress::ForEachFragment(const std::function<void(HVNodePtr&)>& visit) const
{
    const HVNodePtr root = GetRoot();
    if (!root)
        return;
    root.ForEachChild([&](HVNodePtr& child) {
        if (child.GetType() == L"Fragment")
            visit(child);
    });
}

void DownloadProgress::Save()
{
    std::lock_guard lock(m_saveMutex);
    SaveLocked();
}

void DownloadProgress::SaveWhenDue()
{
    m_unsavedSteps = true;
    std::unique_lock lock(m_saveMutex, std::try_to_lock);
    if (!lock)
        return; // somebody is saving: the next call takes this change along
    if (uint64_t(QueryPerformanceCounter()) - m_lastSaveEnd >= m_lastSaveDuration * ShareOfTime)
        SaveLocked();
}

void DownloadProgress::SaveLocked()
{
    const HVNodePtr root = GetRoot();
    if (m_discarded || !root)
        return;

    const auto start = uint64_t(QueryPerformanceCounter());
    m_unsavedSteps = false;
    size_t obsoleteFiles = 0;
    {
        std::lock_guard lock(m_rootMutex);
        obsoleteFiles = m_obsoleteFiles.size();
    }
    const std::wstring newFile = m_path + L".bak";
    SaveNodesToFile(newFile, {&root, 1});
    m_flushImage(); // after the states were taken, before anybody can read them
    const HRES replaced = FileExists(m_path) ? ReplaceFileW(m_path.c_str(), newFile.c_str(), nullptr)
                                             : MoveFileW(newFile.c_str(), m_path.c_str());
    if (replaced.Failed()) {
        // The old file stands and stays true as long as every fragment's own file is kept.
        LogFailed(L"CDownloadMaster::SaveProgress", replaced);
        return;
    }

    std::vector<std::wstring> files;
    {
        std::lock_guard lock(m_rootMutex);
        const auto end = m_obsoleteFiles.begin() + ptrdiff_t(obsoleteFiles);
        files.assign(m_obsoleteFiles.begin(), end);
        m_obsoleteFiles.erase(m_obsoleteFiles.begin(), end);
    }
    for (const std::wstring& file : files)
        DeleteFileW(file.c_str());

    m_lastSaveEnd = uint64_t(QueryPerformanceCounter());
    m_lastSaveDuration = m_lastSaveEnd - start;
}

void DownloadProgress::DeleteAfterSave(const std::wstring& fragmentPath)
{
    std::lock_guard lock(m_rootMutex);
    m_obsoleteFiles.push_back(fragmentPath);
}

void DownloadProgress::Discard()
{
    std::lock_guard lock(m_saveMutex);
    m_discarded = true;
}
