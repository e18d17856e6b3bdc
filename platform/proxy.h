#pragma once
// The user's proxy settings.

#include "platform/errors.h"

#include <string>

struct ProxyConfiguration {
    bool autoDetect = false;
    std::wstring autoConfigUrl;
    std::wstring proxy; // "host:port", or a list such as "http=a:1;https=b:2"
    std::wstring proxyBypass;
};
// The desktop's proxy settings of the current user; everything empty when none are set.
BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration);
