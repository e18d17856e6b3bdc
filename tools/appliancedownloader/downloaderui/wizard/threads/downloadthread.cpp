#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"

#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

namespace {

constexpr std::chrono::milliseconds PollInterval(250);

bool IsRunning(const DownloadStatus& status)
{
    using enum DownloadState;
    return !status.Failed && (status.State == Preparing || status.State == Downloading || status.State == Verifying);
}

} // namespace

void DownloadThread::Start(const DownloadParams& params)
{
    if (IsInProgress() || IsDiscarding())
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
        PostException(L"CDownloadManagerWnd::on_start_download");
    }
}

void DownloadThread::Pause()
{
    if (m_job)
        m_job->RequestStop();
}

bool DownloadThread::IsSaving() const
{
    return !IsDiscarding() && IsRunning(GetStatus());
}

void DownloadThread::PauseAndWait()
{
    Pause();
    if (m_thread.joinable())
        m_thread.join();
}

void DownloadThread::Discard(const wchar_t* operation, bool reportFailure)
{
    if (IsDiscarding())
        return;
    Pause();
    std::promise<HRES> result;
    m_discard = result.get_future();
    m_thread = std::thread([=, this, download = std::move(m_thread), result = std::move(result)]() mutable {
        if (download.joinable())
            download.join();
        const HRES removed = RemoveDownload(operation);
        result.set_value(reportFailure ? removed : S_OK);
        m_onChange();
    });
}

std::optional<HRES> DownloadThread::TakeDiscardResult()
{
    if (!IsDiscarding() || m_discard.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return std::nullopt;
    PauseAndWait();
    if (GetStatus().State != DownloadState::Completed)
        m_job.reset();
    return m_discard.get();
}

bool DownloadThread::IsInProgress() const
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::IsDownloadInProgress");
    return IsRunning(GetStatus());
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
    TraceScope trace(INFO, L"CDownloadManagerWnd::ProcessDownload");
    try {
        CWebProxy::GetInstance()->EnsureProxy();
        switch (m_job->Run(*this, PollInterval)) {
        case DownloadOutcome::Completed:
            LOG(INFO, L"ImageName: " << m_job->GetParams().ResultPath);
            PostState(DownloadState::Completed);
            break;
        case DownloadOutcome::Stopped:
            PostState(DownloadState::Paused);
            break;
        case DownloadOutcome::Failed:
            PostError(m_job->GetErrorMessage(), m_job->HasNetworkFailed());
            break;
        }
    } catch (...) {
        PostException(L"CDownloadManagerWnd::ProcessDownload");
    }
}

HRES DownloadThread::RemoveDownload(const wchar_t* operation)
{
    if (GetStatus().State == DownloadState::Completed)
        return S_OK;
    ChangeStatus([](DownloadStatus& status) { status = {}; });
    try {
        if (m_job)
            DiscardDownload(m_job->GetParams());
        return S_OK;
    } catch (...) {
        const HRES failure = ReportCurrentException();
        LogFailed(operation, failure);
        return failure;
    }
}

void DownloadThread::OnInitialized(const DownloadParams&)
{
    m_job->Remember(); // closing the window offers to resume later, also while the list is being fetched
    PostState(DownloadState::Downloading);
}

void DownloadThread::OnStarted(uint64_t imageSize)
{
    ChangeStatus([&](DownloadStatus& status) { status.TotalSize = imageSize; });
}

void DownloadThread::OnProgress(uint64_t downloadedSize, bool allWritten)
{
    if (downloadedSize == GetStatus().DownloadedSize)
        return;
    const DownloadState state = allWritten ? DownloadState::Verifying : DownloadState::Downloading;
    TraceScope trace(DBG, L"fnPostStateAndSize: " + std::to_wstring(int(state)));
    LOG(DBG, L"Downloaded size: " << downloadedSize);
    ChangeStatus([&](DownloadStatus& status) {
        status.State = state;
        status.DownloadedSize = downloadedSize;
    });
}

void DownloadThread::PostException(const wchar_t* operation)
{
    LogCurrentException(operation);
    PostError(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
}

void DownloadThread::PostError(const std::wstring& text, bool networkFailed)
{
    TraceScope trace(DBG, L"fnPostError: " + text);
    ChangeStatus([&](DownloadStatus& status) {
        status.Failed = true;
        status.ErrorMessage = text;
        status.NetworkFailed = networkFailed;
    });
}

void DownloadThread::PostState(DownloadState state)
{
    TraceScope trace(DBG, L"fnPostState: " + std::to_wstring(int(state)));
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
