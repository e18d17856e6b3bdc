#include "tools/appliancedownloader/downloaderui/wizard/downloadthread.h"

#include "common/errorhandling/errorhandling.h"

#include <utility>

namespace {

constexpr std::chrono::milliseconds PollInterval(250);

} // namespace

void DownloadThread::Start(const DownloadParams& params)
{
    if (IsInProgress())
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
    if (!m_thread.joinable())
        return;
    m_job->RequestStop();
    m_thread.join();
}

void DownloadThread::Discard()
{
    Pause();
    if (GetStatus().State == DownloadState::Completed)
        return;
    ChangeStatus([](DownloadStatus& status) { status = {}; });
    if (const std::unique_ptr<DownloadJob> job = std::exchange(m_job, nullptr))
        job->Discard();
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
        switch (m_job->Run(*this, PollInterval)) {
        case DownloadOutcome::Completed:
            LOG(INFO, L"ImageName: " << m_job->GetParams().ResultPath);
            ReportState(DownloadState::Completed);
            break;
        case DownloadOutcome::Stopped:
            ReportState(DownloadState::Paused);
            break;
        case DownloadOutcome::Failed:
            ReportError(m_job->GetErrorMessage());
            break;
        }
    } catch (...) {
        ReportException(L"DownloadThread::ProcessDownload");
    }
}

void DownloadThread::OnInitialized(const DownloadParams&)
{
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

void DownloadThread::ReportError(const std::wstring& text)
{
    ChangeStatus([&](DownloadStatus& status) {
        status.Failed = true;
        status.ErrorMessage = text;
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
