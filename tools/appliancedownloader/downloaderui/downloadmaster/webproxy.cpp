#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "platform/proxy.h"
#include "platform/text.h"
#include "platform/url.h"

#include <cpprest/http_client.h>

#include <optional>
#include <string>
#include <string_view>

namespace {

constexpr std::wstring_view HttpEntry = L"http=";

// The settings may name one proxy, or a list with one for each scheme: "http=one:8080;https=two:8080".
std::wstring ChooseEntry(const std::wstring& proxies)
{
    std::wstring chosen;
    for (const std::wstring& piece : SplitString(proxies, L";", SplitSkipEmpty)) {
        const std::wstring entry = Trim(piece);
        if (entry.starts_with(HttpEntry))
            return entry.substr(HttpEntry.size());
        if (chosen.empty())
            chosen = entry.substr(entry.find(L'=') + 1); // npos + 1 is 0: an entry without a scheme is taken whole
    }
    return chosen;
}

std::wstring_view WithoutScheme(std::wstring_view address)
{
    const size_t separator = address.find(L"://");
    return separator == address.npos ? address : address.substr(separator + 3);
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

std::optional<web::web_proxy> ProxyFromText(const std::wstring& text)
{
    const std::wstring entry = ChooseEntry(text);
    const std::wstring_view address = WithoutScheme(entry);
    const std::wstring_view server = WithoutUser(address);
    LOG(DBG, L"Proxy:" << server);
    try {
        const web::uri uri("http://" + Utf8FromWide(server));
        if (!uri.host().empty()) {
            web::web_proxy proxy(uri);
            SetCredentials(proxy, address);
            return proxy;
        }
    } catch (const web::uri_exception&) {
    }
    LOG(WARN, L"The proxy setting names no usable proxy; connecting directly");
    return std::nullopt;
}

web::web_proxy ChooseProxy(const ProxyConfiguration& settings)
{
    if (!settings.proxy.empty())
        return ProxyFromText(settings.proxy).value_or(web::web_proxy(web::web_proxy::disabled));
    if (settings.autoDetect) {
        LOG(DBG, L"Proxy: use_auto_discover");
        return web::web_proxy::use_auto_discovery;
    }
    LOG(DBG, L"Proxy: disabled");
    return web::web_proxy::disabled;
}

} // namespace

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
    auto proxy = std::make_shared<const web::web_proxy>(ChooseProxy(settings));
    std::lock_guard lock(m_mutex);
    m_proxy.swap(proxy);
}

web::web_proxy CWebProxy::GetProxy() const
{
    std::lock_guard lock(m_mutex);
    return m_proxy ? *m_proxy : web::web_proxy();
}
