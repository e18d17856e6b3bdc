#pragma once
// An https address is fetched over https or not at all, and through the proxy that the user's settings name now.
//
// Whoever makes a request asks here which address it may use, and through which proxy. A failed request is never
// repeated over http or past the proxy. So a site without https needs a base URL that begins with "http://". Proxy
// settings that exist but cannot be read are a failure, and do not count as "no proxy".

#include "platform/proxy.h"

#include <mutex>
#include <optional>
#include <string>

namespace web {
class uri;
class web_proxy;
} // namespace web

// Why an address or a proxy is refused, and what has failed on the way. The texts are in the message table.
constexpr HRESULT WEB_E_LOGIN_IN_ADDRESS = MakeResult(0x80040C01);
constexpr HRESULT WEB_E_LEAVES_HTTPS = MakeResult(0x80040C02);
constexpr HRESULT WEB_E_NO_HTTPS = MakeResult(0x80040C03);
constexpr HRESULT WEB_E_LOGIN_PAGE = MakeResult(0x80040C04);
constexpr HRESULT WEB_E_INVALID_PROXY = MakeResult(0x80040C05);
constexpr HRESULT WEB_E_SOCKS_PROXY = MakeResult(0x80040C06);
constexpr HRESULT WEB_E_PROXY_NOT_FOUND = MakeResult(0x80040C07);
constexpr HRESULT WEB_E_PROXY_UNREACHABLE = MakeResult(0x80040C08);
constexpr HRESULT WEB_E_PROXY_WANTS_LOGIN = MakeResult(0x80040C09);
constexpr HRESULT WEB_E_PROXY_REFUSES = MakeResult(0x80040C0A);
constexpr HRESULT WEB_E_PROXY_SETTINGS = MakeResult(0x80040C0B);
constexpr HRESULT WEB_E_NO_WEB_ADDRESS = MakeResult(0x80040C0C);

// "https://***@site/" for "https://user:secret@site/"; any other address unchanged. The base URL is read through this
// function, so the secret reaches neither the log nor the terminal.
std::wstring HideLogin(const std::wstring& url);

// The address of a request. Throws HRX when it is not one of http or https, or has a login, because none is ever sent.
web::uri GetRequestAddress(const std::wstring& url);

// The address to which `source` leads, by a redirect or by a package's location. Throws HRX when it has a login, or
// when it leaves https.
web::uri FollowAddress(const web::uri& source, const std::wstring& target);
void CheckTarget(const std::wstring& source, const std::wstring& target); // the same without the result

class CWebProxy {
public:
    static CWebProxy* GetInstance();

    // Reads the user's settings again; running transfers keep their proxy. Call it before every start, resume and
    // retry, but not on the UI thread: it may take seconds. Throws HRX when they cannot be read.
    void InitProxy();

    // The proxy for a request to this address. Throws HRX when the settings name one that cannot be used.
    // `setting` becomes the text that names it, which may hold a password and must not be logged.
    web::web_proxy GetProxy(const web::uri& address, std::wstring& setting);

private:
    CWebProxy() = default;

    std::mutex m_mutex;
    std::optional<ProxyConfiguration> m_settings;
};
