#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadworkers.h"

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/common/cryptohash.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <algorithm>
#include <map>

namespace {

constexpr size_t MostAssemblers = 3;
constexpr size_t MostWaiting = 3; // downloaded fragments, which take space on the disk
constexpr uint32_t MaximumErrors = 10;
constexpr uint32_t TimeoutsPerError = 5;
constexpr HRESULT TimeoutError = HRESULT_FROM_WIN32(ERROR_WINHTTP_TIMEOUT);
constexpr HRESULT ChecksumError = HRESULT_FROM_WIN32(ERROR_DATA_CHECKSUM_ERROR);

// True when the fragment is gone from the site, has another digest than the list says, or may be too long for the
// image. A fragment with another digest that begins with HTML is taken for a login page.
bool CastsDoubtOnList(HRESULT error)
{
    constexpr HRESULT NotFound = MakeResult(404);
    constexpr HRESULT Gone = MakeResult(410);
    constexpr HRESULT InvalidResponse = HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE);
    return error == NotFound || error == Gone || error == ChecksumError || error == WEB_E_LOGIN_PAGE ||
           error == InvalidResponse;
}

struct CountDown {
    std::atomic<size_t>& count;
    ~CountDown() { --count; }
};

using FileSizes = std::map<std::wstring, uint64_t>; // by name

// One listing is much faster than looking for the file of each of many thousand fragments.
FileSizes ListFiles(const std::wstring& folder)
{
    FileSizes files;
    FindFileIterator entries(folder + L'*');
    for (WIN32_FIND_DATAW entry; entries.Next(entry);)
        if (!(entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY))
            files.emplace(entry.cFileName, entry.nFileSize);
    return files;
}

FragmentState GetStartState(const Fragment& fragment, const FileSizes& files, bool imageWasThere)
{
    const FragmentState state = fragment.GetState();
    if (state == FragmentState::Written && imageWasThere)
        return state;
    const auto file = files.find(fragment.GetName());
    if (file == files.end())
        return FragmentState::Missing;
    // A crash may have come before the progress was saved, and a power cut may have damaged the file. So every file
    // that looks complete is hashed again.
    const bool wasDownloaded = state == FragmentState::Downloaded || state == FragmentState::Verified;
    return wasDownloaded || file->second == fragment.GetSize() ? FragmentState::Downloaded : FragmentState::Missing;
}

} // namespace

void DownloadWorkers::Prepare(Task task, std::vector<Fragment> fragments)
{
    m_task = std::move(task);
    const FileSizes files = ListFiles(m_task.workingFolder);
    for (Fragment& fragment : fragments) {
        fragment.ClearErrorCount();
        fragment.SetState(GetStartState(fragment, files, m_task.imageWasThere));
        if (fragment.GetState() == FragmentState::Written) {
            m_writtenSize += fragment.GetSize();
            m_state.progress.DeleteAfterSave(GetPath(fragment)); // a crash may have left its file
        } else {
            if (fragment.GetState() == FragmentState::Missing && files.contains(fragment.GetName()))
                DeleteFileW(GetPath(fragment).c_str()); // a crash has left a part, which takes up room
            ++m_missingFragments;
            m_queue.Push(std::move(fragment));
        }
    }
}

void DownloadWorkers::Start(uint8_t transferCount)
{
    m_started = true;
    for (size_t i = 0; i < transferCount; ++i)
        m_threads.emplace_back([this] { ProcessThread(m_queue, &DownloadWorkers::Fetch); });
    for (size_t i = 0; i < std::min<size_t>(transferCount, MostAssemblers); ++i)
        m_threads.emplace_back([this] { ProcessThread(m_downloaded, &DownloadWorkers::Assemble); });
}

void DownloadWorkers::Stop()
{
    for (CBlockingQueue<Fragment>* queue : {&m_queue, &m_downloaded}) {
        queue->Close();
        queue->Clear();
    }
    for (std::thread& thread : m_threads)
        thread.join();
    m_threads.clear();
}

void DownloadWorkers::ProcessThread(CBlockingQueue<Fragment>& queue, Stage stage)
{
    TraceScope trace(DBG, L"CDownloadMaster::ProcessThread");
    for (Fragment fragment; queue.Pop(fragment);) {
        try {
            RunStage(stage, fragment);
        } catch (...) {
            // Counting an error has failed too. The front end ends the run.
            const HRES error = ReportCurrentException();
            LogFailed(L"CDownloadMaster::ProcessThread", error);
            m_state.SetError(error);
        }
    }
    LOG(DBG3, L"Terminate processing");
}

void DownloadWorkers::RunStage(Stage stage, Fragment& fragment)
{
    try {
        LOG(DBG3, L"State=" << int32_t(fragment.GetState()));
        (this->*stage)(fragment);
        LOG(DBG3, L"Stop=" << int32_t(m_state.stop));
    } catch (...) {
        const HRES error = ReportCurrentException();
        LogFailed(L"CDownloadMaster::ProcessThread", error);
        if (ProcessError(fragment, error, {}))
            return;
        if (!FileExists(GetPath(fragment)))
            fragment.SetState(FragmentState::Missing);
        if (m_state.image.HasSize())
            m_queue.Push(fragment);
        else
            m_queue.PushFront(fragment); // another one would take up room that the image may lack
    }
}

