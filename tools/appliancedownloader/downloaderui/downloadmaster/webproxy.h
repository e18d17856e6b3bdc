#pragma once
// The user's proxy, through which every transfer goes.

#include <memory>
#include <mutex>

namespace web {
class web_proxy;
}

class CWebProxy {
public:
    static CWebProxy* GetInstance();

    // Reads the user's settings again; transfers that run already keep the proxy they have. Throws HRX, and the proxy
    // stays as it was. A front end calls it before its first transfer.
    void InitProxy();

    // Direct connections before the first InitProxy.
    web::web_proxy GetProxy() const;

private:
    CWebProxy() = default;

    mutable std::mutex m_mutex;
    std::shared_ptr<const web::web_proxy> m_proxy;
};
