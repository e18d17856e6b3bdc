#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

#include <mutex>

namespace {

constexpr UINT DefaultBaseURLString = 150;
constexpr UINT DefaultListNameString = 151;
constexpr int Attempts = 3;
constexpr size_t PositionOfS = 4; // in "https"

class BaseURL {
public:
    std::wstring Get()
    {
        std::lock_guard lock(m_mutex);
        if (m_url.empty())
            m_url = GetGlobalSetting(L"WebConfig", L"BaseURL", LoadStringResource(DefaultBaseURLString));
        return m_url;
    }

    void Set(const std::wstring& url)
    {
        std::lock_guard lock(m_mutex);
        m_url = url;
    }

private:
    std::mutex m_mutex;
    std::wstring m_url;
};

BaseURL& TheBaseURL()
{
    static BaseURL url;
    return url;
}

std::wstring GetPackageListFileName()
{
    return GetGlobalSetting(L"WebConfig", L"PackageListFileName", LoadStringResource(DefaultListNameString));
}

bool IsSecure(const std::wstring& url)
{
    return url.size() > PositionOfS && (url[PositionOfS] == L's' || url[PositionOfS] == L'S');
}

// One transfer into the lists' folder. `certificateRefused` tells whether going on without encryption is out of
// question.
bool Fetch(const std::wstring& url, const std::atomic<bool>& stop, PackageListError& error, bool& certificateRefused)
{
    CSimpleDownloader downloader;
    if (downloader.DownloadFileEx(url, GetListsTempFolder(), stop))
        return true;
    downloader.GetLastError(error.code, error.text);
    certificateRefused = downloader.IsCertificateRefused();
    return false;
}

bool FetchWithoutEncryption(std::wstring url, const std::atomic<bool>& stop, PackageListError& error)
{
    LOG(WARN, L"The package list cannot be fetched over https; trying http: " << url);
    url.erase(PositionOfS, 1);
    bool certificateRefused = false;
    if (!Fetch(url, stop, error, certificateRefused))
        return false;
    std::wstring base = GetBaseURL();
    if (IsSecure(base))
        SetBaseURL(base.erase(PositionOfS, 1));
    return true;
}

} // namespace

std::wstring GetBaseURL()
{
    return TheBaseURL().Get();
}

void SetBaseURL(const std::wstring& url)
{
    TheBaseURL().Set(url);
}

std::wstring GetPackageListURL()
{
    return GetBaseURL() + GetPackageListFileName();
}

std::wstring GetPackageListPath()
{
    return GetListsTempFolder() + GetPackageListFileName();
}

bool FetchPackageList(const std::atomic<bool>& stop, PackageListError& error)
{
    const std::wstring url = GetPackageListURL();
    for (int attempt = 0; attempt < Attempts && !stop; ++attempt) {
        bool certificateRefused = false;
        if (Fetch(url, stop, error, certificateRefused))
            return true;
        if (IsSecure(url) && !certificateRefused && !stop && FetchWithoutEncryption(url, stop, error))
            return true;
    }
    return false;
}

std::vector<HVNodePtr> LoadPackageLists()
{
    const std::wstring type = GetPackageListNodeType();
    std::vector<HVNodePtr> lists = LoadNodesFromFile(GetPackageListPath());
    std::erase_if(lists, [&](const HVNodePtr& node) { return node.GetType() != type; });
    return lists;
}

std::wstring GetSetupNodeType()
{
    return GetGlobalSetting(L"WebConfig", L"SetupNodeType", L"Setup");
}

std::wstring GetPackageListNodeType()
{
    return GetGlobalSetting(L"WebConfig", L"PackageListNodeType", L"PackageList");
}
