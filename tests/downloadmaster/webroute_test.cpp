#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include "common/errorhandling/results.h"
#include "common/helpers/modulepaths.h"
#include "tests/downloadmaster/transferfixture.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include <cpprest/http_client.h>

namespace {

// As the program does at its start; the modules are loaded only once.
const BOOL messageFileNamed = SetEnvironmentVariableW(L"GS_ErrorHandling_MessageFile", GetModulePath().c_str());

class RouteTest : public TransferTest {
protected:
    ~RouteTest() override
    {
        for (const wchar_t* name : {L"XDG_CURRENT_DESKTOP", L"http_proxy", L"https_proxy", L"HTTPS_PROXY"})
            SetEnvironmentVariableW(name, nullptr);
        CWebProxy::GetInstance()->InitProxy();
    }

    static void SetProxies(const std::string& http, const std::string& https = {}, const std::string& socks = {})
    {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
        WriteFileText(std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc",
                      "[Proxy Settings]\nProxyType=1\nhttpProxy=" + http + "\nhttpsProxy=" + https +
                          "\nsocksProxy=" + socks + "\n");
        CWebProxy::GetInstance()->InitProxy();
    }

    static web::web_proxy GetProxy(const char* url = "http://site/")
    {
        std::wstring setting;
        return CWebProxy::GetInstance()->GetProxy(url, setting);
    }
    static std::string GetProxyAddress(const char* url = "http://site/") { return GetProxy(url).address().to_string(); }

    static std::string GetListError()
    {
        PackageListPreload preload;
        EXPECT_FALSE(preload.Load(false));
        return Utf8FromWide(preload.GetErrorMessage());
    }
};

TEST_F(RouteTest, TransfersGoThroughTheUsersProxy)
{
    SampleSite proxy(SiteOptions());
    SampleSite encrypted(SiteOptions(true));
    const TrustedCertificate trust(encrypted.GetCertificateFile());
    SetProxies(proxy.GetAddress());
    for (const std::wstring& url : {std::wstring(L"http://nowhere.invalid/file%20one.bin"), FileUrl(encrypted)}) {
        CSimpleDownloader downloader;
        EXPECT_TRUE(downloader.DownloadFile(url, GetTargetFolder()));
        EXPECT_TRUE(ReadTarget("file one.bin") == m_body);
        std::filesystem::remove(m_root / "target/file one.bin");
    }
    EXPECT_EQ(proxy.CountRequests("127.0.0.1:*"), 1);
}

// Every way in which a proxy or an encrypted connection can fail, while the same site would respond over http and
// without the proxy.
TEST_F(RouteTest, NoFailureLeadsRoundTheProxyOrOutOfHttps)
{
    // First, because the leak sanitizer complains when OpenSSL is set up later than the transfer thread.
    SampleSite untrusted(SiteOptions(true));
    struct Case {
        std::string proxy;
        std::string socks;
        const char* httpsError;
        const char* httpError;
    };
    SampleSite wantsLogin(SiteOptions());
    wantsLogin.AddFault("*", {Fault::Kind::Status, 407});
    SampleSite refusesLogin(SiteOptions()); // as tinyproxy does with a wrong password
    refusesLogin.AddFault("*", {Fault::Kind::Status, 401});
    SampleSite refuses(SiteOptions());
    refuses.AddFault("*", {Fault::Kind::Status, 403});
    SampleSite cuts(SiteOptions());
    cuts.AddFault("*", {Fault::Kind::Short});
    const std::string cutsAddress = cuts.GetAddress().substr(7, cuts.GetAddress().size() - 8);
    const std::string throughCuts = "the network may block it (proxy " + cutsAddress + ")";
    const Case cases[] = {
        {"http://127.0.0.1:1", "", "cannot be reached. Check your proxy settings (proxy 127.0.0.1:1)",
         "cannot be reached. Check your proxy settings (proxy 127.0.0.1:1)"},
        {"http://nowhere.invalid/", "", "cannot be found. Check your proxy settings (proxy nowhere.invalid:80)",
         "cannot be found. Check your proxy settings (proxy nowhere.invalid:80)"},
        {"http://not a host", "", "is not a valid address: not:a host", "is not a valid address: not:a host"},
        {"", "127.0.0.1 1080", "only a SOCKS proxy", "only a SOCKS proxy"},
        {wantsLogin.GetAddress(), "", "The proxy wants a login", "The proxy wants a login"},
        {refusesLogin.GetAddress(), "", "The proxy wants a login",
         "Error 401: Sample Fault (sent by the site or the proxy 127.0.0.1:"},
        {refuses.GetAddress(), "", "The proxy does not connect",
         "Error 403: Sample Fault (sent by the site or the proxy 127.0.0.1:"},
        {cuts.GetAddress(), "", throughCuts.c_str(), nullptr},
        {"", "", "A secure connection (https) to the site cannot be made", nullptr},
    };
    SampleSite site(SiteOptions());
    WriteFileText(m_root / "site/PackageList.xml", "<nr/>");
    for (const Case& c : cases) {
        SetProxies(c.proxy, "", c.socks);
        SetBaseURL("https" + site.GetAddress().substr(4));
        EXPECT_PRED_FORMAT2(testing::IsSubstring, c.httpsError, GetListError());
        SetBaseURL(site.GetAddress());
        if (c.httpError) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, c.httpError, GetListError());
        }
    }
    EXPECT_EQ(site.CountRequests("*"), 0);

    SetBaseURL(untrusted.GetAddress());
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "its certificate is not trusted", GetListError());
}

