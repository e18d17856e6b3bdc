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

    bool autoDetect = false;
    // The proxies for http and for https addresses, as "host:port"; empty without one. The port may be missing, and the
    // host may follow "user:password@", which must not be logged. A SOCKS proxy begins with SocksProxyPrefix.
    std::wstring http;
    std::wstring https;
    std::wstring proxyBypass;
    bool fromEnvironment = false;
    std::wstring source; // for messages: the file or program that was asked for the desktop's settings
};

// Reads the proxies of the user's desktop. Where it names none that can be used, such as a SOCKS proxy or a script that
// chooses one, reads http_proxy, https_proxy, all_proxy and no_proxy from the environment. Without these, everything is
// empty, or the SOCKS proxy remains.
//
// Settings that exist but cannot be read are a failure: returns FALSE, sets the last error and leaves the source.
BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration);
