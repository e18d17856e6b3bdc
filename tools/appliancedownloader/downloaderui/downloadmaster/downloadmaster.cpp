#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"

#include "common/datacompressor/ziparchive.h"
#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/plainfilename.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

#include <algorithm>
#include <malloc.h>

namespace {

constexpr UINT ProgressFileString = 236;
constexpr UINT WorkingFolderString = 237;
constexpr UINT RunOnceString = 238;
constexpr UINT ProgressPathString = 239;

constexpr wchar_t ListArchiveName[] = L"DownloadList.zip";
constexpr wchar_t ListFileName[] = L"DownloadList.xml";

std::wstring WithSeparator(std::wstring folder)
{
    AppendTrailingSeparator(folder);
    return folder;
}

// A site may move to another host or protocol between two runs; the path tells which package it is.
std::wstring GetURLPath(const std::wstring& url)
{
    const size_t host = url.find(L"://");
    const size_t path = host == url.npos ? url.npos : url.find(L'/', host + 3);
    return path == url.npos ? std::wstring() : url.substr(path);
}

} // namespace

CDownloadMaster::CDownloadMaster(uint8_t threadCount, std::wstring workingSubfolder, std::wstring progressFileName,
                                 std::wstring runOnceValueName, std::wstring progressPathValueName)
    : m_threadCount(std::max<uint8_t>(threadCount, 1))
    , m_workingSubfolder(std::move(workingSubfolder))
    , m_progressFileName(std::move(progressFileName))
    , m_runOnceValueName(std::move(runOnceValueName))
    , m_progressPathValueName(std::move(progressPathValueName))
{
}

CDownloadMaster::~CDownloadMaster()
{
    Shutdown();
}

void CDownloadMaster::Initialize(const std::wstring& baseURL, const std::wstring& listURL,
                                 const std::wstring& destFolder, DownloadMode mode)
{
    TraceScope trace(DBG, L"CDownloadMaster::Initialize");
    LOG(DBG, L"Base URL: " << baseURL);
    LOG(DBG, L"List URL: " << listURL);
    LOG(DBG, L"DestFolder: " << destFolder);
    LOG(DBG, L"DownloadMode: " << int32_t(mode));

    std::lock_guard lock(m_runMutex);
    m_queue = std::make_shared<FragmentQueue>();
    m_error.Clear();
    m_imageIsWrong = false;
    m_listIsDoubtful = false;
    m_stop = false;
    m_mode = mode;
    // If this fails, a Cancel must find nothing of an earlier download to remove.
    m_progress.Open({});
    m_workingFolder.clear();

    std::wstring workingFolder = destFolder.empty() ? CRunManager().GetProgressPath(m_progressPathValueName)
                                                    : WithSeparator(GetFullPath(destFolder)) + m_workingSubfolder;
    LOG(DBG, L"Temp directory:" << workingFolder);
    if (!IsDirectory(workingFolder)) {
        LOG(DBG, L"Create directory:" << workingFolder);
        HRX hr = CreateDirectoryW(workingFolder.c_str());
    }
    m_workingFolder = WithSeparator(std::move(workingFolder));
    m_progress.Open(m_workingFolder + m_progressFileName);

    std::wstring location = listURL;
    if (baseURL.empty() || destFolder.empty()) {
        LOG(DBG, L"Load from progress...");
        const HVNodePtr progress = LoadXML(m_workingFolder + m_progressFileName);
        if (!progress)
            ThrowHR(E_INVALIDARG);
        location = progress.GetStringAttribute(L"ListURL");
    }
    // The destination is where the working folder lies, whatever a progress file says.
    m_destFolder = GetFolderOfPath(m_workingFolder.substr(0, m_workingFolder.size() - 1));

    // A base URL ends in a slash and a relative location begins with one.
    m_listURL = location.starts_with(L"http") ? location : baseURL.substr(0, baseURL.size() - 1) + location;
    const size_t lastSlash = m_listURL.rfind(L'/');
    if (lastSlash == m_listURL.npos)
        ThrowHR(E_INVALIDARG);
    m_fragmentBaseURL = m_listURL.substr(0, lastSlash + 1);
    LOG(DBG, L"Base URL:" << m_fragmentBaseURL << L" List URL:" << m_listURL << L" DestFolder:" << m_destFolder);

    while (m_threads.size() < m_threadCount)
        m_threads.emplace_back(&CDownloadMaster::ProcessThread, this, m_queue);
}

