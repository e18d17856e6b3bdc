#pragma once
// The user's proxy settings.

#include "platform/errors.h"

#include <string>
#include <string_view>

constexpr wchar_t SocksProxyPrefix[] = L"socks://";

struct ProxyConfiguration {
    // True when the host must be reached without the proxy. Only settings from the environment have such hosts: the
    // local host, and the names in `proxyBypass` with their subdomains ("*" stands for all hosts).
    bool IsDirectHost(std::wstring_view host) const;
    bool HasProxy() const { return !http.empty() || !https.empty(); }

    bool autoDetect = false;
    std::wstring autoConfigUrl;
    // The proxies for http and for https addresses, as "host:port"; empty without one. The port may be missing, and the
    // host may follow "user:password@", which must not be logged. A SOCKS proxy begins with SocksProxyPrefix.
    std::wstring http;
    std::wstring https;
    std::wstring proxyBypass;
    bool fromEnvironment = false;
};

// The proxy settings of the user's desktop. When there is no desktop or it has none: http_proxy, https_proxy,
// all_proxy and no_proxy from the environment. Everything is empty when no proxy is set.
BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration);
