#pragma once
// The user's proxy, which all transfers use.

#include <memory>
#include <mutex>

namespace web {
class uri;
class web_proxy;
} // namespace web

class CWebProxy {
public:
    static CWebProxy* GetInstance();

    // Reads the user's settings again; running transfers keep their proxy. Throws HRX and leaves the proxy
    // unchanged on failure. A front end calls it before its first transfer.
    void InitProxy();
    // Calls InitProxy unless that has succeeded. Reading the settings may take seconds: never call it on the UI thread.
    void EnsureProxy();

    // The proxy for a request to this address. Connections are direct before the first InitProxy.
    web::web_proxy GetProxy(const web::uri& address) const;

private:
    struct Proxies;

    CWebProxy() = default;

    mutable std::mutex m_mutex;
    std::shared_ptr<const Proxies> m_proxies;
};
