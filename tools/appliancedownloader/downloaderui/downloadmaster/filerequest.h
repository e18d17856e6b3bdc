#pragma once
// One GET request whose response body becomes a file. The file is created, replacing an older one, when the server has
// responded with success; until then nothing on the disk changes.
//
// The HTTP library's thread does the work. The waiting thread may read the counts at any time, and the redirect once
// the future is ready.

#include "tools/appliancedownloader/downloaderui/downloadmaster/filesink.h"

#include <cpprest/http_client.h>

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <string>

// The response is neither the file nor a redirect that can be followed.
struct HttpStatusError {
    uint32_t status;
    std::string reason;
};

class FileRequest : public std::enable_shared_from_this<FileRequest> {
public:
    FileRequest(web::uri address, std::wstring targetPath, uint64_t maximumSize);
    ~FileRequest();

    static int GetCount();          // of the requests that exist; the library keeps abandoned ones alive
    static bool IsAnyBodyChunked(); // in any of them

    // The future is ready when the last byte is written, or holds the exception that ended the transfer.
    std::future<void> Send(const pplx::cancellation_token& cancellation);

    // Lets the caller leave a cancelled transfer without waiting for its end, which a slow name server can delay for a
    // minute. No file is created afterwards. Returns false when the file exists already: then the caller must wait.
    bool Abandon();
    void DeleteTarget(); // only when this request created it

    bool HasHeaders() const { return m_hasHeaders; }
    uint64_t GetContentLength() const { return m_contentLength; } // 0 while unknown
    uint64_t GetWritten() const { return m_sink->GetWritten(); }
    const web::uri& GetRedirect() const { return m_redirect; } // empty: there was none

private:
    pplx::task<void> Receive(const web::http::http_response& response);
    bool FollowsRedirect(const web::http::http_response& response);
    void MakeTarget();

    const web::uri m_address;
    const std::wstring m_targetPath;
    const uint64_t m_maximumSize;
    const std::shared_ptr<FileSink> m_sink = std::make_shared<FileSink>();
    std::atomic<uint64_t> m_contentLength = 0;
    std::atomic<bool> m_hasHeaders = false;
    bool m_isChunked = false;
    web::uri m_redirect;

    enum class Target { None, Made, Abandoned };
    std::mutex m_targetMutex;
    Target m_target = Target::None;
};
