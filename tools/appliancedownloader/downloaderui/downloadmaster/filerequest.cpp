#include "tools/appliancedownloader/downloaderui/downloadmaster/filerequest.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <cpprest/streams.h>

#include <utility>

using web::http::http_request;
using web::http::http_response;
using web::http::status_codes;

namespace {

constexpr uint64_t MaximumRedirectBody = 1 << 20;
constexpr size_t MaximumHeaderSize = 64 << 10;

bool IsRedirect(const http_response& response)
{
    switch (response.status_code()) {
    case status_codes::MovedPermanently:
    case status_codes::Found:
    case status_codes::SeeOther:
    case status_codes::TemporaryRedirect:
    case status_codes::PermanentRedirect:
        return response.headers().has("Location");
    default:
        return false;
    }
}

size_t GetHeaderSize(const http_response& response)
{
    size_t size = response.reason_phrase().size();
    for (const auto& [name, value] : response.headers())
        size += name.size() + value.size();
    return size;
}

std::atomic<int> count = 0;
std::atomic<int> chunkedCount = 0;

// A link in the file's place is never followed.
HANDLE CreateNewFile(const std::wstring& path)
{
    return CreateFileW(path.c_str(), GENERIC_WRITE, FILE_SHARE_WRITE, CREATE_NEW, FILE_ATTRIBUTE_NORMAL);
}

// The library's thread may be the one that destroys the request. It must not share an exception with the handler,
// because the thread sanitizer cannot see an exception's reference count.
void RethrowAndClear(std::exception_ptr& failure)
{
    if (failure)
        std::rethrow_exception(std::exchange(failure, nullptr));
}

} // namespace

FileRequest::FileRequest(web::uri address, std::wstring targetPath, uint64_t maximumSize)
    : m_address(std::move(address))
    , m_targetPath(std::move(targetPath))
    , m_room(maximumSize)
{
    ++count;
}

FileRequest::~FileRequest()
{
    if (m_isChunked)
        --chunkedCount;
    --count;
}

int FileRequest::GetCount()
{
    return count;
}

bool FileRequest::IsAnyBodyChunked()
{
    return chunkedCount != 0;
}

void FileRequest::Send(web::http::client::http_client& client, const std::wstring& proxy,
                       const pplx::cancellation_token& cancellation)
{
    TraceScope trace(DBG, L"CSimpleDownloader::StartDownloadTask");
    http_request request(web::http::methods::GET);
    request.set_request_uri(m_address.resource());
    // The library itself would send an IPv6 address without brackets. Over https it compares this header with the
    // certificate, so there it must make the header. A client that has an address in place of the name gets the name.
    if (m_address.scheme() == "http")
        request.headers().add("Host", m_address.host() +
                                          (m_address.is_port_default() ? "" : ":" + std::to_string(m_address.port())));
    else if (client.base_uri().host() != WithoutBrackets(m_address).host())
        request.headers().add("Host", m_address.host());
    LOG(DBG, L"Request:GET " << m_address.to_string());
    request.set_response_stream(concurrency::streams::ostream(concurrency::streams::streambuf<uint8_t>(m_body)));

    m_proxy = proxy;
    const auto self = shared_from_this();
    client.request(request, cancellation)
        .then([self](const pplx::task<http_response>& headers) {
            const http_response response = headers.get();
            self->OnHeaders(response);
            return response.content_ready();
        })
        .then([self](const pplx::task<http_response>& outcome) { self->OnEnd(outcome); });
}

void FileRequest::OnHeaders(const http_response& response)
{
    m_response = response;
    m_isChunked = response.headers().has("Transfer-Encoding");
    if (m_isChunked)
        ++chunkedCount;
    m_hasHeaders = true;
    m_body->Begin();
}

