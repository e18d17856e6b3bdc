// What the worker threads of the engine do with a fragment.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/url.h"
#include "tools/appliancedownloader/common/cryptohash.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

namespace {

constexpr uint32_t MaximumErrors = 10;
constexpr uint32_t TimeoutsPerError = 5; // a slow line is no broken one
constexpr HRESULT TimeoutError = HRESULT_FROM_WIN32(ERROR_WINHTTP_TIMEOUT);

// People know the status of a refused request by its number; everything else becomes an HRESULT.
HRES ResultFromTransfer(uint32_t code)
{
    constexpr uint32_t StatusCodes = 1000;
    return code < StatusCodes ? HRES(MakeResult(code)) : HRES(DWORD(code));
}

// A fragment that is gone or has another digest than the list says.
bool CastsDoubtOnList(HRESULT error)
{
    constexpr HRESULT NotFound = MakeResult(404);
    constexpr HRESULT Gone = MakeResult(410);
    return error == NotFound || error == Gone || error == HRESULT_FROM_WIN32(ERROR_DATA_CHECKSUM_ERROR);
}

} // namespace

void CDownloadMaster::ProcessThread(const std::shared_ptr<FragmentQueue>& queue)
{
    TraceScope trace(DBG, L"CDownloadMaster::ProcessThread");
    HVNodePtr fragment;
    while (queue->Pop(fragment)) {
        try {
            ProcessFragment(fragment, *queue);
        } catch (...) {
            // The error itself could not be counted. The front end ends the run.
            const HRES error = ReportCurrentException();
            LogFailed(L"CDownloadMaster::ProcessThread", error);
            SetError(error);
        }
        fragment.Release();
    }
    LOG(DBG3, L"Terminate processing");
}

void CDownloadMaster::ProcessFragment(HVNodePtr& fragment, FragmentQueue& queue)
{
    HRES error;
    try {
        bool goOn = true;
        while (goOn && !m_stop) {
            const FragmentState state = GetFragmentState(fragment);
            LOG(DBG3, L"State=" << int32_t(state));
            switch (state) {
            case FragmentState::GivenUp:
                ThrowHR(E_UNEXPECTED);
            case FragmentState::Missing:
            case FragmentState::Downloading:
                if (IsInImage(fragment))
                    SetWritten(fragment);
                else
                    goOn = DownloadFile(fragment);
                break;
            case FragmentState::Downloaded:
                goOn = CheckHash(fragment);
                break;
            case FragmentState::Verified:
                WriteToDestination(fragment);
                break;
            case FragmentState::Written:
                goOn = false;
                break;
            }
        }
        return;
    } catch (...) {
        error = ReportCurrentException();
    }
    LogFailed(L"CDownloadMaster::ProcessThread", error);
    if (ProcessError(fragment, error, {}))
        return;
    if (!FileExists(GetFragmentPath(fragment)))
        SetFragmentState(fragment, FragmentState::Missing);
    queue.Push(fragment);
}

// The image may know more than the progress file: after a crash, a list that was fetched again, or a download that was
// complete already.
bool CDownloadMaster::IsInImage(const HVNodePtr& fragment) const
{
    return m_imageWasThere &&
           m_image.Holds(fragment.GetULongLongAttribute(L"FilePos"), fragment.GetULongLongAttribute(L"Size"),
                         fragment.GetStringAttribute(L"Hash"), m_stop);
}

bool CDownloadMaster::DownloadFile(HVNodePtr& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::DownloadFile");
    SetFragmentState(fragment, FragmentState::Downloading);
    const std::wstring url = EscapeUrlText(m_fragmentBaseURL + fragment.GetStringAttribute(L"Name"));
    const uint64_t position = fragment.GetULongLongAttribute(L"FilePos");
    CSimpleDownloader downloader(GetImageSize() - std::min(position, GetImageSize()));
    if (downloader.DownloadFileEx(url, m_workingFolder, m_stop)) {
        SetFragmentState(fragment, FragmentState::Downloaded);
        m_progress.SaveWhenDue();
        return true;
    }

    uint32_t code = 0;
    std::wstring text;
    downloader.GetLastError(code, text);
    SetFragmentState(fragment, FragmentState::Missing);
    return !ProcessError(fragment, ResultFromTransfer(code), text);
}