bool CDownloadMaster::StartDownload()
{
    TraceScope trace(DBG, L"CDownloadMaster::StartDownload");
    std::lock_guard lock(m_runMutex);
    if (m_stop)
        return false;

    HVNodePtr root = LoadProgress();
    if (!root || root.GetLongAttributeOr(L"State", 0) == int32_t(PackageState::ListDoubtful))
        root = FetchList();
    if (!root || m_stop)
        return false;
    root.SetStringAttribute(L"ListURL", m_listURL);
    root.SetStringAttribute(L"DestFolder", m_destFolder);
    m_progress.SetRoot(root);

    m_imageWasThere = m_image.Open(GetImagePath(), GetImageSize());
    ForEachFragment(root, [this](HVNodePtr& fragment) { PrepareFragment(fragment); });
    m_progress.Save();
    if (m_stop)
        return false;

    malloc_trim(0); // reading a long list has taken several times the memory that it keeps

    CRunManager().AddStart(m_runOnceValueName);
    CRunManager().SetProgressPath(m_progressPathValueName, m_workingFolder);
    QueueFragments();
    return true;
}

HVNodePtr CDownloadMaster::LoadProgress() const
{
    const std::wstring path = m_workingFolder + m_progressFileName;
    if (!FileExists(path))
        return {};
    try {
        const HVNodePtr progress = LoadXML(path);
        std::wstring listURL;
        if (progress && progress.TryGetStringAttribute(L"ListURL", listURL) &&
            GetURLPath(listURL) == GetURLPath(m_listURL)) {
            CheckNames(progress);
            return progress;
        }
        LOG(WARN, L"The progress file belongs to another package: " << listURL);
    } catch (const HRX& error) {
        LogFailed(L"CDownloadMaster::LoadProgress", error);
    }
    return {};
}

HVNodePtr CDownloadMaster::FetchList()
{
    // Leftovers of another package must not pass for this one's list.
    DeleteFileW((m_workingFolder + ListArchiveName).c_str());
    DeleteFileW((m_workingFolder + ListFileName).c_str());

    CSimpleDownloader downloader;
    if (!downloader.DownloadFileEx(m_listURL, m_workingFolder, m_stop)) {
        SetErrorInfo(downloader);
        return {};
    }
    UnZip(m_workingFolder + ListArchiveName, m_workingFolder);

    HVNodePtr list = LoadXML(m_workingFolder + ListFileName);
    if (!list) {
        SetError(HRES(E_UNEXPECTED));
        return {};
    }
    CheckNames(list);
    ForEachFragment(list, [](HVNodePtr& fragment) { SetFragmentState(fragment, FragmentState::Missing); });
    list.SetLongAttribute(L"State", int32_t(PackageState::ListLoaded));
    list.SetLongAttribute(L"DownloadMode", int32_t(m_mode));
    return list;
}

void CDownloadMaster::UnZip(const std::wstring& archive, const std::wstring& folder)
{
    TraceScope trace(DBG, L"CDownloadMaster::UnZip");
    LOG(DBG, L"File:" << archive << L" Dest folder:" << folder);
    HRX hr = DataCompressor::ZipArchive(archive.c_str()).ExtractAll(folder.c_str(), true);
}

void CDownloadMaster::SetErrorInfo(const CSimpleDownloader& downloader)
{
    TraceScope trace(DBG, L"CDownloadMaster::SetErrorInfo");
    if (downloader.IsCanceled())
        return;
    uint32_t code = 0;
    std::wstring text;
    downloader.GetLastError(code, text);
    SetError(MakeResult(code), text);
}

// The names come from the network and become names of files. Each fragment needs one of its own.
void CDownloadMaster::CheckNames(const HVNodePtr& root) const
{
    const auto check = [this](const std::wstring& name, bool isUnique) {
        if (IsPlainFileName(name) && !name.starts_with(m_progressFileName) && isUnique)
            return;
        LOG(ERR, L"Refused file name in the download list: " << name);
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
    };
    check(root.GetStringAttribute(L"ImageName"), true);
    std::set<std::wstring> names;
    ForEachFragment(root, [&](HVNodePtr& fragment) {
        const auto [name, isNew] = names.insert(fragment.GetStringAttribute(L"Name"));
        check(*name, isNew);
    });
}

// Decides what of an earlier run still counts. Errors never do: a new start is a new chance.
void CDownloadMaster::PrepareFragment(HVNodePtr& fragment)
{
    fragment.RemoveAttribute(L"ErrorsCount");
    const FragmentState state = GetFragmentState(fragment);
    const std::wstring path = GetFragmentPath(fragment);
    if (state == FragmentState::Written && m_imageWasThere) {
        m_progress.DeleteAfterSave(path); // a crash may have come before that
        return;
    }
    // A crash may have come before the progress was saved, and a power cut may have left less in the file than was
    // there: whatever looks complete is checked again.
    uint64_t size = 0;
    const bool hasFile = GetFileSizeByPath(path.c_str(), &size) != FALSE;
    const bool wasDownloaded = state == FragmentState::Downloaded || state == FragmentState::Verified;
    const bool looksComplete = hasFile && (wasDownloaded || size == fragment.GetULongLongAttribute(L"Size"));
    SetFragmentState(fragment, looksComplete ? FragmentState::Downloaded : FragmentState::Missing);
}

