#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

#include "common/errorhandling/results.h"
#include "platform/process.h"
#include "tests/downloadmaster/transferfixture.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/filerequest.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/memorygrowthguard.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <cpprest/uri.h>

#include <sys/resource.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <thread>

namespace {

const std::string TargetName = "file one.bin";

TEST_F(TransferTest, ReplacesAnOlderFileWithWhatTheServerSends)
{
    SampleSite site(SiteOptions());
    for (const Fault& fault : {Fault{}, Fault{Fault::Kind::Chunked}}) {
        site.ClearFaults();
        site.AddFault("*", fault);
        WriteFileText(m_root / "target" / TargetName, m_body + "older and longer");

        CSimpleDownloader downloader;
        uint64_t completed = 0;
        uint64_t total = 0;
        EXPECT_TRUE(downloader.DownloadFile(FileUrl(site), GetTargetFolder(), [&](uint64_t done, uint64_t all) {
            completed = done;
            total = all;
        }));
        EXPECT_EQ(ReadTarget(TargetName), m_body);
        EXPECT_EQ(completed, BodySize);
        EXPECT_EQ(total, fault.kind == Fault::Kind::Chunked ? 0 : BodySize);
        EXPECT_EQ(ErrorOf(downloader), 0u);
        EXPECT_THROW(downloader.DownloadFile(FileUrl(site), GetTargetFolder()), HRX);
    }
}

TEST_F(TransferTest, DistinguishesFailures)
{
    SampleSite intact(SiteOptions());
    CSimpleDownloader tooSmall(BodySize - 1);
    EXPECT_FALSE(tooSmall.DownloadFile(FileUrl(intact), GetTargetFolder()));
    EXPECT_EQ(ErrorOf(tooSmall), ERROR_WINHTTP_INVALID_SERVER_RESPONSE);
    EXPECT_EQ(ReadTarget(TargetName), "");

    const auto client = GetHttpClient(web::uri(intact.GetAddress()));
    CSimpleDownloader missing;
    EXPECT_FALSE(missing.DownloadFile(FileUrl(intact, "nothing"), GetTargetFolder()));
    EXPECT_EQ(ErrorOf(missing), 404u);
    EXPECT_EQ(GetHttpClient(web::uri(intact.GetAddress())), client); // with its connections

    struct Case {
        Fault fault;
        uint32_t code;
        bool keepsOldFile;
    };
    const Case cases[] = {
        {{Fault::Kind::Status, 503}, 503, true},
        {{Fault::Kind::Status, 204}, 204, true},
        {{Fault::Kind::Status, 0}, ERROR_WINHTTP_INVALID_SERVER_RESPONSE, true},
        {{Fault::Kind::Status, 503, 0, std::string(100'000, 'x')}, ERROR_WINHTTP_INVALID_SERVER_RESPONSE, true},
        {{Fault::Kind::Redirect, 302, 0, std::string(100'000, 'x')}, ERROR_WINHTTP_INVALID_SERVER_RESPONSE, true},
        {{Fault::Kind::Garbage}, ERROR_WINHTTP_INVALID_SERVER_RESPONSE, true},
        {{Fault::Kind::Redirect, 302, 0, "/file%20one.bin"}, ERROR_WINHTTP_REDIRECT_FAILED, true},
        {{Fault::Kind::Short, 100'000}, ERROR_WINHTTP_CONNECTION_ERROR, false},
        {{Fault::Kind::Reset, 100'000}, ERROR_WINHTTP_CONNECTION_ERROR, false},
        {{Fault::Kind::Chunked, 100'000}, ERROR_WINHTTP_CONNECTION_ERROR, false},
        {{Fault::Kind::Stall, 100'000}, ERROR_WINHTTP_TIMEOUT, false},
        {{Fault::Kind::Stall, 0}, ERROR_WINHTTP_TIMEOUT, false},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.code);
        if (expected.code == ERROR_WINHTTP_TIMEOUT)
            SetTransferTimeout(std::chrono::seconds(1));
        SampleSite site(SiteOptions()); // a new one, since a client keeps its time-out
        site.AddFault("*", expected.fault);
        WriteFileText(m_root / "target" / TargetName, "old");

        CSimpleDownloader downloader;
        EXPECT_FALSE(downloader.DownloadFile(FileUrl(site), GetTargetFolder()));
        EXPECT_EQ(ErrorOf(downloader), expected.code);
        EXPECT_FALSE(downloader.IsCanceled());
        EXPECT_EQ(ReadTarget(TargetName), expected.keepsOldFile ? "old" : "");
    }
}

TEST_F(TransferTest, HeadersThatNeverEndDoNotFillTheMemory)
{
    SampleSite site(SiteOptions());
    site.AddFault("*", {Fault::Kind::Endless});
    CSimpleDownloader downloader;
    EXPECT_FALSE(downloader.DownloadFile(FileUrl(site), GetTargetFolder()));
    EXPECT_EQ(ErrorOf(downloader), ERROR_WINHTTP_INVALID_SERVER_RESPONSE);
}

// The HTTP library cannot cancel a request while it waits for the proxy's response to CONNECT.
TEST_F(TransferTest, CanBeStoppedWhileTheHeadersOfAProxyNeverEnd)
{
    std::optional<SampleSite> proxy(SiteOptions());
    proxy->AddFault("*", {Fault::Kind::Endless});
    const EnvironmentProxy setting("127.0.0.1:" + std::to_string(GetPort(*proxy)));
    const uint64_t limit = GetProcessMemory() + (200 << 20);
    int callsBeyondLimit = 0;
    CSimpleDownloader downloader;
    EXPECT_FALSE(downloader.DownloadFile(L"https://nowhere.invalid/file", GetTargetFolder(), [&](uint64_t, uint64_t) {
        if (GetProcessMemory() > limit && ++callsBeyondLimit == 3)
            downloader.Cancel();
    }));
    EXPECT_TRUE(downloader.IsCanceled());

    proxy.reset(); // cuts the connection; only then does the library let go of the request
    while (FileRequest::GetCount() != 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

TEST_F(TransferTest, MemoryThatIsNotForHeadersEndsNoTransfer)
{
    constexpr size_t LargeSize = 150 << 20;
    WriteFileText(m_root / "site/large", "");
    std::filesystem::resize_file(m_root / "site/large", LargeSize);
    SampleSite site(SiteOptions());
    site.AddFault("/large", {Fault::Kind::OneChunk});

    SetTransferTimeout(std::chrono::minutes(4)); // the library reports nothing before the chunk is complete
    MemoryGrowthGuard otherRequest;              // still waits for its headers
    CSimpleDownloader downloader(LargeSize);
    EXPECT_TRUE(downloader.DownloadFile(FileUrl(site, "large"), GetTargetFolder(),
                                        [&](uint64_t, uint64_t) { EXPECT_FALSE(otherRequest.IsLimitExceeded()); }));
    EXPECT_EQ(std::filesystem::file_size(m_root / "target/large"), LargeSize);

    // Memory taken by another thread, as a window takes it. The loop waits for the HTTP library to become idle.
    std::chrono::nanoseconds busyTime;
    bool exceeded = false;
    do {
        busyTime = GetTransferThreadTime();
        MemoryGrowthGuard guard;
        guard.IsLimitExceeded();
        const std::string pictures(LargeSize, 'x');
        exceeded = guard.IsLimitExceeded();
        EXPECT_EQ(pictures.back(), 'x');
    } while (GetTransferThreadTime() != busyTime);
    EXPECT_FALSE(exceeded);
}

TEST_F(TransferTest, AcceptsAddressesThatAreNotEscaped)
{
    SampleSite site(SiteOptions());
    for (const std::string& start : {std::string("/"), site.GetAddress()}) {
        site.ClearFaults();
        site.AddFault("/a *", {Fault::Kind::Redirect, 302, 0, start + "file one.bin?key=a|b&part[0]=%41#x#y"});
        CSimpleDownloader downloader;
        EXPECT_TRUE(downloader.DownloadFile(FileUrl(site, "a [1]"), GetTargetFolder()));
        EXPECT_TRUE(ReadTarget("a [1]") == m_body);
    }
    EXPECT_EQ(EscapeAddress(L"http://[::1]:80/a[1]?u=http://b"), "http://[::1]:80/a%5B1%5D?u=http://b");
}

TEST_F(TransferTest, DistinguishesUnreachableServers)
{
    std::wstring closedPort;
    {
        SampleSite site(SiteOptions());
        closedPort = FileUrl(site);
    }
    const std::pair<std::wstring, uint32_t> cases[] = {
        {closedPort, ERROR_WINHTTP_CANNOT_CONNECT},
        {L"http://nowhere.invalid/file", ERROR_WINHTTP_NAME_NOT_RESOLVED},
        {L"ftp://127.0.0.1/file", uint32_t(WEB_E_NO_WEB_ADDRESS)},
    };
    for (const auto& [url, code] : cases) {
        CSimpleDownloader downloader;
        EXPECT_FALSE(downloader.DownloadFile(url, GetTargetFolder()));
        EXPECT_EQ(ErrorOf(downloader), code);
    }
}

TEST_F(TransferTest, RefusesNamesThatLeaveTheFolder)
{
    SampleSite site(SiteOptions());
    for (const std::string name : {"", "..", "a/..%2Fescaped", "..%5C..%5Cescaped", "%2Ftmp%2Fescaped", "a%3Fb"}) {
        CSimpleDownloader downloader;
        EXPECT_FALSE(downloader.DownloadFile(FileUrl(site, name), GetTargetFolder())) << name;
        EXPECT_EQ(ErrorOf(downloader), ERROR_INVALID_PARAMETER) << name;
    }
    EXPECT_EQ(site.CountRequests("*"), 0);
}

TEST_F(TransferTest, FollowsRedirectsButNeverOutOfEncryption)
{
    SampleSite plain(SiteOptions());
    SampleSite encrypted(SiteOptions(true));
    const TrustedCertificate trust(encrypted.GetCertificateFile());
    plain.AddFault("/moved", {Fault::Kind::Redirect, 307, 0, encrypted.GetAddress() + "file%20one.bin"});
    encrypted.AddFault("/moved", {Fault::Kind::Redirect, 302, 0, plain.GetAddress() + "file%20one.bin"});

    CSimpleDownloader upwards;
    EXPECT_TRUE(upwards.DownloadFile(FileUrl(plain, "moved"), GetTargetFolder()));
    EXPECT_EQ(ReadTarget("moved"), m_body);

    CSimpleDownloader downwards;
    EXPECT_FALSE(downwards.DownloadFile(FileUrl(encrypted, "moved"), GetTargetFolder()));
    EXPECT_EQ(MakeResult(ErrorOf(downwards)), WEB_E_LEAVES_HTTPS);
    EXPECT_EQ(plain.CountRequests("/file one.bin"), 0);
}

TEST_F(TransferTest, StopsSoonAndLeavesNoPartOfTheFile)
{
    SampleSite site(SiteOptions());
    for (const Fault& fault : {Fault{Fault::Kind::Slow, 200'000}, Fault{Fault::Kind::Stall, 100'000}}) {
        site.ClearFaults();
        site.AddFault("*", fault);
        CSimpleDownloader downloader;
        std::atomic<bool> stop = false;
        std::thread user([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
            stop = true;
        });
        const auto start = std::chrono::steady_clock::now();
        EXPECT_FALSE(downloader.DownloadFileEx(FileUrl(site), GetTargetFolder(), stop));
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)); // the file takes 15
        user.join();
        EXPECT_TRUE(downloader.IsCanceled());
        EXPECT_EQ(ErrorOf(downloader), uint32_t(E_ABORT));
        EXPECT_FALSE(std::filesystem::exists(m_root / "target" / TargetName));
    }

    CSimpleDownloader cancelledBefore;
    cancelledBefore.Cancel();
    EXPECT_FALSE(cancelledBefore.DownloadFile(FileUrl(site), GetTargetFolder()));
    EXPECT_TRUE(cancelledBefore.IsCanceled());
}

TEST_F(TransferTest, AReaderThatFallsBehindHoldsUpNoOtherTransferAndMayLeave)
{
    SampleSite site(SiteOptions());
    CSimpleDownloader behind;
    EXPECT_FALSE(behind.DownloadFile(FileUrl(site), GetTargetFolder(), [&](uint64_t completed, uint64_t) {
        if (completed == 0)
            return;
        EXPECT_LT(completed, BodySize); // the rest waits in the connection, not in memory
        EXPECT_TRUE(CSimpleDownloader().DownloadFile(FileUrl(site), PathFromLocal(m_root.string())));
        behind.Cancel();
    }));
    EXPECT_FALSE(std::filesystem::exists(m_root / "target" / TargetName));

    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (CSimpleDownloader::AreTransfersLeft() && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_FALSE(CSimpleDownloader::AreTransfersLeft());
}

TEST_F(TransferTest, ReportsADiskThatTakesNoMore)
{
    SampleSite site(SiteOptions());
    const auto previousHandler = signal(SIGXFSZ, SIG_IGN);
    rlimit previous{};
    getrlimit(RLIMIT_FSIZE, &previous);
    const rlimit tight{1'000'000, previous.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);

    CSimpleDownloader downloader;
    EXPECT_FALSE(downloader.DownloadFile(FileUrl(site), GetTargetFolder()));
    EXPECT_EQ(ErrorOf(downloader), ERROR_FILE_TOO_LARGE);
    EXPECT_FALSE(std::filesystem::exists(m_root / "target" / TargetName));

    setrlimit(RLIMIT_FSIZE, &previous);
    signal(SIGXFSZ, previousHandler);
}

TEST_F(TransferTest, SaysWhyAnOlderFileCannotBeRemoved)
{
    SampleSite site(SiteOptions());
    std::filesystem::create_directory(m_root / "target" / TargetName);
    CSimpleDownloader downloader;
    EXPECT_FALSE(downloader.DownloadFile(FileUrl(site), GetTargetFolder()));
    EXPECT_EQ(ErrorOf(downloader), ERROR_ACCESS_DENIED);
}

TEST_F(TransferTest, SurvivesCancellingBusyEncryptedTransfers)
{
    SampleSite site(SiteOptions(true));
    const TrustedCertificate trust(site.GetCertificateFile());
    std::atomic<int> completed = 0;
    std::atomic<int> cancelled = 0;
    std::vector<std::thread> workers;
    for (unsigned worker = 0; worker < 3; ++worker)
        workers.emplace_back([&, worker] {
            const std::filesystem::path folder = m_root / "target" / std::to_string(worker);
            std::filesystem::create_directory(folder);
            for (unsigned i = 0; i < 60; ++i) {
                CSimpleDownloader downloader;
                std::thread user([&] {
                    std::this_thread::sleep_for(std::chrono::microseconds(i * 173 % 12'000));
                    if (i % 4 != 0)
                        downloader.Cancel();
                });
                const bool done = downloader.DownloadFile(FileUrl(site), PathFromLocal(folder.string()));
                user.join();
                done ? ++completed : ++cancelled;
                EXPECT_NE(done, downloader.IsCanceled());
                if (done) {
                    EXPECT_EQ(ReadTarget(std::to_string(worker) + "/" + TargetName), m_body);
                }
            }
        });
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_GE(completed, 45);
    EXPECT_GT(cancelled, 0);
}

} // namespace
