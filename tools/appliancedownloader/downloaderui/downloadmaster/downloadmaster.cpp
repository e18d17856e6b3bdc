#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "platform/registry.h"
#include "tools/appliancedownloader/common/cryptohash.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include <algorithm>
#include <malloc.h>

namespace {

// Empty when the registry names no paused download, or a folder that is not a working folder.
std::wstring FindPausedDestFolder(const DownloadNames& names)
{
    const std::optional<std::wstring> registered = CRunManager().GetProgressPath(names.progressPathValue);
    CheckFileCall(registered.has_value(), GetRegistryFile());
    return WorkingFolder::GetDestFolderOf(*registered, names.workingFolder);
}

std::multiset<uint64_t> GetMissingPositions(const Package& package)
{
    std::multiset<uint64_t> positions;
    for (const Fragment& fragment : package.GetFragments())
        if (fragment.GetState() != FragmentState::Written)
            positions.insert(fragment.GetPosition());
    return positions;
}

// The files of fragments take up this much more when so many are transferred at once.
uint64_t GetFragmentRoom(const Package& package, uint8_t transferCount)
{
    uint64_t largest = 0;
    uint64_t present = 0;
    for (const Fragment& fragment : package.GetFragments()) {
        largest = std::max(largest, fragment.GetSize());
        if (fragment.GetState() == FragmentState::Downloaded)
            present += fragment.GetSize();
    }
    const uint64_t room = std::min(largest * transferCount, package.GetImageSize());
    return room - std::min(room, present);
}

void SaveWithoutList(const ListLocation& list, DownloadMode mode)
{
    Package package = Package::MakeWithoutList();
    package.SetListURL(list.url);
    package.SetMode(mode);
    DownloadProgress progress([] {}); // there is no image to flush
    progress.Open(list.GetProgressPath(), package);
    progress.Save();
}

// A file that stays must not claim the finished image for a later download, which the user may stop.
void RemoveProgressFile(const std::wstring& path)
{
    if (!DeleteFileW(path.c_str()) && FileExists(path))
        FileHandle(CreateFileW(path.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL));
}

} // namespace

DownloadNames DownloadNames::FromResources()
{
    return {LoadStringResource(StringId::WorkingFolderName), LoadStringResource(StringId::ProgressFileName),
            LoadStringResource(StringId::RunOnceValueName), LoadStringResource(StringId::ProgressPathValueName)};
}

CDownloadMaster::CDownloadMaster(uint8_t threadCount, DownloadNames names)
    : m_threadCount(std::max<uint8_t>(threadCount, 1))
    , m_names(std::move(names))
{
}

CDownloadMaster::~CDownloadMaster()
{
    Shutdown();
}

void CDownloadMaster::Initialize(const std::wstring& baseURL, const std::wstring& listURL,
                                 const std::wstring& destFolder, DownloadMode mode, bool hasArrived)
{
    TraceScope trace(DBG, L"CDownloadMaster::Initialize");
    LOG(DBG, L"Base URL: " << baseURL);
    LOG(DBG, L"List URL: " << listURL);
    LOG(DBG, L"DestFolder: " << destFolder);
    LOG(DBG, L"DownloadMode: " << int32_t(mode));

    std::lock_guard lock(m_runMutex);
    if (m_folder)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    m_mode = mode;
    m_folder = WorkingFolder::Open(destFolder.empty() ? FindPausedDestFolder(m_names) : destFolder,
                                   m_names.workingFolder, hasArrived);
    m_list.workingFolder = m_folder.GetOpenPath();
    m_list.progressFileName = m_names.progressFile;

    std::wstring location = listURL;
    if (baseURL.empty() || destFolder.empty()) {
        LOG(DBG, L"Load from progress...");
        const Package progress = Package::LoadXML(m_list.GetProgressPath());
        if (!progress)
            ThrowHR(E_INVALIDARG);
        location = progress.GetListURL();
    }
    m_list.url = ResolveLocation(baseURL, location);
    if (m_list.url.find(L'/') == m_list.url.npos)
        ThrowHR(E_INVALIDARG);
    LOG(DBG, L"Base URL:" << GetFolderOfPath(m_list.url) << L" List URL:" << m_list.url << L" DestFolder:"
                          << GetDestFolder());
}

void CDownloadMaster::RememberDownload()
{
    TraceScope trace(DBG, L"CDownloadMaster::RememberDownload");
    std::lock_guard lock(m_runMutex);
    if (!m_folder)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    const std::optional<Package> saved = LoadSavedList(m_list);
    if (saved && !*saved)
        SaveWithoutList(m_list, m_mode);
    Register(GetDestFolder(), m_names);
}

