#include "tests/samplesite/samplesite.h"

#include "tests/samplesite/sitecertificate.h"
#include "tests/samplesite/siteconnection.h"

#include <arpa/inet.h>
#include <fnmatch.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <system_error>

namespace {

void Check(int result, const char* call)
{
    if (result < 0)
        throw std::system_error(errno, std::generic_category(), call);
}

bool Matches(const std::string& pattern, const std::string& path)
{
    return fnmatch(pattern.c_str(), path.c_str(), 0) == 0;
}

} // namespace

SampleSite::SampleSite(const Options& options) : m_options(options)
{
    if (m_options.encrypted)
        m_certificate = std::make_unique<SiteCertificate>();
    Listen(m_options.port);
    m_acceptor = std::thread(&SampleSite::AcceptConnections, this);
}

SampleSite::~SampleSite()
{
    shutdown(m_listener, SHUT_RDWR);
    m_acceptor.join();
    m_connections.clear();
    close(m_listener);
}

std::string SampleSite::GetAddress() const
{
    return (m_options.encrypted ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(m_port) + "/";
}

std::filesystem::path SampleSite::GetCertificateFile() const
{
    return m_certificate ? m_certificate->GetFile() : std::filesystem::path();
}

void SampleSite::AddFault(const std::string& pattern, const Fault& fault)
{
    std::lock_guard lock(m_mutex);
    m_faults.push_back({pattern, fault});
}

void SampleSite::ClearFaults()
{
    std::lock_guard lock(m_mutex);
    m_faults.clear();
}

int SampleSite::CountRequests(const std::string& pattern) const
{
    std::lock_guard lock(m_mutex);
    int count = 0;
    for (const auto& [path, requests] : m_requests)
        if (Matches(pattern, path))
            count += requests;
    return count;
}

void SampleSite::Listen(uint16_t port)
{
    m_listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    Check(m_listener, "socket");
    const int on = 1;
    setsockopt(m_listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));

    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    Check(bind(m_listener, reinterpret_cast<sockaddr*>(&address), sizeof(address)), "bind");
    Check(listen(m_listener, SOMAXCONN), "listen");

    socklen_t length = sizeof(address);
    Check(getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &length), "getsockname");
    m_port = ntohs(address.sin_port);
}

void SampleSite::AcceptConnections()
{
    // A client that disconnects must not terminate the program. The connection threads inherit this signal mask.
    sigset_t brokenPipe;
    sigemptyset(&brokenPipe);
    sigaddset(&brokenPipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);

    for (;;) {
        const int client = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (client < 0 && (errno == EINTR || errno == ECONNABORTED))
            continue;
        if (client < 0)
            return; // the site is closing
        ++m_connectionCount;
        m_connections.remove_if([](const auto& connection) { return connection->IsFinished(); });
        m_connections.push_back(std::make_unique<SiteConnection>(*this, client));
    }
}

Fault SampleSite::TakeFault(const std::string& path)
{
    std::lock_guard lock(m_mutex);
    ++m_requests[path];
    for (auto planned = m_faults.begin(); planned != m_faults.end(); ++planned) {
        if (!Matches(planned->pattern, path))
            continue;
        const Fault fault = planned->fault;
        if (planned->fault.times != 0 && --planned->fault.times == 0)
            m_faults.erase(planned);
        return fault;
    }
    return {};
}
