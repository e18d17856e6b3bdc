#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

namespace {

uint8_t GetThreadCount()
{
    constexpr uint32_t DefaultThreadCount = 3;
    return uint8_t(GetGlobalSettingNumber(L"WebConfig", L"ThreadCount", DefaultThreadCount));
}

} // namespace

DownloadJob::DownloadJob(DownloadParams params)
    : m_params(std::move(params))
    , m_engine(std::make_unique<CDownloadMaster>(GetThreadCount(), DownloadNames::FromResources()))
{
}

DownloadJob::~DownloadJob() = default;

DownloadOutcome DownloadJob::Run(DownloadObserver& observer, std::chrono::milliseconds pollInterval)
{
    try {
        m_imageIsChecked = DownloadAndCheck(observer, pollInterval);
    } catch (...) {
        ShutDownAndTakeError();
        throw;
    }
    if (m_imageIsChecked) {
        m_params.ResultPath = m_engine->GetImageName();
        m_engine->Cancel(true);
        return DownloadOutcome::Completed;
    }
    const bool stopped = m_engine->IsStopRequested();
    ShutDownAndTakeError();
    return stopped ? DownloadOutcome::Stopped : DownloadOutcome::Failed;
}

bool DownloadJob::DownloadAndCheck(DownloadObserver& observer, std::chrono::milliseconds pollInterval)
{
    m_engine->Initialize(GetBaseURL(), m_params.ListURL, m_params.DestFolder, m_params.Mode);
    m_params.DestFolder = m_engine->GetDestFolder();
    m_params.ListURL = m_engine->GetListURL();
    m_params.ResultPath.clear();
    observer.OnInitialized(m_params);

    if (!m_engine->StartDownload())
        return false;
    observer.OnStarted(m_engine->GetImageSize());

    for (;;) {
        const bool allWritten = m_engine->IsDownloadCompleted();
        observer.OnProgress(m_engine->GetDownloadedSize(), allWritten);
        if (IsInterrupted())
            return false;
        if (allWritten)
            break;
        m_engine->WaitForNews(pollInterval);
    }

    m_engine->StartCheckResult();
    while (!m_engine->IsResultChecked() && !IsInterrupted())
        m_engine->WaitForNews(pollInterval);
    return m_engine->IsResultChecked() && !m_engine->HasError();
}

bool DownloadJob::IsInterrupted() const
{
    return m_engine->IsStopRequested() || m_engine->HasError();
}

void DownloadJob::ShutDownAndTakeError()
{
    m_engine->Shutdown();
    if (!m_engine->HasError())
        return;
    HRESULT code = S_OK;
    std::wstring text;
    m_engine->GetError(code, text);
    m_errorMessage = FormatErrorLine(code, text);
    m_networkFailed = IsNetworkError(code);
    m_engine->ResetErrors();
}

void DownloadJob::RequestStop()
{
    m_engine->RequestStop();
}

void DownloadJob::Remember()
{
    m_engine->RememberDownload();
}

void DownloadJob::Discard()
{
    m_engine->Cancel(m_imageIsChecked);
}

std::optional<DownloadParams> FindPausedDownload()
{
    try {
        Package progress;
        if (CDownloadMaster::IsPaused(progress, DownloadNames::FromResources()) && progress)
            return DownloadParams{.ResultPath = progress.HasList() ? progress.GetImageName() : std::wstring(),
                                  .DestFolder = progress.GetDestFolder(),
                                  .ListURL = progress.GetListURL(),
                                  .PackageGUID = {},
                                  .Mode = progress.GetMode()};
    } catch (const HRX& error) {
        LogFailed(L"FindPausedDownload", error);
    }
    return std::nullopt;
}
