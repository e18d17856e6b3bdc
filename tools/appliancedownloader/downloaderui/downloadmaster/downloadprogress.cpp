#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadprogress.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"

#include <algorithm>

namespace {

// The pause after a save is this many times as long as writing the file took. Flushing the image and deleting fragment
// files do not count: that work must be done anyway, and putting it off leaves it all for the end.
constexpr int PauseFactor = 20;
constexpr std::chrono::seconds LongestPause(10);
// On a fast connection the pause ends early, when this share of the fragments is written. Their files take room until
// the next save, and the last save has to flush and delete all that is left.
constexpr size_t MostUnsavedPercent = 10;

} // namespace

void DownloadProgress::Open(const std::wstring& path, Package package)
{
    {
        std::lock_guard lock(m_saveMutex);
        m_path = path;
        m_fragmentCount = package.GetFragments().size();
    }
    std::lock_guard lock(m_packageMutex);
    m_package = std::move(package);
}

Package DownloadProgress::GetPackage() const
{
    std::lock_guard lock(m_packageMutex);
    return m_package;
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
    if (lock && IsDueLocked())
        TrySaveLocked();
}

bool DownloadProgress::IsDueLocked() const
{
    return Clock::now() >= m_nextSave || m_unsavedFragments > m_fragmentCount * MostUnsavedPercent / 100;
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
    TraceScope trace(DBG, L"CDownloadMaster::SaveProgress");
    const Package package = GetPackage();
    if (m_discarded || !package)
        return;

    const Clock::time_point start = Clock::now();
    const size_t obsoleteFiles = CountObsoleteFiles();
    m_unsavedSteps = false;
    m_unsavedFragments = 0;
    Clock::duration writingTime{};
    try {
        const std::wstring newFile = m_path + L".bak";
        WritePackage(newFile, package);
        writingTime = Clock::now() - start;
        FlushImage(); // after the states were taken, before the new file becomes visible
        const HRES replaced = FileExists(m_path) ? ReplaceFileW(m_path.c_str(), newFile.c_str(), nullptr)
                                                 : MoveFileW(newFile.c_str(), m_path.c_str());
        if (replaced.Succeeded())
            DeleteObsoleteFiles(obsoleteFiles);
        else // the old file remains correct as long as the fragment files are kept
            LogFailed(L"CDownloadMaster::SaveProgress", replaced);
    } catch (...) {
        m_unsavedSteps = true;
        throw;
    }
    m_nextSave = Clock::now() + std::min<Clock::duration>(writingTime * PauseFactor, LongestPause);
}

void DownloadProgress::WritePackage(const std::wstring& path, const Package& package)
{
    DeleteFileW(path.c_str()); // a leftover may be a link to another file
    try {
        package.SaveXML(path);
    } catch (const HRX& error) {
        const size_t obsoleteFiles = CountObsoleteFiles();
        if (error.GetCode() != HRESULT_FROM_WIN32(ERROR_DISK_FULL) || obsoleteFiles == 0)
            throw;
        // Frees space for the save. After a crash before the next save, these fragments may be fetched again.
        DeleteObsoleteFiles(obsoleteFiles);
        package.SaveXML(path);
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
    ++m_unsavedFragments;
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
