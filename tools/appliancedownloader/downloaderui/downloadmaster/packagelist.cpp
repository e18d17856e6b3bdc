#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/strings.h"
#include "platform/files.h"
#include "platform/neverdestroyed.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"

#include <mutex>
#include <utility>

namespace {

constexpr int Attempts = 3;
constexpr size_t PositionOfS = 4; // in "https"
constexpr wchar_t LocationKey[] = L"Location";

struct BaseURLHolder {
    std::mutex mutex;
    std::wstring url;
};

BaseURLHolder& GetBaseURLHolder()
{
    static NeverDestroyed<BaseURLHolder> holder;
    return *holder;
}

std::wstring GetPackageListFileName()
{
    return GetGlobalSetting(L"WebConfig", L"PackageListFileName", LoadStringResource(StringId::DefaultPackageListName));
}

bool IsSecure(const std::wstring& url)
{
    return url.size() > PositionOfS && (url[PositionOfS] == L's' || url[PositionOfS] == L'S');
}

} // namespace

std::wstring GetBaseURL()
{
    BaseURLHolder& holder = GetBaseURLHolder();
    std::lock_guard lock(holder.mutex);
    if (holder.url.empty())
        holder.url = GetGlobalSetting(L"WebConfig", L"BaseURL", LoadStringResource(StringId::DefaultBaseURL));
    return holder.url;
}

void SetBaseURL(const std::wstring& url)
{
    BaseURLHolder& holder = GetBaseURLHolder();
    std::lock_guard lock(holder.mutex);
    holder.url = url;
}

std::wstring GetPackageListURL()
{
    return GetBaseURL() + GetPackageListFileName();
}

std::wstring GetListsTempFolder()
{
    std::wstring folder = GetTempFolder();
    if (folder.empty())
        ThrowLastError();
    return folder;
}

std::wstring GetPackageListNodeType()
{
    return GetGlobalSetting(L"WebConfig", L"PackageListNodeType", L"PackageList");
}

std::wstring GetPackageNodeType(DownloadMode mode)
{
    return mode == DownloadMode::Appliance ? L"Appliance" : GetGlobalSetting(L"WebConfig", L"SetupNodeType", L"Setup");
}

std::wstring OfferedPackage::GetDisplayName() const
{
    return m_node.GetStringAttributeOrDefault(L"Name", L"");
}

bool OfferedPackage::HasLocation() const
{
    return m_node.HasAttribute(LocationKey);
}

std::wstring OfferedPackage::GetLocation() const
{
    return m_node.GetStringAttribute(LocationKey);
}

std::optional<DownloadMode> OfferedPackage::GetMode() const
{
    for (const DownloadMode mode : {DownloadMode::Appliance, DownloadMode::Setup})
        if (m_node.GetType() == GetPackageNodeType(mode))
            return mode;
    return std::nullopt;
}

bool PackageListPreload::Load(const std::atomic<bool>& stop)
{
    m_lists.clear();
    // The flag stays clear when the file turns out unusable, such as a network's login page: the next call fetches
    // again.
    if (!std::exchange(m_isFetched, false) && !Fetch(stop))
        return false;
    m_errorMessage.clear();
    Read();
    m_isFetched = !m_lists.empty();
    return true;
}

bool PackageListPreload::Fetch(const std::atomic<bool>& stop)
{
    const std::wstring baseURL = GetBaseURL();
    for (int attempt = 0; attempt < Attempts && !stop; ++attempt) {
        if (FetchFrom(baseURL, stop))
            return true;
        if (!IsSecure(baseURL) || m_siteHasHttps || m_proxyFailed || stop)
            continue;
        LOG(WARN, L"The package list cannot be fetched over https; trying http: " << baseURL);
        const std::wstring plainURL = std::wstring(baseURL).erase(PositionOfS, 1);
        if (FetchFrom(plainURL, stop)) {
            SetBaseURL(plainURL);
            return true;
        }
    }
    if (stop)
        m_errorMessage = FormatErrorLine(E_ABORT, LookupErrorMessage(E_ABORT));
    return false;
}

bool PackageListPreload::FetchFrom(const std::wstring& baseURL, const std::atomic<bool>& stop)
{
    CSimpleDownloader downloader;
    const bool fetched = downloader.DownloadFileEx(baseURL + GetPackageListFileName(), GetListsTempFolder(), stop);
    if (IsSecure(baseURL) && (downloader.HasServerResponded() || downloader.IsCertificateRefused()))
        m_siteHasHttps = true;
    m_proxyFailed = downloader.HasProxyFailed();
    if (!fetched) {
        uint32_t code = 0;
        std::wstring text;
        downloader.GetLastError(code, text);
        m_errorMessage = FormatErrorLine(MakeResult(code), text);
    }
    return fetched;
}

void PackageListPreload::Read()
{
    const std::wstring listType = GetPackageListNodeType();
    for (const HVNodePtr& node : LoadNodesFromFile(GetListsTempFolder() + GetPackageListFileName())) {
        if (node.GetType() != listType)
            continue;
        const std::vector<HVNodePtr> packages = node.GetChildren();
        m_lists.emplace_back(packages.begin(), packages.end());
    }
}