TEST_F(RouteTest, NoAddressLeadsOutOfHttpsOrHasALogin)
{
    struct Case {
        const char* base;
        const wchar_t* location;
        HRESULT result;
    };
    const Case cases[] = {
        {"https://site/a/", L"/list.zip", S_OK},
        {"https://site/a/", L"https://other/list.zip", S_OK},
        {"https://site/a/", L"http://site/list.zip", WEB_E_LEAVES_HTTPS},
        {"HTTPS://site/a/", L"http://other/list.zip", WEB_E_LEAVES_HTTPS},
        {"http://site/a/", L"http://other/list.zip", S_OK},
        {"http://site/a/", L"https://other/list.zip", S_OK},
        {"http://site/a/", L"https://user:secret@other/list.zip", WEB_E_LOGIN_IN_ADDRESS},
        {"https://user:secret@site/a/", L"/list.zip", WEB_E_LOGIN_IN_ADDRESS},
        {"site/a/", L"/list.zip", WEB_E_NO_WEB_ADDRESS},
        {"localhost:8000/", L"/list.zip", WEB_E_NO_WEB_ADDRESS},
    };
    for (const Case& c : cases) {
        SetBaseURL(c.base);
        HVNodePtr node = make_node(L"package");
        node.SetStringAttribute(L"Location", c.location);
        HRESULT result = S_OK;
        try {
            EXPECT_EQ(OfferedPackage(node).GetLocation(), c.location);
        } catch (const HRX& error) {
            result = error.GetCode();
        }
        EXPECT_EQ(result, c.result) << c.base << Utf8FromWide(c.location);
    }

    for (const wchar_t* url :
         {L"https://user:secret@site/", L"https://user:sec/ret@site/", L"https://u:s@e#cret@site/"})
        EXPECT_EQ(HideLogin(url), L"https://***@site/");
    for (const wchar_t* url : {L"https://site/@a/b", L"https://site:81/a@b", L"http://[::1]:80/@a", L"http://[::1]/@a"})
        EXPECT_EQ(HideLogin(url), url);
}

TEST_F(RouteTest, ReachesServersAndProxiesByAnIPv6Address)
{
    SampleSite site(SiteOptions());
    const std::string address = "http://[::ffff:127.0.0.1]" + site.GetAddress().substr(site.GetAddress().rfind(':'));
    EXPECT_TRUE(CSimpleDownloader().DownloadFile(WideFromUtf8(address) + L"file%20one.bin", GetTargetFolder()));
    SetProxies(address);
    EXPECT_TRUE(CSimpleDownloader().DownloadFile(L"http://nowhere.invalid/file%20one.bin", GetTargetFolder()));
}

TEST_F(RouteTest, ReadsTheUsersSetting)
{
    SetProxies("http://proxy:8080");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    SetProxies("http://us%40er:pa%3Ass@proxy 8080");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    EXPECT_EQ(GetProxy().credentials().username(), "us@er");
    const auto client = GetHttpClient("http://site/");
    SetProxies("http://us%40er:corrected@proxy 8080");
    EXPECT_NE(GetHttpClient("http://site/"), client);
    SetProxies("http://a=b;c:d=e; f@proxy 8080");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://proxy:8080/");
    EXPECT_EQ(GetProxy().credentials().username(), "a=b;c");
    SetProxies("", "http://other:81");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://other:81/");
    EXPECT_TRUE(GetProxy().is_disabled());
}

TEST_F(RouteTest, TheLocalHostBypassesTheProxyOfTheEnvironment)
{
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
    SetEnvironmentVariableW(L"http_proxy", L"http://one/");
    SetEnvironmentVariableW(L"https_proxy", L"two:2");
    CWebProxy::GetInstance()->InitProxy();
    EXPECT_EQ(GetProxyAddress("http://site/"), "http://one:80/");
    EXPECT_EQ(GetProxyAddress("https://site/"), "http://two:2/");
    EXPECT_TRUE(GetProxy("http://127.0.0.1:8000/").is_disabled());
}

} // namespace
