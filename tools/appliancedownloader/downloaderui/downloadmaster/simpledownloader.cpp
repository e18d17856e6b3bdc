#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "platform/text.h"
#include "platform/url.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/filerequest.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/memorygrowthguard.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/plainfilename.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <pplx/threadpool.h>

namespace {

constexpr int MaxRedirects = 10;
constexpr std::chrono::milliseconds PollInterval(50);
constexpr std::chrono::milliseconds LogInterval(500);

std::wstring MakeTargetPath(std::wstring folder, const std::wstring& url)
{
    const std::wstring name = UnescapeUrlText(GetFileName(url));
    if (!IsPlainFileName(name))
        ThrowHR(E_INVALIDARG);
    AppendTrailingSeparator(folder);
    return folder + name;
}

} // namespace

struct CSimpleDownloader::Cancellation {
    // Cancels on the library's own thread. Another thread could close the socket while the library starts a read.
    void Post() const
    {
        InitializeTransferThread();
        crossplat::threadpool::shared_instance().service().post([copy = source] { copy.cancel(); });
    }

    pplx::cancellation_token_source source;
    std::atomic<bool> requested = false;
};

CSimpleDownloader::CSimpleDownloader(uint64_t maximumSize, bool isFirstTry)
    : m_maximumSize(maximumSize)
    , m_isFirstTry(isFirstTry)
    , m_cancellation(std::make_unique<Cancellation>())
{
}

CSimpleDownloader::~CSimpleDownloader() = default;

bool CSimpleDownloader::DownloadFile(const std::wstring& url, const std::wstring& folder,
                                     const ProgressCallback& progress)
{
    TraceScope trace(DBG, L"CSimpleDownloader::DownloadFile");
    State idle = State::Idle;
    if (!m_state.compare_exchange_strong(idle, State::Running))
        ThrowHR(HRESULT_FROM_WIN32(ERROR_NOT_SUPPORTED));

    try {
        m_targetPath = MakeTargetPath(folder, url);
        Transfer(url, progress);
        m_state = State::Completed;
        return true;
    } catch (...) {
        RecordFailure();
        m_state = m_cancellation->requested ? State::Cancelled : State::Failed;
        m_cancellation->Post(); // the body may still be coming in
        return false;
    }
}

bool CSimpleDownloader::DownloadFileEx(const std::wstring& url, const std::wstring& folder,
                                       const std::atomic<bool>& stop)
{
    return DownloadFile(url, folder, [this, &stop](uint64_t, uint64_t) {
        if (stop)
            Cancel();
    });
}

void CSimpleDownloader::Cancel()
{
    LOG(DBG, L"Canceling");
    m_cancellation->requested = true;
    m_cancellation->Post();
}

bool CSimpleDownloader::IsCanceled() const
{
    return m_state == State::Cancelled;
}

bool CSimpleDownloader::AreTransfersLeft()
{
    return FileRequest::GetCount() != 0;
}

void CSimpleDownloader::GetLastError(uint32_t& code, std::wstring& text) const
{
    code = m_lastError;
    text = m_lastErrorText;
}

void CSimpleDownloader::Transfer(const std::wstring& url, const ProgressCallback& progress)
{
    LOG(DBG, L"URL:" << HideLogin(url));
    web::uri address = GetRequestAddress(url);
    for (int redirects = 0; redirects <= MaxRedirects; ++redirects) {
        std::wstring proxy;
        const auto client = GetHttpClient(
            address, [&] { ReportProgress(progress, 0, 0); }, &proxy);
        const auto request = std::make_shared<FileRequest>(address, m_targetPath, m_maximumSize);
        request->Send(*client, proxy, m_cancellation->source.get_token());
        try {
            WaitFor(*request, progress);
        } catch (const HttpStatusError&) {
            request->Abandon();
            throw; // the server responds, so the client and its connections stay
        } catch (const HRX& error) {
            request->Abandon();
            if (!m_isFirstTry || error.GetCode() != HRESULT_FROM_WIN32(ERROR_WINHTTP_CONNECTION_ERROR))
                ForgetHttpClient(client);
            throw;
        } catch (...) {
            request->Abandon();
            ForgetHttpClient(client);
            throw;
        }
        if (request->GetRedirect().is_empty())
            return;
        address = request->GetRedirect();
    }
    ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_REDIRECT_FAILED));
}

void CSimpleDownloader::WaitFor(FileRequest& request, const ProgressCallback& progress)
{
    MemoryGrowthGuard memory;
    bool hasEndlessHeaders = false;
    auto lastLogLine = std::chrono::steady_clock::now();
    for (;;) {
        const bool ended = request.Receive(PollInterval);
        if (const auto now = std::chrono::steady_clock::now(); ended || now - lastLogLine >= LogInterval) {
            LogProgress(request.GetWritten(), request.GetContentLength());
            lastLogLine = now;
        }
        ReportProgress(progress, request.GetWritten(), request.GetContentLength());
        if (ended && hasEndlessHeaders)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE));
        if (ended)
            return FinalizeDownloadTask(request);
        if (!hasEndlessHeaders && !request.HasHeaders() && memory.IsLimitExceeded()) {
            hasEndlessHeaders = true;
            m_cancellation->Post(); // the loop goes on until the library has let go of the memory
        }
    }
}

void CSimpleDownloader::ReportProgress(const ProgressCallback& progress, uint64_t completed, uint64_t total) const
{
    if (progress)
        progress(completed, total);
    if (m_cancellation->requested)
        throw pplx::task_canceled();
}

void CSimpleDownloader::FinalizeDownloadTask(FileRequest& request) const
{
    TraceScope trace(DBG, L"CSimpleDownloader::FinalizeDownloadTask");
    request.ThrowIfFailed();
    if (request.GetRedirect().is_empty())
        LOG(DBG, L"Download completed for '" << m_targetPath << L"' (filesize=" << request.GetWritten() << L")");
}

void CSimpleDownloader::LogProgress(uint64_t completed, uint64_t total) const
{
    LOG(DBG, L"Progress for '" << GetFileName(m_targetPath) << L"': " << (total == 0 ? 0 : completed * 100 / total)
                               << L"% Filesize:" << total << L" Completed:" << completed);
}

// Records the current exception as a code and a text for the user. Call it only inside a catch block.
void CSimpleDownloader::RecordFailure()
{
    try {
        throw;
    } catch (const HttpStatusError& error) {
        const std::wstring sender =
            error.proxy.empty() ? L"" : L" (sent by the site or the proxy " + error.proxy + L")";
        SetLastError(error.status,
                     (error.reason.empty() ? L"The server refused the request" : WideFromUtf8(error.reason)) + sender);
    } catch (const pplx::task_canceled&) {
        SetLastError(uint32_t(E_ABORT), LookupErrorMessage(E_ABORT));
    } catch (const HRX& error) {
        SetLastError(uint32_t(error.GetCode()), FormatErrorText(error, ErrorTextDescriptionOnly));
    } catch (const std::exception& error) {
        SetLastError(uint32_t(E_FAIL), WideFromUtf8(error.what()));
    } catch (...) {
        SetLastError(uint32_t(E_FAIL), LookupErrorMessage(E_FAIL));
    }
}

void CSimpleDownloader::SetLastError(uint32_t code, const std::wstring& text)
{
    m_lastError = code;
    m_lastErrorText = text;
    if (m_cancellation->requested)
        LOG(WARN, L"CSimpleDownloader::FinalizeDownloadTask failed: The call is canceled");
    else
        LOG(ERR, L"CSimpleDownloader::FinalizeDownloadTask failed: Error code:" << code << L" : " << text);
}
