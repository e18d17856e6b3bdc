#include "tools/appliancedownloader/downloaderui/downloadmaster/respondingaddress.h"

#include "tests/downloadmaster/transferfixture.h"

#include <cpprest/uri.h>

#include <arpa/inet.h>
#include <dlfcn.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr char DeadAddress[] = "::ffff:127.0.0.2";
// The sample sites listen there. Their certificate has the name "localhost", but not this form of the address.
constexpr char LiveAddress[] = "::ffff:127.0.0.1";

std::atomic<bool> hasDeadAddress = false;      // "localhost", before the other one
std::atomic<bool> isDeadAddressSecond = false; // in the next lookup only

// Keeps connections waiting at a port of DeadAddress: its queue is full.
class SilentServer {
public:
    explicit SilentServer(uint16_t port)
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK + 1);
        const auto* const name = reinterpret_cast<const sockaddr*>(&address);
        EXPECT_EQ(bind(m_sockets[0], name, sizeof(address)), 0);
        EXPECT_EQ(listen(m_sockets[0], 0), 0);
        for (const int client : {m_sockets[1], m_sockets[2]})
            connect(client, name, sizeof(address));
    }
    ~SilentServer()
    {
        for (const int socket : m_sockets)
            close(socket);
    }

private:
    static int Open() { return socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0); }

    const int m_sockets[3] = {Open(), Open(), Open()};
};

class DeadAddressTest : public TransferTest {
protected:
    DeadAddressTest() { hasDeadAddress = true; }
    ~DeadAddressTest() override { hasDeadAddress = false; }

    bool Download(const std::string& server)
    {
        std::filesystem::remove(m_root / "target/file one.bin");
        CSimpleDownloader downloader;
        const auto start = std::chrono::steady_clock::now();
        const bool succeeded = downloader.DownloadFile(WideFromUtf8(server + "/file%20one.bin"), GetTargetFolder());
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
        EXPECT_EQ(succeeded, ReadTarget("file one.bin") == m_body);
        return succeeded;
    }
};

TEST_F(DeadAddressTest, TheOneThatRespondsIsUsed)
{
    for (const bool encrypted : {true, false}) { // the HTTP library's thread must end before OpenSSL, so start after it
        SampleSite site(SiteOptions(encrypted));
        const SilentServer dead(GetPort(site));
        const TrustedCertificate trust(site.GetCertificateFile());
        EXPECT_TRUE(Download((encrypted ? "https://localhost:" : "http://localhost:") + std::to_string(GetPort(site))));
    }

    SampleSite proxy(SiteOptions());
    const SilentServer dead(GetPort(proxy));
    const EnvironmentProxy setting("localhost:" + std::to_string(GetPort(proxy)));
    EXPECT_TRUE(Download("http://nowhere.invalid"));

    proxy.AddFault("*", {Fault::Kind::Status, 407});
    CSimpleDownloader refused;
    EXPECT_FALSE(refused.DownloadFile(L"http://nowhere.invalid/file", GetTargetFolder()));
    uint32_t code = 0;
    std::wstring text;
    refused.GetLastError(code, text);
    EXPECT_NE(text.find(L"(proxy localhost:"), text.npos) << "the user knows the proxy by its name";
}

TEST_F(DeadAddressTest, IsAvoidedWhenTheOrderChanges)
{
    SampleSite site(SiteOptions());
    const SilentServer dead(GetPort(site));
    isDeadAddressSecond = true;
    EXPECT_TRUE(Download("http://localhost:" + std::to_string(GetPort(site))));
}

TEST_F(DeadAddressTest, IsFoundAlsoWhenTheNetworkHasChanged)
{
    SampleSite site(SiteOptions());
    const std::string server = "http://localhost:" + std::to_string(GetPort(site));
    hasDeadAddress = false;
    SetTransferTimeout(std::chrono::seconds(1));
    GetHttpClient(web::uri(server));
    SetTransferTimeout(std::chrono::seconds(60));

    hasDeadAddress = true;
    const SilentServer dead(GetPort(site));
    EXPECT_FALSE(Download(server));
    EXPECT_TRUE(Download(server));
}

TEST_F(DeadAddressTest, TheSearchCanBeStopped)
{
    uint16_t port = 0;
    {
        SampleSite site(SiteOptions());
        port = GetPort(site);
    }
    const SilentServer dead(port);
    CSimpleDownloader downloader;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(downloader.DownloadFileEx(L"http://localhost:" + std::to_wstring(port) + L"/file", GetTargetFolder(),
                                           std::atomic<bool>(true)));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3)); // the search alone takes longer
    EXPECT_TRUE(downloader.IsCanceled());
}

} // namespace

extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* hints, addrinfo** result)
{
    static const auto call = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (host != std::string("localhost"))
        return call(host, service, hints, result);
    if (!hasDeadAddress)
        return call(LiveAddress, service, hints, result);
    const bool isSecond = isDeadAddressSecond.exchange(false);
    const int failure = call(isSecond ? LiveAddress : DeadAddress, service, hints, result);
    return failure != 0 ? failure : call(isSecond ? DeadAddress : LiveAddress, service, hints, &(*result)->ai_next);
}
