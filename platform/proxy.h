#pragma once
// The user's proxy settings.

#include "platform/errors.h"

#include <string>
#include <string_view>

struct ProxyConfiguration {
    // True when the host must be reached without the proxy. Only settings from the environment have such hosts: the
    // local host, and the names in `proxyBypass` with their subdomains ("*" stands for all hosts).
    bool IsDirectHost(std::wstring_view host) const;

    bool autoDetect = false;
    std::wstring autoConfigUrl;
    // "host:port" for all schemes, or a list such as "http=a:1;https=b:2". A host may follow "user:password@", in which
    // ";" and "=" are always percent-encoded. Never log this text.
    std::wstring proxy;
    std::wstring proxyBypass;
    bool fromEnvironment = false;
};

// The proxy settings of the user's desktop. When there is no desktop or it has none: http_proxy, https_proxy and
// no_proxy from the environment. Everything is empty when no proxy is set.
BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration);