void DownloadWorkers::Fetch(Fragment& fragment)
{
    // Until the image has its size, fragments are fetched one at a time: others would take up the room that it needs.
    std::unique_lock alone(m_aloneMutex);
    if (m_state.image.HasSize())
        alone.unlock();

    const auto isMissing = [&] {
        const FragmentState state = fragment.GetState();
        return !m_state.stop && (state == FragmentState::Missing || state == FragmentState::Downloading);
    };
    if (isMissing() && IsInImage(fragment)) {
        SetWritten(fragment);
        return;
    }
    while (isMissing())
        DownloadFile(fragment);
    ++m_unwrittenFiles;
    if (!alone && m_downloaded.GetSize() < MostWaiting)
        m_downloaded.Push(fragment);
    else
        Assemble(fragment);
}

void DownloadWorkers::Assemble(Fragment& fragment)
{
    const CountDown atTheEnd{m_unwrittenFiles};
    if (fragment.GetState() == FragmentState::Downloaded && !CheckHash(fragment))
        return;
    if (fragment.GetState() == FragmentState::Verified && !m_state.stop)
        WriteToDestination(fragment);
}

// The image can hold more than the progress file records: after a crash, after a failed check of the whole image, or
// when a finished download is repeated. A blank range is hashed only when the fragment is known to have been written.
bool DownloadWorkers::IsInImage(const Fragment& fragment) const
{
    if (!m_task.imageWasThere)
        return false;
    const uint64_t position = fragment.GetPosition();
    return (fragment.NeedsRecheck() || !m_state.image.IsBlankAt(position)) &&
           m_state.image.Holds(position, fragment.GetSize(), fragment.GetHash(), m_state.stop);
}

void DownloadWorkers::DownloadFile(Fragment& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::DownloadFile");
    fragment.SetState(FragmentState::Downloading);
    const std::wstring url = m_task.baseURL + EscapeFileName(fragment.GetName());
    CSimpleDownloader downloader(m_task.imageSize - std::min(fragment.GetPosition(), m_task.imageSize),
                                 fragment.GetErrorCount() == 0);
    if (downloader.DownloadFileEx(url, m_task.workingFolder, m_state.stop)) {
        fragment.SetState(FragmentState::Downloaded);
        return;
    }

    fragment.SetState(FragmentState::Missing);
    if (downloader.IsCanceled())
        return; // a stop is not an error of the fragment
    uint32_t code = 0;
    std::wstring text;
    downloader.GetLastError(code, text);
    // Fragments give their room back once they are written. On a slow disk, all tries would fail before that.
    while (MakeResult(code) == HRESULT_FROM_WIN32(ERROR_DISK_FULL) && m_unwrittenFiles > 0 && !m_state.stop)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    ProcessError(fragment, MakeResult(code), text);
}

bool DownloadWorkers::CheckHash(Fragment& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::CheckHash");
    m_state.progress.SaveWhenDue(); // not after the transfer itself, where it would delay the next one
    const std::wstring calculated = Crypto::CalculateFileHashString(GetPath(fragment), true, &m_state.stop);
    if (m_state.stop)
        return false; // the next start checks it
    const std::wstring expected = fragment.GetHash();
    LOG(DBG, fragment.GetName() << L" Calculated hash:" << calculated << L" Etalon:" << expected);
    if (calculated == expected) {
        LOG(DBG, L"Hash checked!");
        fragment.SetState(FragmentState::Verified);
        m_state.progress.SaveWhenDue();
        return true;
    }
    LOG(DBG, L"Wrong hash! Redownload!");
    fragment.SetState(FragmentState::Missing);
    ThrowIfLoginPage(GetPath(fragment));
    if (!ProcessError(fragment, ChecksumError, {}))
        m_queue.PushFront(fragment);
    return false;
}

void DownloadWorkers::WriteToDestination(Fragment& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::WriteToDestination");
    const uint64_t position = fragment.GetPosition();
    const std::wstring path = GetPath(fragment);
    LOG(DBG, L"Write from " << path << L" to position " << position << L" in file " << m_state.image.GetPath());
    m_state.image.Write(path, position);
    m_state.ClaimImage();
    SetWritten(fragment);
}

void DownloadWorkers::SetWritten(Fragment& fragment)
{
    m_writtenSize += fragment.GetSize();
    fragment.SetState(FragmentState::Written);
    fragment.SetNeedsRecheck(false);
    m_state.digest.OnWritten(fragment.GetPosition());
    m_state.progress.DeleteAfterSave(GetPath(fragment));
    if (--m_missingFragments == 0)
        m_state.wakeUp.Signal();
    else
        m_state.progress.SaveWhenDue();
}

bool DownloadWorkers::ProcessError(Fragment& fragment, const HRES& error, const std::wstring& text)
{
    TraceScope trace(DBG, L"CDownloadMaster::ProcessError");
    const std::wstring name = fragment.GetName();
    LOG(DBG, name << L" Error:" << error);

    if (error.GetCode() == TimeoutError) {
        const uint32_t timeouts = fragment.GetTimeoutCount() + 1;
        LOG(DBG, name << L" Timeouts count:" << timeouts);
        fragment.SetTimeoutCount(timeouts % TimeoutsPerError);
        if (timeouts < TimeoutsPerError)
            return false;
    }
    if (error.GetCode() == HRESULT_FROM_WIN32(ERROR_DISK_FULL))
        m_state.progress.TrySave(); // deletes the files of written fragments
    const uint32_t errors = fragment.GetErrorCount() + 1;
    LOG(DBG, name << L" Error count:" << errors);
    if (errors <= MaximumErrors) {
        fragment.SetErrorCount(errors);
        return false;
    }
    if (CastsDoubtOnList(error.GetCode()))
        m_state.listIsDoubtful = true;
    m_state.SetError(error.GetCode(), text.empty() ? FormatErrorText(error, ErrorTextDescriptionOnly) : text);
    fragment.SetState(FragmentState::GivenUp);
    return true;
}