void CDownloadMaster::QueueFragments()
{
    std::vector<HVNodePtr> fragments;
    std::multiset<uint64_t> missing;
    ForEachFragment(m_progress.GetRoot(), [&](HVNodePtr& fragment) {
        if (GetFragmentState(fragment) == FragmentState::Written)
            return;
        missing.insert(fragment.GetULongLongAttribute(L"FilePos"));
        fragments.push_back(fragment);
    });
    m_missingFragments = fragments.size();
    m_digest.Start(GetImagePath(), GetImageSize(), std::move(missing));
    for (HVNodePtr& fragment : fragments)
        m_queue->Push(std::move(fragment));
}

bool CDownloadMaster::IsDownloadCompleted()
{
    TraceScope trace(DBG2, L"CDownloadMaster::IsDownloadCompleted");
    HVNodePtr root = m_progress.GetRoot();
    if (!root)
        return false;
    bool allWritten = true;
    ForEachFragment(root, [&](HVNodePtr& fragment) {
        allWritten = allWritten && GetFragmentState(fragment) == FragmentState::Written;
    });
    if (allWritten) {
        root.SetLongAttribute(L"State", int32_t(PackageState::AllWritten));
        m_progress.Save();
    } else if (m_progress.HasUnsavedSteps()) {
        m_progress.SaveWhenDue();
    }
    return allWritten;
}

uint64_t CDownloadMaster::GetDownloadedSize() const
{
    TraceScope trace(DBG2, L"CDownloadMaster::GetDownloadedSize");
    uint64_t total = 0;
    ForEachFragment(m_progress.GetRoot(), [&](HVNodePtr& fragment) {
        if (GetFragmentState(fragment) == FragmentState::Written)
            total += fragment.GetULongLongAttribute(L"Size");
    });
    return total;
}

bool CDownloadMaster::IsResultChecked() const
{
    const HVNodePtr root = m_progress.GetRoot();
    return root && root.GetLongAttribute(L"State") == int32_t(PackageState::Verified);
}

uint64_t CDownloadMaster::GetImageSize() const
{
    const HVNodePtr root = m_progress.GetRoot();
    return root ? root.GetULongLongAttribute(L"ImageSize") : 0;
}

std::wstring CDownloadMaster::GetImageName() const
{
    const HVNodePtr root = m_progress.GetRoot();
    return root ? root.GetStringAttribute(L"ImageName") : std::wstring();
}

std::wstring CDownloadMaster::GetImagePath() const
{
    const std::wstring name = GetImageName();
    return name.empty() ? name : m_destFolder + name;
}

std::wstring CDownloadMaster::GetDestFolder() const
{
    return m_destFolder;
}

std::wstring CDownloadMaster::GetListURL() const
{
    return m_listURL;
}

void CDownloadMaster::StartCheckResult()
{
    TraceScope trace(DBG, L"CDownloadMaster::StartCheckResult");
    std::lock_guard lock(m_runMutex);
    if (m_stop)
        return;
    m_threads.emplace_back(&CDownloadMaster::CheckResultThread, this);
}

void CDownloadMaster::CheckResultThread()
{
    TraceScope trace(DBG, L"CDownloadMaster::CheckResultThread");
    try {
        CheckImage();
        TellNews();
    } catch (...) {
        const HRES error = ReportCurrentException();
        LogFailed(L"CDownloadMaster::CheckResultThread", error);
        SetError(error);
    }
}

void CDownloadMaster::CheckImage()
{
    const std::optional<std::wstring> calculated = m_digest.Wait();
    if (!calculated || m_stop)
        return;
    HVNodePtr root = m_progress.GetRoot();
    const std::wstring expected = root.GetStringAttribute(L"ImageHash");
    LOG(DBG, L"Calculated result file hash:" << *calculated << L" Etalon:" << expected);
    if (*calculated != expected) {
        m_imageIsWrong = true;
        m_listIsDoubtful = true;
        ThrowHR(HRESULT_FROM_WIN32(ERROR_DATA_CHECKSUM_ERROR));
    }
    LOG(DBG, L"Hash checked!");
    root.SetLongAttribute(L"State", int32_t(PackageState::Verified));
}

void CDownloadMaster::SetError(HRESULT code, const std::wstring& text)
{
    m_error.Set(code, text);
    TellNews();
}

void CDownloadMaster::SetError(const HRES& error)
{
    SetError(error.GetCode(), FormatErrorText(error, ErrorTextDescriptionOnly));
}