void FileRequest::OnEnd(const pplx::task<http_response>& outcome)
{
    try {
        outcome.get();
    } catch (const web::http::http_exception& error) {
        m_transportFailure = std::make_exception_ptr(error); // a copy: the library keeps the original
    } catch (...) {
        m_transportFailure = std::current_exception();
    }
    m_body->End();
}

bool FileRequest::Receive(std::chrono::milliseconds timeout)
{
    const bool ended = m_body->Wait(timeout);
    try {
        if (m_hasHeaders) {
            if (!std::exchange(m_isChecked, true))
                CheckResponse();
            m_body->Read([this](BodyPipe::Bytes bytes) { Write(bytes); });
        }
        if (ended)
            Finish();
        return ended;
    } catch (...) {
        m_failure = std::current_exception();
        return true;
    }
}

void FileRequest::ThrowIfFailed()
{
    RethrowAndClear(m_failure);
}

void FileRequest::Abandon()
{
    m_body->Abandon();
    if (m_file)
        DeleteFileW(m_targetPath.c_str());
    m_file.reset();
}

void FileRequest::CheckResponse()
{
    LOG(DBG, L"Response status code:" << m_response.status_code());
    // The status serves as the error's code, where 0 would mean success. The reason and the headers reach the log and
    // the window, which megabytes of them would fill and hold up.
    if (m_response.status_code() < status_codes::Continue || GetHeaderSize(m_response) > MaximumHeaderSize)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE));
    if (IsRedirect(m_response)) {
        m_redirect = FollowAddress(m_address, WideFromUtf8(m_response.headers().find("Location")->second));
        m_room = MaximumRedirectBody; // it is read to its end, so that the connection can be reused
        return;
    }
    if (m_response.status_code() == status_codes::ProxyAuthRequired)
        ThrowTransportError(WEB_E_PROXY_WANTS_LOGIN, m_proxy);
    if (m_response.status_code() != status_codes::OK) {
        LOG(DBG, L"Response:" << m_response.to_string());
        const bool isTunnelled = m_address.scheme() == "https";
        throw HttpStatusError{m_response.status_code(), m_response.reason_phrase(), isTunnelled ? L"" : m_proxy};
    }
    TraceScope trace(DBG, L"Downloading file:" + m_targetPath);
    m_contentLength = m_response.headers().content_length();
    LOG(DBG, L"Content length: " << m_contentLength << L" Content Type: " << m_response.headers().content_type());
    MakeTarget();
}

void FileRequest::MakeTarget()
{
    HANDLE file = CreateNewFile(m_targetPath);
    if (file == INVALID_HANDLE_VALUE && GetLastError() == ERROR_FILE_EXISTS) {
        CheckFileCall(DeleteFileW(m_targetPath.c_str()), m_targetPath);
        file = CreateNewFile(m_targetPath);
    }
    CheckFileCall(file != INVALID_HANDLE_VALUE, m_targetPath);
    m_file.emplace(file);
}

void FileRequest::Write(BodyPipe::Bytes bytes)
{
    if (bytes.size() > m_room)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE));
    m_room -= bytes.size();
    if (!m_file)
        return;
    CheckFileCall(WriteFile(m_file->Get(), bytes.data(), DWORD(bytes.size()), nullptr), m_targetPath);
    m_written += bytes.size();
}

void FileRequest::Finish()
{
    if (m_file)
        LOG(DBG, m_targetPath << L" Downloaded length: " << m_written);
    if (m_written < m_contentLength)
        LOG(DBG, L"Downloaded length invalid! Drop file " << m_targetPath);
    ThrowIfDisconnected();
    if (m_written < m_contentLength)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_CONNECTION_ERROR));
    m_file.reset();
}

void FileRequest::ThrowIfDisconnected()
{
    try {
        RethrowAndClear(m_transportFailure);
    } catch (const web::http::http_exception& error) {
        LOG(DBG, L"Transport error " << error.error_code().value() << L": " << error.what());
        ThrowTransportError(ClassifyTransportError(error, !m_proxy.empty()), m_proxy);
    }
}
