#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"

#include <utility>

namespace {

constexpr std::chrono::milliseconds PollInterval(250);

bool IsRunning(const DownloadStatus& status)
{
    using enum DownloadState;
    return !status.Failed && (status.State == Preparing || status.State == Downloading || status.State == Verifying);
}

std::wstring LogAndDescribe(const wchar_t* operation)
{
    LogCurrentException(operation);
    return CurrentExceptionText().Format(ErrorTextDescriptionOnly);
}

} // namespace

// --- What may happen next

DownloadEnd DownloadThread::GetEndOnStop() const
{
    const DownloadStatus status = GetStatus();
    if (status.Failed)
        return m_params.HasArrived ? DownloadEnd::Ask : DownloadEnd::Remove;
    return IsRunning(status) ? DownloadEnd::Ask : DownloadEnd::None;
}

DownloadEnd DownloadThread::GetEndOnClose() const
{
    const DownloadEnd end = GetStatus().State == DownloadState::Paused ? DownloadEnd::Keep : GetEndOnStop();
    return end == DownloadEnd::Remove && m_wasLeft ? DownloadEnd::Keep : end;
}

bool DownloadThread::IsBusy() const
{
    const DownloadStatus status = GetStatus();
    return IsRunning(status) || status.State == DownloadState::Ending;
}

DownloadStatus DownloadThread::GetStatus() const
{
    std::lock_guard lock(m_mutex);
    return m_status;
}

std::wstring DownloadThread::GetImagePath() const
{
    return m_params.DestFolder + m_params.ResultPath;
}

// --- The owner's orders

void DownloadThread::Choose(const DownloadParams& params, bool wasLeft)
{
    m_params = params;
    m_params.HasArrived = wasLeft && params.HasArrived; // the record may come from a download that was given up
    m_wasLeft = m_hasFolder = wasLeft;
}

void DownloadThread::Start()
{
    if (IsBusy())
        return;
    ChangeStatus([](DownloadStatus& status) { status.Reset(DownloadState::Preparing); });
    LOG(INFO, L"FROM. Package Location: " << m_params.ListURL);
    LOG(INFO, L"TO. Folder: " << m_params.DestFolder);
    try {
        m_job.emplace(m_params);
        m_thread = std::jthread([this](const std::stop_token& stop) { ProcessDownload(stop); });
    } catch (...) {
        PostError(LogAndDescribe(L"CDownloadManagerWnd::on_start_download"), false);
    }
}

void DownloadThread::Pause()
{
    m_thread.request_stop();
}

void DownloadThread::PauseAndWait()
{
    m_thread = {};
}

void DownloadThread::End(DownloadEnd end, const wchar_t* operation)
{
    Pause();
    ChangeStatus([](DownloadStatus& status) { status.Reset(DownloadState::Ending); });
    m_thread = std::jthread([=, this, attempt = std::move(m_thread)]() mutable {
        attempt = {}; // waits for it
        const HRES result = KeepOrRemove(end, operation);
        {
            std::lock_guard lock(m_mutex);
            if (m_outcome == DownloadOutcome::Completed)
                m_status.State = DownloadState::Completed;
            else if (end == DownloadEnd::Keep)
                m_status.State = DownloadState::Paused;
            else
                m_status = {};
            m_endResult = result;
        }
        m_onChange();
    });
}

std::optional<HRES> DownloadThread::TakeEndResult()
{
    std::lock_guard lock(m_mutex);
    return std::exchange(m_endResult, std::nullopt);
}

// --- The background

void DownloadThread::ProcessDownload(const std::stop_token& stop)
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::ProcessDownload");
    std::wstring error;
    m_outcome = DownloadOutcome::Failed;
    try {
        const std::stop_callback requestStop(stop, [this] { m_job->RequestStop(); });
        m_outcome = m_job->Run(*this, PollInterval);
        error = m_job->GetErrorMessage();
    } catch (...) {
        error = LogAndDescribe(L"CDownloadManagerWnd::ProcessDownload");
    }
    const bool networkFailed = m_job->HasNetworkFailed();
    m_params = m_job->GetParams();
    m_job.reset();

    switch (m_outcome) {
    case DownloadOutcome::Completed:
        LOG(INFO, L"ImageName: " << m_params.ResultPath);
        PostState(DownloadState::Completed);
        break;
    case DownloadOutcome::Stopped:
        PostState(DownloadState::Paused);
        break;
    case DownloadOutcome::Failed:
        PostError(error, networkFailed);
        break;
    }
}

HRES DownloadThread::KeepOrRemove(DownloadEnd end, const wchar_t* operation)
{
    // Without a folder there is nothing to remove. Remembering it would forget another download.
    if (m_outcome == DownloadOutcome::Completed || !m_hasFolder)
        return S_OK;
    try {
        if (end == DownloadEnd::Keep) {
            RememberDownload(m_params);
        } else {
            DiscardDownload(m_params);
            m_params.HasArrived = false;
        }
        return S_OK;
    } catch (...) {
        const HRES failure = ReportCurrentException();
        LogFailed(operation, failure);
        return failure;
    }
}

void DownloadThread::OnInitialized(const DownloadParams&)
{
    m_hasFolder = true;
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

void DownloadThread::PostState(DownloadState state)
{
    TraceScope trace(DBG, L"fnPostState: " + std::to_wstring(int(state)));
    ChangeStatus([&](DownloadStatus& status) { status.State = state; });
}

void DownloadThread::PostError(const std::wstring& text, bool networkFailed)
{
    TraceScope trace(DBG, L"fnPostError: " + text);
    ChangeStatus([&](DownloadStatus& status) {
        status.Failed = true;
        status.ErrorMessage = text;
        status.NetworkFailed = networkFailed;
        status.CanRetry = m_params.HasArrived || status.State == DownloadState::Downloading;
    });
}

// After the user's answer the state remains Ending until the answer is carried out.
void DownloadThread::ChangeStatus(const std::function<void(DownloadStatus&)>& change)
{
    {
        std::lock_guard lock(m_mutex);
        if (m_status.State == DownloadState::Ending)
            return;
        change(m_status);
    }
    m_onChange();
}
