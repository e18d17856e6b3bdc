#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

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
        if (DownloadAndCheck(observer, pollInterval)) {
            m_params.ResultPath = m_engine->GetImageName();
            m_params.HasArrived = false; // nothing is unfinished any more
            m_engine->Cancel(true);
            return DownloadOutcome::Completed;
        }
    } catch (...) {
        ShutDown();
        throw;
    }
    const bool stopped = m_engine->IsStopRequested();
    ShutDown();
    return stopped ? DownloadOutcome::Stopped : DownloadOutcome::Failed;
}

bool DownloadJob::DownloadAndCheck(DownloadObserver& observer, std::chrono::milliseconds pollInterval)
{
    m_engine->Initialize(GetBaseURL(), m_params.ListURL, m_params.DestFolder, m_params.Mode, m_params.HasArrived);
    m_params.DestFolder = m_engine->GetDestFolder();
    m_params.ListURL = m_engine->GetListURL();
    m_params.ResultPath.clear();
    observer.OnInitialized(m_params);

    CWebProxy::GetInstance()->InitProxy();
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

void DownloadJob::ShutDown()
{
    m_engine->Shutdown();
    if (m_engine->HasError()) {
        HRESULT code = S_OK;
        std::wstring text;
        m_engine->GetError(code, text);
        m_errorMessage = FormatErrorLine(code, text);
        m_networkFailed = IsNetworkError(code);
        m_engine->ResetErrors();
    }
    m_params.HasArrived = m_engine->HasArrived().value_or(m_params.HasArrived);
    m_engine->CloseFiles();
}

void DownloadJob::RequestStop()
{
    m_engine->RequestStop();
}

void DownloadJob::Remember()
{
    m_engine->RememberDownload();
}

std::optional<DownloadParams> FindPausedDownload()
{
    Package progress;
    if (!CDownloadMaster::IsPaused(progress, DownloadNames::FromResources()))
        return std::nullopt;
    return DownloadParams{.ResultPath = progress.HasList() ? progress.GetImageName() : std::wstring(),
                          .DestFolder = progress.GetDestFolder(),
                          .ListURL = progress.GetListURL(),
                          .PackageGUID = {},
                          .Mode = progress.GetMode(),
                          .HasArrived = progress.HasArrived()};
}

void RememberDownload(const DownloadParams& params)
{
    if (!CDownloadMaster::Register(params.DestFolder, DownloadNames::FromResources()))
        ThrowLastError();
}

void DiscardDownload(const DownloadParams& params)
{
    CDownloadMaster engine(1, DownloadNames::FromResources());
    engine.Initialize(GetBaseURL(), params.ListURL, params.DestFolder, params.Mode, params.HasArrived);
    engine.Cancel(false);
}
