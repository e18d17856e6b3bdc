#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "platform/proxy.h"
#include "platform/text.h"
#include "platform/url.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include <cpprest/http_client.h>

#include <string>
#include <string_view>

namespace {

// The settings name one proxy for all schemes, or a list: "http=one:8080;https=two:8080". Empty: none for this scheme.
std::wstring ChooseEntry(const std::wstring& proxies, const std::wstring& scheme)
{
    const std::wstring label = scheme + L'=';
    for (const std::wstring& entry : SplitString(proxies, L";", SplitSkipEmpty)) {
        if (entry.starts_with(label))
            return entry.substr(label.size());
        if (entry.find(L'=') == entry.npos)
            return entry;
    }
    return {};
}

std::wstring_view WithoutUser(std::wstring_view address)
{
    return address.substr(address.rfind(L'@') + 1);
}

// The settings may hold "user:password@host:8080", with escapes in the first two.
void SetCredentials(web::web_proxy& proxy, std::wstring_view address)
{
    const size_t end = address.rfind(L'@');
    if (end == address.npos)
        return;
    const std::wstring_view login = address.substr(0, end);
    const std::wstring_view user = login.substr(0, login.find(L':'));
    const std::wstring_view password = login.substr(std::min(login.size(), user.size() + 1));
    proxy.set_credentials({Utf8FromWide(UnescapeUrlText(user)), Utf8FromWide(UnescapeUrlText(password))});
}

web::web_proxy ProxyFromText(const std::wstring& address)
{
    const std::wstring server(WithoutUser(address));
    LOG(DBG, L"Proxy:" << server);
    web::uri uri;
    try {
        uri = web::uri("http://" + Utf8FromWide(server));
    } catch (const web::uri_exception&) {
    }
    if (uri.host().empty()) // connecting directly would go round the proxy that the user wants
        HRX hr = SetErrorInfoFromHResultWithText(E_INVALIDARG, (L": \"" + server + L"\" is no proxy").c_str());
    web::web_proxy proxy(WithoutBrackets(uri));
    SetCredentials(proxy, address);
    return proxy;
}

web::web_proxy ChooseProxy(const ProxyConfiguration& settings, const std::wstring& scheme)
{
    if (const std::wstring entry = ChooseEntry(settings.proxy, scheme); !entry.empty())
        return ProxyFromText(entry);
    if (settings.autoDetect) {
        LOG(DBG, L"Proxy: use_auto_discover");
        return web::web_proxy::use_auto_discovery;
    }
    LOG(DBG, L"Proxy: disabled");
    return web::web_proxy::disabled;
}

} // namespace

struct CWebProxy::Proxies {
    ProxyConfiguration settings;
    web::web_proxy http;
    web::web_proxy https;
};

CWebProxy* CWebProxy::GetInstance()
{
    static CWebProxy instance;
    return &instance;
}

void CWebProxy::InitProxy()
{
    TraceScope trace(DBG, L"CWebProxy::InitProxy");
    ProxyConfiguration settings;
    HRX hr = GetUserProxyConfiguration(settings);
    auto proxies = std::make_shared<const Proxies>(
        Proxies{settings, ChooseProxy(settings, L"http"), ChooseProxy(settings, L"https")});
    std::lock_guard lock(m_mutex);
    m_proxies.swap(proxies);
}

void CWebProxy::EnsureProxy()
{
    {
        std::lock_guard lock(m_mutex);
        if (m_proxies)
            return;
    }
    InitProxy();
}

web::web_proxy CWebProxy::GetProxy(const web::uri& address) const
{
    std::lock_guard lock(m_mutex);
    if (!m_proxies || m_proxies->settings.IsDirectHost(WideFromUtf8(address.host())))
        return web::web_proxy::disabled;
    return address.scheme() == "https" ? m_proxies->https : m_proxies->http;
}
