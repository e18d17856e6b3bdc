#include "tools/appliancedownloader/downloaderui/downloadmaster/filerequest.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include <cpprest/streams.h>

using web::http::http_request;
using web::http::http_response;
using web::http::status_codes;

namespace {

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

std::atomic<int> count = 0;
std::atomic<int> chunkedCount = 0;

pplx::task<void> WaitForBody(const http_response& response)
{
    return response.content_ready().then([](const http_response&) {});
}

} // namespace

FileRequest::FileRequest(web::uri address, std::wstring targetPath, uint64_t maximumSize)
    : m_address(std::move(address))
    , m_targetPath(std::move(targetPath))
    , m_maximumSize(maximumSize)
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

std::future<void> FileRequest::Send(const pplx::cancellation_token& cancellation)
{
    http_request request(web::http::methods::GET);
    request.set_request_uri(m_address.resource());
    LOG(DBG, L"Request:GET " << m_address.to_string());
    request.set_response_stream(concurrency::streams::ostream(concurrency::streams::streambuf<uint8_t>(m_sink)));

    const auto self = shared_from_this();
    const auto done = std::make_shared<std::promise<void>>();
    std::future<void> result = done->get_future();
    GetHttpClient(m_address)
        ->request(request, cancellation)
        .then([self](const pplx::task<http_response>& response) {
            try {
                return self->Receive(response.get());
            } catch (...) {
                self->m_sink->Refuse(); // the first block of the body may be waiting
                throw;
            }
        })
        .then([done](const pplx::task<void>& received) {
            try {
                received.get();
                done->set_value();
            } catch (...) {
                done->set_exception(std::current_exception());
            }
        });
    return result;
}

pplx::task<void> FileRequest::Receive(const http_response& response)
{
    m_hasHeaders = true;
    LOG(DBG, L"Response status code:" << response.status_code());
    if (FollowsRedirect(response)) {
        m_sink->Refuse();
        return WaitForBody(response); // so that the connection can be reused
    }
    if (response.status_code() != status_codes::OK) {
        LOG(DBG, L"Response:" << response.to_string());
        throw HttpStatusError{response.status_code(), response.reason_phrase()};
    }
    m_contentLength = response.headers().content_length();
    LOG(DBG, L"Content length: " << GetContentLength() << L" Content Type: " << response.headers().content_type());
    m_isChunked = response.headers().has("Transfer-Encoding");
    if (m_isChunked)
        ++chunkedCount;
    MakeTarget();
    return WaitForBody(response);
}

bool FileRequest::FollowsRedirect(const http_response& response)
{
    if (!IsRedirect(response))
        return false;
    const std::wstring location = WideFromUtf8(response.headers().find("Location")->second);
    const web::uri target = m_address.resolve_uri(EscapeAddress(location));
    if (m_address.scheme() == "https" && target.scheme() != "https") {
        LOG(WARN, L"Redirect from https to '" << target.to_string() << L"' refused");
        return false;
    }
    m_redirect = target;
    return true;
}

void FileRequest::MakeTarget()
{
    std::lock_guard lock(m_targetMutex);
    if (m_target == Target::Abandoned)
        throw pplx::task_canceled();
    DeleteFileW(m_targetPath.c_str()); // with CREATE_NEW: a link in its place is never followed
    const HANDLE file =
        CreateFileW(m_targetPath.c_str(), GENERIC_WRITE, FILE_SHARE_WRITE, CREATE_NEW, FILE_ATTRIBUTE_NORMAL);
    CheckFileCall(file != INVALID_HANDLE_VALUE, m_targetPath);
    m_target = Target::Made;
    m_sink->Accept(file, m_maximumSize);
}

bool FileRequest::Abandon()
{
    std::lock_guard lock(m_targetMutex);
    if (m_target == Target::Made)
        return false;
    m_target = Target::Abandoned;
    return true;
}

void FileRequest::DeleteTarget()
{
    std::lock_guard lock(m_targetMutex);
    if (m_target == Target::Made)
        DeleteFileW(m_targetPath.c_str());
}
