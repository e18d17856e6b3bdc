#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

#include "platform/environment.h"
#include "tests/downloadmaster/transferfixture.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include <cpprest/http_client.h>

#include <cstdlib>

namespace {

class ProxyTest : public TransferTest {
protected:
    ~ProxyTest() override
    {
        for (const wchar_t* name : {L"XDG_CURRENT_DESKTOP", L"http_proxy", L"https_proxy", L"HTTPS_PROXY"})
            SetEnvironmentVariableW(name, nullptr);
        CWebProxy::GetInstance()->InitProxy();
    }

    static void SetProxies(const std::string& http, const std::string& https)
    {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
        WriteFileText(std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc",
                      "[Proxy Settings]\nProxyType=1\nhttpProxy=" + http + "\nhttpsProxy=" + https + "\n");
        CWebProxy::GetInstance()->InitProxy();
    }

    static web::web_proxy GetProxy(const char* url = "http://site/") { return CWebProxy::GetInstance()->GetProxy(url); }
    static std::string GetProxyAddress(const char* url = "http://site/") { return GetProxy(url).address().to_string(); }
};

TEST_F(ProxyTest, TransfersGoThroughTheUsersProxy)
{
    SampleSite proxy(SiteOptions());
    SetProxies(proxy.GetAddress(), "http://127.0.0.1:1/");
    CSimpleDownloader downloader;
    EXPECT_TRUE(downloader.DownloadFile(L"http://nowhere.invalid/file%20one.bin", GetTargetFolder()));
    EXPECT_EQ(ReadTarget("file one.bin"), m_body);
}

TEST_F(ProxyTest, ReachesServersAndProxiesByAnIPv6Address)
{
    SampleSite site(SiteOptions());
    const std::string address = "http://[::ffff:127.0.0.1]" + site.GetAddress().substr(site.GetAddress().rfind(':'));
    EXPECT_TRUE(CSimpleDownloader().DownloadFile(WideFromUtf8(address) + L"file%20one.bin", GetTargetFolder()));
    SetProxies(address, "");
    EXPECT_TRUE(CSimpleDownloader().DownloadFile(L"http://nowhere.invalid/file%20one.bin", GetTargetFolder()));
}

TEST_F(ProxyTest, AFailureAtTheProxyNeverLeadsRoundIt)
{
    SampleSite site(SiteOptions());
    WriteFileText(m_root / "site/PackageList.xml", "<nr/>");
    const std::wstring address = L"https" + WideFromUtf8(site.GetAddress()).substr(4);
    SampleSite refusing(SiteOptions());
    refusing.AddFault("*", {Fault::Kind::Status, 407});
    for (const std::string& proxy :
         {std::string("http://127.0.0.1:1"), std::string("http://nowhere.invalid:1"), refusing.GetAddress()}) {
        SCOPED_TRACE(proxy);
        SetProxies("", proxy);
        SetBaseURL(address);
        EXPECT_FALSE(PackageListPreload().Load(false));
        EXPECT_EQ(GetBaseURL(), address);
    }
    EXPECT_EQ(site.CountRequests("*"), 0);
}

TEST_F(ProxyTest, ReadsTheUsersSetting)
{
    SetProxies("http://proxy:8080", "");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    SetProxies("http://us%40er:pa%3Ass@proxy 8080", "");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    EXPECT_EQ(GetProxy().credentials().username(), "us@er");
    SetProxies("http://a=b;c:d=e; f@proxy 8080", "");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://proxy:8080/");
    EXPECT_EQ(GetProxy().credentials().username(), "a=b;c");
    SetProxies("", "http://other:81");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://other:81/");
    EXPECT_THROW(SetProxies("http://not a host", ""), HRX);
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://other:81/") << "a failure changes nothing";
}

TEST_F(ProxyTest, TheLocalHostBypassesTheProxyOfTheEnvironment)
{
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
    SetEnvironmentVariableW(L"http_proxy", L"http://one:1");
    SetEnvironmentVariableW(L"https_proxy", L"two:2");
    CWebProxy::GetInstance()->InitProxy();
    EXPECT_EQ(GetProxyAddress("http://site/"), "http://one:1/");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://two:2/");
    EXPECT_TRUE(GetProxy("http://127.0.0.1:8000/").is_disabled());
}

} // namespace
