#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"
#include "platform/url.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include <cpprest/http_client.h>
#include <cpprest/uri_builder.h>

#include <algorithm>
#include <string_view>

namespace {

constexpr int DefaultProxyPort = 80;

[[noreturn]] void Refuse(HRESULT reason, const std::wstring& detail)
{
    ThrowHR(SetErrorInfoFromHResultWithText(reason, (L": " + detail).c_str()));
}

// A password may hold a "/", "?" or "#" that nobody has escaped. Then a part of it stands in the place of the port.
bool HasLogin(std::wstring_view server)
{
    const size_t port = server.rfind(L':');
    return server.find(L'@') != server.npos ||
           (port != server.npos && server.find_first_not_of(L"0123456789]", port + 1) != server.npos);
}

// "user:password", with escapes.
web::credentials ParseLogin(const std::wstring& login)
{
    const size_t userEnd = std::min(login.find(L':'), login.size());
    const std::wstring password = login.substr(std::min(userEnd + 1, login.size()));
    return {Utf8FromWide(UnescapeUrlText(login.substr(0, userEnd))), Utf8FromWide(UnescapeUrlText(password))};
}

web::web_proxy MakeProxy(const std::wstring& entry)
{
    const size_t loginEnd = entry.rfind(L'@');
    const std::wstring server = entry.substr(loginEnd + 1);
    LOG(DBG, L"Proxy:" << server);
    if (entry.starts_with(SocksProxyPrefix))
        Refuse(WEB_E_SOCKS_PROXY, server);

    web::uri address;
    try {
        address = web::uri("http://" + Utf8FromWide(server));
    } catch (const web::uri_exception&) {
    }
    if (address.host().empty())
        Refuse(WEB_E_INVALID_PROXY, server);
    if (address.port() <= 0)
        address = web::uri_builder(address).set_port(DefaultProxyPort).to_uri();

    web::web_proxy proxy(WithoutBrackets(address));
    if (loginEnd != entry.npos)
        proxy.set_credentials(ParseLogin(entry.substr(0, loginEnd)));
    return proxy;
}

ProxyConfiguration ReadSettings()
{
    ProxyConfiguration settings;
    if (!GetUserProxyConfiguration(settings)) {
        const HRESULT reason = HRESULT_FROM_WIN32(GetLastError());
        Refuse(WEB_E_PROXY_SETTINGS, settings.source + L": " + LookupErrorMessage(reason));
    }
    return settings;
}

} // namespace

std::wstring HideLogin(const std::wstring& url)
{
    constexpr std::wstring_view schemeEnd = L"://";
    const size_t start = url.find(schemeEnd) + schemeEnd.size();
    const size_t loginEnd = url.rfind(L'@');
    if (url.find(schemeEnd) == url.npos || loginEnd == url.npos || loginEnd < start)
        return url;
    const size_t serverEnd = url.find_first_of(L"/?#", start);
    return HasLogin(url.substr(start, serverEnd - start)) ? url.substr(0, start) + L"***" + url.substr(loginEnd) : url;
}

web::uri GetRequestAddress(const std::wstring& url)
{
    web::uri address(EscapeAddress(HideLogin(url)));
    if (!address.user_info().empty())
        ThrowHR(WEB_E_LOGIN_IN_ADDRESS);
    if (address.scheme() != "http" && address.scheme() != "https")
        ThrowHR(WEB_E_NO_WEB_ADDRESS);
    return address;
}

web::uri FollowAddress(const web::uri& source, const std::wstring& target)
{
    const web::uri address = GetRequestAddress(WideFromUtf8(source.resolve_uri(EscapeAddress(HideLogin(target)))));
    if (source.scheme() == "https" && address.scheme() != "https")
        Refuse(WEB_E_LEAVES_HTTPS, WideFromUtf8(address.to_string()));
    return address;
}

void CheckTarget(const std::wstring& source, const std::wstring& target)
{
    FollowAddress(GetRequestAddress(source), target);
}

CWebProxy* CWebProxy::GetInstance()
{
    static CWebProxy instance;
    return &instance;
}

void CWebProxy::InitProxy()
{
    TraceScope trace(DBG, L"CWebProxy::InitProxy");
    std::optional<ProxyConfiguration> settings = ReadSettings();
    std::lock_guard lock(m_mutex);
    m_settings.swap(settings);
}

web::web_proxy CWebProxy::GetProxy(const web::uri& address, std::wstring& setting)
{
    std::unique_lock lock(m_mutex);
    if (!m_settings)
        m_settings = ReadSettings();
    const ProxyConfiguration settings = *m_settings;
    lock.unlock();

    setting = address.scheme() == "https" ? settings.https : settings.http;
    if (!setting.empty() && !settings.IsDirectHost(WideFromUtf8(address.host())))
        return MakeProxy(setting);
    setting.clear();
    LOG(DBG, L"Proxy: " << (settings.autoDetect ? L"use_auto_discover" : L"disabled"));
    return settings.autoDetect ? web::web_proxy::use_auto_discovery : web::web_proxy::disabled;
}
