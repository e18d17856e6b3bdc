#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/settingsproviders.h"
#include "common/helpers/strings.h"
#include "platform/files.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <utility>

namespace {

constexpr wchar_t LocationKey[] = L"Location";

std::wstring GetPackageListFileName()
{
    return GetGlobalSetting(L"WebConfig", L"PackageListFileName", LoadStringResource(StringId::DefaultPackageListName));
}

} // namespace

std::wstring GetBaseURL()
{
    std::wstring url;
    if (!TryGetGlobalSetting(L"WebConfig", L"BaseURL", url)) {
        IniSettingsProvider().CheckFiles(); // one that cannot be read may name another site than the default
        url = LoadStringResource(StringId::DefaultBaseURL);
    }
    if (!url.ends_with(L'/'))
        url += L'/';
    return HideLogin(url);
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
    const std::wstring location = m_node.GetStringAttribute(LocationKey);
    CheckTarget(GetBaseURL(), ResolveLocation(GetBaseURL(), location));
    return location;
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
    // The flag stays clear when the file turns out unusable: the next call fetches again.
    if (!std::exchange(m_isFetched, false) && !Fetch(stop))
        return false;
    m_errorMessage.clear();
    Read();
    m_isFetched = !m_lists.empty();
    return true;
}

bool PackageListPreload::Fetch(const std::atomic<bool>& stop)
{
    CWebProxy::GetInstance()->InitProxy();
    for (int attempt = 0; attempt < CSimpleDownloader::ListAttempts && !stop; ++attempt) {
        CSimpleDownloader downloader;
        if (downloader.DownloadFileEx(GetPackageListURL(), GetListsTempFolder(), stop))
            return true;
        uint32_t code = 0;
        std::wstring text;
        downloader.GetLastError(code, text);
        m_errorMessage = FormatErrorLine(MakeResult(code), text);
    }
    if (stop)
        m_errorMessage = FormatErrorLine(E_ABORT, LookupErrorMessage(E_ABORT));
    return false;
}

void PackageListPreload::Read()
{
    const std::wstring path = GetListsTempFolder() + GetPackageListFileName();
    ThrowIfLoginPage(path);
    const std::wstring listType = GetPackageListNodeType();
    for (const HVNodePtr& node : LoadNodesFromFile(path)) {
        if (node.GetType() != listType)
            continue;
        const std::vector<HVNodePtr> packages = node.GetChildren();
        m_lists.emplace_back(packages.begin(), packages.end());
    }
}