bool CDownloadMaster::CheckHash(HVNodePtr& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::CheckHash");
    const std::wstring calculated = Crypto::CalculateFileHashString(GetFragmentPath(fragment), true, &m_stop);
    if (m_stop)
        return true; // the next start checks it
    const std::wstring expected = fragment.GetStringAttribute(L"Hash");
    LOG(DBG, fragment.GetStringAttribute(L"Name") << L" Calculated hash:" << calculated << L" Etalon:" << expected);
    if (calculated == expected) {
        LOG(DBG, L"Hash checked!");
        SetFragmentState(fragment, FragmentState::Verified);
        m_progress.SaveWhenDue();
        return true;
    }
    LOG(DBG, L"Wrong hash! Redownload!");
    SetFragmentState(fragment, FragmentState::Missing);
    return !ProcessError(fragment, HRES(HRESULT_FROM_WIN32(ERROR_DATA_CHECKSUM_ERROR)), {});
}

void CDownloadMaster::WriteToDestination(HVNodePtr& fragment)
{
    TraceScope trace(DBG, L"CDownloadMaster::WriteToDestination");
    const uint64_t position = fragment.GetULongLongAttribute(L"FilePos");
    const std::wstring path = GetFragmentPath(fragment);
    LOG(DBG, L"Write from " << path << L" to position " << position << L" in file " << GetImagePath());
    m_image.Write(path, position);
    SetWritten(fragment);
}

void CDownloadMaster::SetWritten(HVNodePtr& fragment)
{
    SetFragmentState(fragment, FragmentState::Written);
    m_digest.OnWritten(fragment.GetULongLongAttribute(L"FilePos"));
    m_progress.DeleteAfterSave(GetFragmentPath(fragment));
    if (--m_missingFragments == 0)
        TellNews();
    else
        m_progress.SaveWhenDue();
}

bool CDownloadMaster::ProcessError(HVNodePtr& fragment, const HRES& error, const std::wstring& text)
{
    TraceScope trace(DBG, L"CDownloadMaster::ProcessError");
    const std::wstring name = fragment.GetStringAttribute(L"Name");
    LOG(DBG, name << L" Error:" << error);

    if (error.GetCode() == TimeoutError) {
        const uint32_t timeouts = fragment.GetULongAttributeOr(L"TimeoutsCount", 0) + 1;
        LOG(DBG, name << L" Timeouts count:" << timeouts);
        fragment.SetULongAttribute(L"TimeoutsCount", timeouts % TimeoutsPerError);
        if (timeouts < TimeoutsPerError)
            return false;
    }
    if (error.GetCode() == HRESULT_FROM_WIN32(ERROR_DISK_FULL))
        m_progress.TrySave(); // lets go of the files of fragments that stand in the image
    const uint32_t errors = fragment.GetULongAttributeOr(L"ErrorsCount", 0) + 1;
    LOG(DBG, name << L" Error count:" << errors);
    if (errors <= MaximumErrors) {
        fragment.SetULongAttribute(L"ErrorsCount", errors);
        return false;
    }
    if (CastsDoubtOnList(error.GetCode()))
        m_listIsDoubtful = true;
    SetError(error.GetCode(), text.empty() ? FormatErrorText(error, ErrorTextDescriptionOnly) : text);
    SetFragmentState(fragment, FragmentState::GivenUp);
    return true;
}

std::wstring CDownloadMaster::GetFragmentPath(const HVNodePtr& fragment) const
{
    return m_workingFolder + fragment.GetStringAttribute(L"Name");
}
