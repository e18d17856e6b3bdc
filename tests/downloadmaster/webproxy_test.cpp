#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

#include "platform/environment.h"
#include "tests/downloadmaster/transferfixture.h"

#include <cpprest/http_client.h>

#include <cstdlib>

namespace {

class ProxyTest : public TransferTest {
protected:
    ~ProxyTest() override
    {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
        CWebProxy::GetInstance()->InitProxy();
    }

    static void SetProxies(const std::string& http, const std::string& https)
    {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
        WriteFileText(std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc",
                      "[Proxy Settings]\nProxyType=1\nhttpProxy=" + http + "\nhttpsProxy=" + https + "\n");
        CWebProxy::GetInstance()->InitProxy();
    }

    static std::string GetProxyAddress() { return CWebProxy::GetInstance()->GetProxy().address().to_string(); }
};

TEST_F(ProxyTest, TransfersGoThroughTheUsersProxy)
{
    SampleSite proxy(SiteOptions());
    SetProxies(proxy.GetAddress(), "http://127.0.0.1:1/");
    CSimpleDownloader downloader;
    EXPECT_TRUE(downloader.DownloadFile(L"http://nowhere.invalid/file%20one.bin", GetTargetFolder()));
    EXPECT_EQ(ReadTarget("file one.bin"), m_body);
}

TEST_F(ProxyTest, ReadsTheUsersSetting)
{
    SetProxies("http://proxy:8080", "");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    SetProxies("http://us%40er:pa%3Ass@proxy 8080", "");
    EXPECT_EQ(GetProxyAddress(), "http://proxy:8080/");
    EXPECT_EQ(CWebProxy::GetInstance()->GetProxy().credentials().username(), "us@er");
    SetProxies("", "http://other:81");
    EXPECT_EQ(GetProxyAddress(), "http://other:81/");
    SetProxies("http://not a host", "");
    EXPECT_EQ(GetProxyAddress(), "/"); // what the library has for no address
}

} // namespace
