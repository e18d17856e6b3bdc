#pragma once
// One GET request whose response body becomes a file. The file is created, replacing an older one, when the server has
// responded with success; until then nothing on the disk changes.
//
// The HTTP library's thread only receives. The caller's thread checks the response and writes the file:
//
//     request->Send(client, proxy, token);
//     while (!request->Receive(timeout)) { ... }
//     request->ThrowIfFailed();
//
// After a failure, and to leave earlier, the caller calls Abandon and cancels the token.

#include "common/helpers/paths.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/bodypipe.h"

#include <cpprest/http_client.h>

#include <atomic>
#include <exception>
#include <memory>
#include <optional>
#include <string>

// The response is neither the file nor a redirect.
struct HttpStatusError {
    uint32_t status;
    std::string reason;
    std::wstring proxy; // the one that may have sent it in place of the site; empty without one
};

class FileRequest : public std::enable_shared_from_this<FileRequest> {
public:
    FileRequest(web::uri address, std::wstring targetPath, uint64_t maximumSize); // a longer body fails
    ~FileRequest();

    static int GetCount();          // of the requests that exist; the library keeps abandoned ones alive
    static bool IsAnyBodyChunked(); // in any of them

    void Send(web::http::client::http_client& client, const std::wstring& proxy,
              const pplx::cancellation_token& cancellation);
    // Waits for data and writes what has arrived. Returns true when the transfer has ended or failed.
    bool Receive(std::chrono::milliseconds timeout);
    void ThrowIfFailed(); // once
    // Deletes the file if this request created it. Does not wait for the library, which a slow name server can hold
    // for a minute.
    void Abandon();

    bool HasHeaders() const { return m_hasHeaders; }
    uint64_t GetContentLength() const { return m_contentLength; } // 0 while unknown
    uint64_t GetWritten() const { return m_written; }
    const web::uri& GetRedirect() const { return m_redirect; } // empty: there was none

private:
    // On the library's thread.
    void OnHeaders(const web::http::http_response& response);
    void OnEnd(const pplx::task<web::http::http_response>& outcome);

    void CheckResponse();
    void ThrowIfDisconnected();
    void MakeTarget();
    void Write(BodyPipe::Bytes bytes);
    void Finish();

    const web::uri m_address;
    const std::wstring m_targetPath;
    std::wstring m_proxy; // "host:port"; empty without one
    const std::shared_ptr<BodyPipe> m_body = std::make_shared<BodyPipe>();

    // Set by the library's thread.
    web::http::http_response m_response; // valid once m_hasHeaders is set
    std::atomic<bool> m_hasHeaders = false;
    bool m_isChunked = false;
    std::exception_ptr m_transportFailure; // valid once the body has ended

    bool m_isChecked = false;
    web::uri m_redirect;
    std::optional<FileHandle> m_file; // none: the body is dropped
    uint64_t m_room;                  // bytes that may still come
    uint64_t m_contentLength = 0;
    uint64_t m_written = 0;
    std::exception_ptr m_failure;
};
