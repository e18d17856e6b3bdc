#pragma once
// A folder to download into, and one that a sample site serves.

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/text.h"
#include "tests/samplesite/samplesite.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// What OpenSSL trusts while the object lives.
class TrustedCertificate {
public:
    explicit TrustedCertificate(const std::filesystem::path& file) { setenv("SSL_CERT_FILE", file.c_str(), 1); }
    ~TrustedCertificate() { unsetenv("SSL_CERT_FILE"); }
};

// All transfers go through this proxy, "host:port", while the object lives; those to an address of this machine do not.
class EnvironmentProxy {
public:
    explicit EnvironmentProxy(const std::string& server)
    {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
        SetEnvironmentVariableW(L"all_proxy", WideFromUtf8(server).c_str());
        CWebProxy::GetInstance()->InitProxy();
    }
    ~EnvironmentProxy()
    {
        SetEnvironmentVariableW(L"all_proxy", nullptr);
        CWebProxy::GetInstance()->InitProxy();
    }
};

class TransferTest : public testing::Test {
protected:
    static constexpr size_t BodySize = 3'000'000;

    TransferTest()
    {
        SetTransferTimeout(std::chrono::seconds(60)); // a busy machine may hold up a transfer
        std::filesystem::remove_all(m_root);
        std::filesystem::create_directories(m_root / "site");
        std::filesystem::create_directories(m_root / "target");
        for (size_t i = 0; i < BodySize; ++i)
            m_body += char(i * 31 + i / 251);
        WriteFileText(m_root / "site/file one.bin", m_body);
    }
    ~TransferTest() override { std::filesystem::remove_all(m_root); }

    static void WriteFileText(const std::filesystem::path& path, const std::string& text)
    {
        std::ofstream(path, std::ios::binary) << text;
    }

    // Empty when there is no such file.
    std::string ReadTarget(const std::string& name) const
    {
        std::ifstream file(m_root / "target" / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::wstring GetTargetFolder() const { return PathFromLocal((m_root / "target").string()); }

    SampleSite::Options SiteOptions(bool encrypted = false) const { return {m_root / "site", 0, encrypted}; }

    static void SetBaseURL(const std::string& url)
    {
        SetEnvironmentVariableW(L"GS_WebConfig_BaseURL", WideFromUtf8(url).c_str());
    }

    static uint16_t GetPort(const SampleSite& site)
    {
        return uint16_t(std::stoi(site.GetAddress().substr(site.GetAddress().rfind(':') + 1)));
    }

    static std::wstring FileUrl(const SampleSite& site, const std::string& name = "file%20one.bin")
    {
        return WideFromUtf8(site.GetAddress() + name);
    }

    // An HTTP status as it is; a transfer error without its HRESULT facility.
    static uint32_t ErrorOf(const CSimpleDownloader& downloader)
    {
        uint32_t code = 0;
        std::wstring text;
        downloader.GetLastError(code, text);
        EXPECT_EQ(code == 0, text.empty());
        return HRESULT_FACILITY(MakeResult(code)) == FACILITY_WIN32 ? HRESULT_CODE(MakeResult(code)) : code;
    }

    const std::filesystem::path m_root = std::filesystem::temp_directory_path() / "transfer";
    std::string m_body;
};