bool CDownloadMaster::StartDownload()
{
    TraceScope trace(DBG, L"CDownloadMaster::StartDownload");
    std::lock_guard lock(m_runMutex);
    if (!m_folder || m_state.progress.GetPackage())
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    if (m_state.stop)
        return false;

    const Package saved = LoadSavedList(m_list).value_or(Package());
    if (saved && saved.GetState() != PackageState::ListDoubtful) {
        StartWorkers(saved, IsImageThere(saved));
        return !m_state.stop;
    }

    Package fetched = FetchList(m_list, m_state);
    if (!fetched || m_state.stop)
        return false;
    fetched.SetMode(m_mode);
    const bool sameImage = saved && saved.GetImageName() == fetched.GetImageName();
    if (sameImage)
        fetched.InheritProgress(saved);
    else if (saved)
        (void)GetClaim(saved).DeleteImage(); // the package has it no more
    const bool isResized = sameImage && GetClaim(saved).IsHeld() && IsImageThere(saved);
    StartWorkers(fetched, IsImageThere(fetched) || isResized);
    return !m_state.stop;
}

// A file of another size is not the one that an earlier run wrote. Throws when the file cannot be read: to take it for
// a missing one would forget what has arrived.
bool CDownloadMaster::IsImageThere(const Package& package) const
{
    const std::wstring path = GetImagePath(package);
    uint64_t size = 0;
    if (GetFileSizeByPath(path.c_str(), &size))
        return size == package.GetImageSize();
    CheckFileCall(GetLastError() == ERROR_FILE_NOT_FOUND, path);
    return false;
}

void CDownloadMaster::StartWorkers(Package package, bool imageWasThere)
{
    package.SetListURL(m_list.url);
    package.SetDestFolder(GetDestFolder());
    ImageClaim claim = GetClaim(package);
    const bool isHeld = claim.IsHeld();
    if (!isHeld)
        claim.Release();
    m_state.progress.Open(m_list.GetProgressPath(), package);

    const uint64_t imageSize = package.GetImageSize();
    m_workers.Prepare({GetFolderOfPath(m_list.url), m_list.workingFolder, imageSize, imageWasThere},
                      package.GetFragments());
    m_state.progress.Save(); // before the image changes: the old file may record fragments that a new image lacks
    m_state.image.Open(GetImagePath(package), imageSize, isHeld, GetFragmentRoom(package, m_threadCount));
    if (isHeld || m_state.image.HasChanged()) {
        claim.Take();
        m_state.progress.Save();
    }
    malloc_trim(0); // parsing a long list took several times the memory that the list keeps

    // Also after a stop request: a download that has a progress file must be found again.
    Register(GetDestFolder(), m_names);

    m_state.digest.Start(m_state.image.GetPath(), imageSize, GetMissingPositions(package));
    m_workers.Start(m_threadCount);
}

bool CDownloadMaster::Register(const std::wstring& destFolder, const DownloadNames& names)
{
    std::wstring workingFolder = destFolder;
    AppendTrailingSeparator(workingFolder);
    return CRunManager().SetProgressPath(names.progressPathValue, workingFolder + names.workingFolder + L'\\') &&
           CRunManager().AddStart(names.runOnceValue);
}

void CDownloadMaster::Unregister() const
{
    const std::optional<std::wstring> registered = CRunManager().GetProgressPath(m_names.progressPathValue);
    if (!registered || (!registered->empty() && registered != m_folder.GetPath()))
        return; // it is another download's, or may be
    CRunManager().RemoveStart(m_names.runOnceValue);
    CRunManager().RemoveProgressPath(m_names.progressPathValue);
}

bool CDownloadMaster::IsDownloadCompleted()
{
    TraceScope trace(DBG2, L"CDownloadMaster::IsDownloadCompleted");
    const bool allWritten = m_workers.AreAllWritten();
    if (allWritten) {
        m_state.progress.GetPackage().SetState(PackageState::AllWritten);
        m_state.progress.Save();
    } else if (m_state.progress.HasUnsavedSteps()) {
        m_state.progress.SaveWhenDue();
    }
    return allWritten;
}

uint64_t CDownloadMaster::GetDownloadedSize() const
{
    TraceScope trace(DBG2, L"CDownloadMaster::GetDownloadedSize");
    return m_workers.GetWrittenSize();
}

std::optional<bool> CDownloadMaster::HasArrived() const
{
    if (m_list.url.empty())
        return std::nullopt;
    if (const Package package = m_state.progress.GetPackage())
        return package.HasArrived();
    const std::optional<Package> saved = LoadSavedList(m_list);
    return !saved || saved->HasArrived();
}

bool CDownloadMaster::IsResultChecked() const
{
    const Package package = m_state.progress.GetPackage();
    return package && package.GetState() == PackageState::Verified;
}

uint64_t CDownloadMaster::GetImageSize() const
{
    const Package package = m_state.progress.GetPackage();
    return package ? package.GetImageSize() : 0;
}

std::wstring CDownloadMaster::GetImageName() const
{
    const Package package = m_state.progress.GetPackage();
    return package ? package.GetImageName() : std::wstring();
}

