#include "tests/samplesite/siteconnection.h"

#include "tests/samplesite/samplesite.h"
#include "tests/samplesite/sitecertificate.h"
#include "tests/samplesite/sitestream.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace {

constexpr uint64_t UsualChunkSize = 100'000;

class OpenFile {
public:
    explicit OpenFile(const std::filesystem::path& path) : m_file(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {}
    ~OpenFile()
    {
        if (m_file >= 0)
            close(m_file);
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    int Get() const { return m_file; }
    bool IsFile() const
    {
        struct stat status {};
        return m_file >= 0 && fstat(m_file, &status) == 0 && S_ISREG(status.st_mode);
    }
    uint64_t GetSize() const { return uint64_t(lseek(m_file, 0, SEEK_END)); }

private:
    const int m_file;
};

// "GET http://host/a%20b?c HTTP/1.1" asks for "/a b".
std::string RequestedPath(const std::string& request)
{
    const size_t start = request.find(' ') + 1;
    std::string target = request.substr(start, request.find(' ', start) - start);
    if (const size_t host = target.find("://"); host != target.npos)
        target.erase(0, target.find('/', host + 3));
    target.resize(std::min(target.find('?'), target.size()));

    std::string path;
    for (size_t i = 0; i < target.size(); ++i) {
        unsigned byte = 0;
        if (target[i] == '%' && sscanf(target.c_str() + i, "%%%2x", &byte) == 1)
            i += 2;
        else
            byte = static_cast<unsigned char>(target[i]);
        path += char(byte);
    }
    return path;
}

} // namespace

SiteConnection::SiteConnection(SampleSite& site, int socket) : m_site(site), m_socket(socket)
{
    const int on = 1;
    setsockopt(m_socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
    m_thread = std::thread(&SiteConnection::Run, this);
}

SiteConnection::~SiteConnection()
{
    shutdown(m_socket, SHUT_RDWR);
    m_thread.join();
    close(m_socket);
}

void SiteConnection::Run()
{
    SiteStream stream(m_socket, m_site.m_certificate ? m_site.m_certificate->GetContext() : nullptr);
    std::string request;
    if (stream.Accept())
        while (stream.ReadLineBlock(request) && Answer(stream, request)) {
        }
    shutdown(m_socket, SHUT_RDWR);
    m_finished = true;
}

bool SiteConnection::Answer(SiteStream& stream, const std::string& request)
{
    const std::string path = RequestedPath(request);
    const Fault fault = m_site.TakeFault(path);
    switch (fault.kind) {
    case Fault::Kind::Status:
        return SendText(stream, std::to_string(fault.value) + ' ' + (fault.text.empty() ? "Sample Fault" : fault.text));
    case Fault::Kind::Redirect:
        return SendText(stream, std::to_string(fault.value) + " Elsewhere", "Location: " + fault.text + "\r\n");
    case Fault::Kind::Garbage:
        stream.Write("This is no answer.\r\n\r\n");
        return false;
    case Fault::Kind::Endless:
        stream.Write("HTTP/1.1 200 OK\r\n");
        while (stream.Write("Filler: " + std::string(100'000, 'x') + "\r\n")) {
        }
        return false;
    default:
        break;
    }

    if (request.starts_with("CONNECT "))
        return Tunnel(stream, path, fault);
    const OpenFile file(m_site.m_options.folder / path.substr(std::min<size_t>(1, path.size())));
    if (path.find("..") != path.npos || !file.IsFile())
        return SendText(stream, "404 Not Found");
    const uint64_t size = file.GetSize();
    const bool chunked = fault.kind == Fault::Kind::Chunked || fault.kind == Fault::Kind::OneChunk;
    return stream.Write("HTTP/1.1 200 OK\r\nContent-Type: application/octet-stream\r\n" +
                        (chunked ? "Transfer-Encoding: chunked" : "Content-Length: " + std::to_string(size)) +
                        "\r\n\r\n") &&
           SendBody(stream, file.Get(), size, fault);
}

// Passes everything on in both directions until one side disconnects.
bool SiteConnection::Tunnel(SiteStream& stream, const std::string& server, const Fault& fault)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(std::stoi(server.substr(server.rfind(':') + 1))));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int target = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool connected = connect(target, reinterpret_cast<sockaddr*>(&address), sizeof(address)) == 0;
    if (!stream.Write(connected ? "HTTP/1.1 200 Connected\r\n\r\n" : "HTTP/1.1 502 Bad Gateway\r\n\r\n") ||
        fault.kind == Fault::Kind::Short)
        shutdown(target, SHUT_RDWR);

    const int ends[] = {m_socket, target};
    std::vector<char> block(0x10000);
    for (bool open = connected; open;) {
        pollfd news[] = {{ends[0], POLLIN, 0}, {ends[1], POLLIN, 0}};
        poll(news, 2, -1);
        for (int from = 0; from < 2 && open; ++from) {
            if (news[from].revents == 0)
                continue;
            const ssize_t size = recv(ends[from], block.data(), block.size(), 0);
            open = size > 0 && send(ends[1 - from], block.data(), size_t(size), MSG_NOSIGNAL) == size;
        }
    }
    close(target);
    return false;
}

bool SiteConnection::SendText(SiteStream& stream, const std::string& status, const std::string& header)
{
    const std::string body = status + "\n";
    return stream.Write("HTTP/1.1 " + status + "\r\nContent-Type: text/plain\r\n" + header +
                        "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
}

bool SiteConnection::SendBody(SiteStream& stream, int file, uint64_t size, const Fault& fault)
{
    const uint64_t before = std::min(fault.value, size);
    switch (fault.kind) {
    case Fault::Kind::Short:
        stream.SendFile(file, 0, before);
        return false;
    case Fault::Kind::Reset:
        stream.SendFile(file, 0, before);
        Reset();
        return false;
    case Fault::Kind::Stall:
        stream.SendFile(file, 0, before);
        WaitForClient();
        return false;
    case Fault::Kind::Wrong: {
        char byte = 0;
        if (before == size || pread(file, &byte, 1, off_t(before)) != 1)
            return stream.SendFile(file, 0, size);
        byte = char(byte ^ 1);
        return stream.SendFile(file, 0, before) && stream.Write({&byte, 1}) &&
               stream.SendFile(file, before + 1, size - before - 1);
    }
    case Fault::Kind::Slow:
        return SendSlowly(stream, file, size, fault.value);
    case Fault::Kind::Chunked:
        return SendChunked(stream, file, size, fault.value == 0 ? size : before, UsualChunkSize);
    case Fault::Kind::OneChunk:
        return SendChunked(stream, file, size, size, size);
    default:
        return stream.SendFile(file, 0, size);
    }
}

bool SiteConnection::SendSlowly(SiteStream& stream, int file, uint64_t size, uint64_t bytesPerSecond)
{
    constexpr int blocksPerSecond = 20;
    const uint64_t block = std::max<uint64_t>(1, bytesPerSecond / blocksPerSecond);
    for (uint64_t sent = 0; sent < size; sent += block) {
        if (!stream.SendFile(file, sent, std::min(block, size - sent)))
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1000 / blocksPerSecond));
    }
    return true;
}

bool SiteConnection::SendChunked(SiteStream& stream, int file, uint64_t size, uint64_t end, uint64_t chunkSize)
{
    for (uint64_t sent = 0; sent < end; sent += chunkSize) {
        char length[32];
        const uint64_t next = std::min(chunkSize, end - sent);
        snprintf(length, sizeof(length), "%llx\r\n", static_cast<unsigned long long>(next));
        if (!stream.Write(length) || !stream.SendFile(file, sent, next) || !stream.Write("\r\n"))
            return false;
    }
    return end == size && stream.Write("0\r\n\r\n");
}

void SiteConnection::WaitForClient() const
{
    pollfd gone{m_socket, POLLRDHUP, 0};
    poll(&gone, 1, -1);
}

// Dissolving the association sends a reset, and leaves the descriptor open.
void SiteConnection::Reset() const
{
    const sockaddr nowhere{AF_UNSPEC, {}};
    connect(m_socket, &nowhere, sizeof(nowhere));
}