void CDownloadMaster::FlushImage()
{
    try {
        m_image.Flush();
    } catch (const HRX& error) {
        SetError(error);
        throw;
    }
}

void CDownloadMaster::TellNews()
{
    {
        std::lock_guard lock(m_newsMutex);
        m_news = true;
    }
    m_newsChanged.notify_all();
}

void CDownloadMaster::WaitForNews(uint32_t milliseconds)
{
    std::unique_lock lock(m_newsMutex);
    m_newsChanged.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return m_news; });
    m_news = false;
}

void CDownloadMaster::Shutdown()
{
    TraceScope trace(DBG, L"CDownloadMaster::Shutdown");
    m_stop = true;
    std::lock_guard lock(m_runMutex);
    StopThreads();
    if (m_progress.HasUnsavedSteps())
        m_progress.TrySave();
}

void CDownloadMaster::StopThreads()
{
    if (m_queue) {
        m_queue->Close();
        m_queue->Clear();
    }
    m_digest.Stop();
    for (std::thread& thread : m_threads)
        thread.join();
    m_threads.clear();
}

void CDownloadMaster::Pause()
{
    TraceScope trace(DBG, L"CDownloadMaster::Pause");
    Shutdown();
}

void CDownloadMaster::Cancel(bool keepResult)
{
    TraceScope trace(DBG, L"CDownloadMaster::Cancel");
    m_stop = true;
    m_progress.Discard();
    std::lock_guard lock(m_runMutex);
    StopThreads();
    m_image.Close();
    CRunManager().RemoveStart(m_runOnceValueName);
    CRunManager().RemoveProgressPath(m_progressPathValueName);
    if (IsDirectory(m_workingFolder)) {
        if (!m_progress.GetRoot())
            m_progress.SetRoot(LoadProgress()); // not started again yet: only the file knows the image
        DeleteFolderRecursive(m_workingFolder.substr(0, m_workingFolder.size() - 1));
    }
    if (!keepResult)
        DeleteFileW(GetImagePath().c_str());
}

void CDownloadMaster::ResetErrors()
{
    TraceScope trace(DBG, L"CDownloadMaster::ResetErrors");
    // Every fragment was right and the image is not: the next start looks for the part that went bad.
    const bool startOver = m_imageIsWrong.exchange(false);
    HVNodePtr root = m_progress.GetRoot();
    ForEachFragment(root, [&](HVNodePtr& fragment) {
        fragment.RemoveAttribute(L"ErrorsCount");
        if (startOver || GetFragmentState(fragment) == FragmentState::GivenUp)
            SetFragmentState(fragment, FragmentState::Missing);
    });
    if (m_listIsDoubtful.exchange(false) && root)
        root.SetLongAttribute(L"State", int32_t(PackageState::ListDoubtful));
    ClearError();
    m_progress.TrySave();
}

HVNodePtr CDownloadMaster::LoadXML(const std::wstring& path)
{
    const std::vector<HVNodePtr> nodes = LoadNodesFromFile(path);
    return nodes.size() == 1 ? nodes.front() : HVNodePtr();
}

bool CDownloadMaster::IsPaused(HVNodePtr& progress, const std::wstring& progressFileName,
                               const std::wstring& progressPathValueName)
{
    TraceScope trace(DBG, L"CDownloadMaster::IsPaused");
    const std::wstring folder = CRunManager().GetProgressPath(progressPathValueName);
    if (folder.empty())
        return false;
    const std::wstring path = WithSeparator(folder) + progressFileName;
    const bool exists = FileExists(path);
    LOG(DBG, L"Progress file:" << path << (exists ? L" exist" : L" not exist"));
    if (exists)
        progress = LoadXML(path);
    // The folder may have been moved, and a file has no say in where the image goes.
    if (progress)
        progress.SetStringAttribute(L"DestFolder",
                                    GetFolderOfPath(folder.substr(0, folder.find_last_not_of(L"\\/") + 1)));
    return exists;
}

std::shared_ptr<CDownloadMaster> CreateDownloadMaster()
{
    constexpr uint32_t DefaultThreadCount = 3;
    const uint32_t threadCount = GetGlobalSettingNumber(L"WebConfig", L"ThreadCount", DefaultThreadCount);
    return std::make_shared<CDownloadMaster>(uint8_t(threadCount), LoadStringResource(WorkingFolderString),
                                             LoadStringResource(ProgressFileString), LoadStringResource(RunOnceString),
                                             LoadStringResource(ProgressPathString));
}

std::wstring GetListsTempFolder()
{
    const std::wstring folder = GetTempFolder();
    if (folder.empty())
        HRX hr = FALSE;
    return folder;
}