void CDownloadMaster::StartCheckResult()
{
    TraceScope trace(DBG, L"CDownloadMaster::StartCheckResult");
    std::lock_guard lock(m_runMutex);
    if (!m_state.stop && !m_checkThread.joinable())
        m_checkThread = std::thread(&CDownloadMaster::CheckResultThread, this);
}

void CDownloadMaster::CheckResultThread()
{
    TraceScope trace(DBG, L"CDownloadMaster::CheckResultThread");
    try {
        CheckImage();
        m_state.wakeUp.Signal();
    } catch (...) {
        const HRES error = ReportCurrentException();
        LogFailed(L"CDownloadMaster::CheckResultThread", error);
        m_state.SetError(error);
    }
}

void CDownloadMaster::CheckImage()
{
    std::optional<std::wstring> calculated = m_state.digest.Wait();
    if (calculated && m_state.image.WasChangedByOthers()) {
        LOG(WARN, L"Another program may have changed the image; hashing it again");
        calculated = Crypto::CalculateFileHashString(m_state.image.GetPath(), true, &m_state.stop);
    }
    if (!calculated || m_state.stop)
        return;
    Package package = m_state.progress.GetPackage();
    const std::wstring expected = package.GetImageHash();
    LOG(DBG, L"Calculated result file hash:" << *calculated << L" Etalon:" << expected);
    if (*calculated != expected) {
        m_imageIsWrong = true;
        m_state.listIsDoubtful = true;
        ThrowHR(HRESULT_FROM_WIN32(ERROR_DATA_CHECKSUM_ERROR));
    }
    LOG(DBG, L"Hash checked!");
    package.SetState(PackageState::Verified);
}

void CDownloadMaster::RequestStop()
{
    m_state.stop = true;
    m_state.wakeUp.Signal();
}

void CDownloadMaster::Shutdown()
{
    TraceScope trace(DBG, L"CDownloadMaster::Shutdown");
    RequestStop();
    std::lock_guard lock(m_runMutex);
    StopThreads();
}

void CDownloadMaster::StopThreads()
{
    m_state.digest.Stop();
    m_workers.Stop();
    if (m_checkThread.joinable())
        m_checkThread.join();
    if (!m_state.image.IsOpen())
        return;
    m_state.ClaimImage(); // a write may have failed halfway
    ImageClaim claim = GetClaim(m_state.progress.GetPackage());
    m_state.image.WasTakenOver() ? claim.Release() : claim.Seal();
    m_state.progress.TrySave();
}

void CDownloadMaster::Pause()
{
    TraceScope trace(DBG, L"CDownloadMaster::Pause");
    Shutdown();
}

void CDownloadMaster::Cancel(bool keepResult)
{
    TraceScope trace(DBG, L"CDownloadMaster::Cancel");
    RequestStop();
    m_state.progress.Discard();
    std::lock_guard lock(m_runMutex);
    StopThreads();
    m_state.image.Close();
    if (!m_folder)
        return;

    Package package = m_state.progress.GetPackage();
    if (!package)
        package = LoadSavedList(m_list).value_or(package); // stopped before the start: only this file names the image
    // The image goes first: without its progress file, half an image looks complete.
    if (!keepResult && package)
        GetClaim(package).DeleteImage().ThrowIfFailed();
    Unregister();
    RemoveProgressFile(m_list.GetProgressPath());
    m_folder.Remove();
}

void CDownloadMaster::CloseFiles()
{
    std::lock_guard lock(m_runMutex);
    m_state.image.Close();
    m_folder.Close();
}

void CDownloadMaster::ResetErrors()
{
    TraceScope trace(DBG, L"CDownloadMaster::ResetErrors");
    // When every fragment was right and the image is not, the next start looks for the fragments that went bad.
    const bool recheck = m_imageIsWrong.exchange(false);
    Package package = m_state.progress.GetPackage();
    for (Fragment& fragment : package.GetFragments()) {
        fragment.ClearErrorCount();
        if (recheck)
            fragment.SetNeedsRecheck(true);
        if (recheck || fragment.GetState() == FragmentState::GivenUp)
            fragment.SetState(FragmentState::Missing);
    }
    if (m_state.listIsDoubtful.exchange(false) && package)
        package.SetState(PackageState::ListDoubtful);
    ClearError();
    m_state.progress.TrySave();
}

bool CDownloadMaster::IsPaused(Package& progress, const DownloadNames& names)
{
    TraceScope trace(DBG, L"CDownloadMaster::IsPaused");
    const std::wstring destFolder = FindPausedDestFolder(names);
    if (destFolder.empty())
        return false;
    const std::wstring workingFolder = destFolder + names.workingFolder;
    CheckIsFolder(workingFolder);
    const std::wstring path = workingFolder + L'\\' + names.progressFile;
    progress = LoadProgressFile(path);
    LOG(DBG, L"Progress file:" << path << (progress ? L" exist" : L" not exist"));
    if (!progress)
        return false;
    progress.SetDestFolder(destFolder); // the file does not decide where the image goes: the folder may have been moved
    return true;
}
