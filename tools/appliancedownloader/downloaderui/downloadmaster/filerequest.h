#pragma once
// One GET request whose answer becomes a file. The file is made, in the place of an older one, when the server has
// answered with success; until then nothing on the disk changes.
//
// The HTTP library's thread does the work. The waiting thread may ask for the counts at any time, and for the redirect
// when the future is ready.

#include "tools/appliancedownloader/downloaderui/downloadmaster/filesink.h"

#include <cpprest/http_client.h>

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <string>

// The server answered, but neither with the file nor with the place where it lies.
struct HttpStatusError {
    uint32_t status;
    std::string reason;
};

class FileRequest : public std::enable_shared_from_this<FileRequest> {
public:
    FileRequest(web::uri address, std::wstring targetPath, uint64_t maximumSize);
    ~FileRequest();
    static int GetCount(); // of those that somebody, perhaps only the library, still needs

    // The future ends with the last byte on its way to the disk, or throws what ended the transfer.
    std::future<void> Send(const pplx::cancellation_token& cancellation);

    // For a transfer that was cancelled: whether nobody needs to wait for its end, which a slow name server can delay
    // for a minute. No file will be made any more. False when there is one.
    bool Abandon();
    void DeleteTarget(); // if it was made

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
    web::uri m_redirect;

    enum class Target { None, Made, Abandoned };
    std::mutex m_targetMutex;
    Target m_target = Target::None;
};
