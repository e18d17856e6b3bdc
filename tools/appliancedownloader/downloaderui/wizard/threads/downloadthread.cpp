#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"

#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

namespace {

constexpr std::chrono::milliseconds PollInterval(250);

} // namespace

void DownloadThread::Start(const DownloadParams& params)
{
    if (IsInProgress() || m_isDiscarding)
        return;
    if (m_thread.joinable())
        m_thread.join();
    ChangeStatus([](DownloadStatus& status) { status.Reset(DownloadState::Preparing); });
    LOG(INFO, L"FROM. Package Location: " << params.ListURL);
    LOG(INFO, L"TO. Folder: " << params.DestFolder);
    try {
        m_job = std::make_unique<DownloadJob>(params);
        m_thread = std::thread(&DownloadThread::ProcessDownload, this);
    } catch (...) {
        ReportException(L"DownloadThread::Start");
    }
}

void DownloadThread::Pause()
{
    if (m_job)
        m_job->RequestStop();
}

void DownloadThread::PauseAndWait()
{
    Pause();
    if (m_thread.joinable())
        m_thread.join();
}

void DownloadThread::Discard()
{
    if (m_isDiscarding)
        return;
    Pause();
    m_thread = std::thread(&DownloadThread::ProcessDiscard, this, std::move(m_thread));
    m_isDiscarding = true;
}

std::optional<HRES> DownloadThread::TakeDiscardResult()
{
    if (!m_discardEnded.exchange(false))
        return std::nullopt;
    PauseAndWait();
    m_isDiscarding = false;
    if (GetStatus().State != DownloadState::Completed)
        m_job.reset();
    return m_discardResult;
}

bool DownloadThread::IsInProgress() const
{
    using enum DownloadState;
    const DownloadStatus status = GetStatus();
    return !status.Failed && (status.State == Preparing || status.State == Downloading || status.State == Verifying);
}

DownloadStatus DownloadThread::GetStatus() const
{
    std::lock_guard lock(m_statusMutex);
    return m_status;
}

std::wstring DownloadThread::GetImagePath() const
{
    if (GetStatus().State != DownloadState::Completed)
        return {};
    return m_job->GetParams().DestFolder + m_job->GetParams().ResultPath;
}

void DownloadThread::ProcessDownload()
{
    TraceScope trace(INFO, L"DownloadThread::ProcessDownload");
    try {
        CWebProxy::GetInstance()->EnsureProxy();
        switch (m_job->Run(*this, PollInterval)) {
        case DownloadOutcome::Completed:
            LOG(INFO, L"ImageName: " << m_job->GetParams().ResultPath);
            ReportState(DownloadState::Completed);
            break;
        case DownloadOutcome::Stopped:
            ReportState(DownloadState::Paused);
            break;
        case DownloadOutcome::Failed:
            ReportError(m_job->GetErrorMessage(), m_job->HasNetworkFailed());
            break;
        }
    } catch (...) {
        ReportException(L"DownloadThread::ProcessDownload");
    }
}

void DownloadThread::ProcessDiscard(std::thread download)
{
    if (download.joinable())
        download.join();
    m_discardResult = S_OK;
    try {
        if (GetStatus().State != DownloadState::Completed) {
            ChangeStatus([](DownloadStatus& status) { status = {}; });
            if (m_job)
                m_job->Discard();
        }
    } catch (...) {
        m_discardResult = ReportCurrentException();
        LogFailed(L"DownloadThread::ProcessDiscard", m_discardResult);
    }
    m_discardEnded = true;
    m_onChange();
}

void DownloadThread::OnInitialized(const DownloadParams&)
{
    m_job->Remember(); // closing the window offers to resume later, also while the list is being fetched
    ReportState(DownloadState::Downloading);
}

void DownloadThread::OnStarted(uint64_t imageSize)
{
    ChangeStatus([&](DownloadStatus& status) { status.TotalSize = imageSize; });
}

void DownloadThread::OnProgress(uint64_t downloadedSize, bool allWritten)
{
    if (downloadedSize == GetStatus().DownloadedSize)
        return;
    LOG(DBG, L"Downloaded size: " << downloadedSize);
    ChangeStatus([&](DownloadStatus& status) {
        status.State = allWritten ? DownloadState::Verifying : DownloadState::Downloading;
        status.DownloadedSize = downloadedSize;
    });
}

void DownloadThread::ReportException(const wchar_t* operation)
{
    LogCurrentException(operation);
    ReportError(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
}

void DownloadThread::ReportError(const std::wstring& text, bool networkFailed)
{
    ChangeStatus([&](DownloadStatus& status) {
        status.Failed = true;
        status.ErrorMessage = text;
        status.NetworkFailed = networkFailed;
    });
}

void DownloadThread::ReportState(DownloadState state)
{
    ChangeStatus([&](DownloadStatus& status) { status.State = state; });
}

void DownloadThread::ChangeStatus(const std::function<void(DownloadStatus&)>& change)
{
    {
        std::lock_guard lock(m_statusMutex);
        change(m_status);
    }
    m_onChange();
}
