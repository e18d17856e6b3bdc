#include "platform/proxy.h"

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/shell.h"
#include "platform/text.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <vector>

namespace {

std::wstring JoinProxies(const std::wstring& http, const std::wstring& https)
{
    if (https.empty() || http == https)
        return http;
    return (http.empty() ? L"" : L"http=" + http + L";") + L"https=" + https;
}

// Keys such as "org.gnome.system.proxy.http host" with the values as the settings tool prints them.
std::map<std::string, std::string, std::less<>> ReadDesktopSettings(const wchar_t* schema)
{
    std::map<std::string, std::string, std::less<>> settings;
    std::string output;
    if (!RunProgram(L"gsettings", {L"list-recursively", schema}, output))
        return settings;
    for (std::string_view rest = output; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        const size_t valueStart = line.find(' ', line.find(' ') + 1);
        if (valueStart != line.npos)
            settings.emplace(line.substr(0, valueStart), line.substr(valueStart + 1));
    }
    return settings;
}

void ReadGnomeProxy(ProxyConfiguration& configuration)
{
    const auto settings = ReadDesktopSettings(L"org.gnome.system.proxy");
    const auto valueOf = [&](std::string_view key) {
        const auto setting = settings.find("org.gnome.system.proxy" + std::string(key));
        std::string value = setting == settings.end() ? std::string() : setting->second;
        std::erase(value, '\'');
        return WideFromUtf8(value);
    };
    const auto proxyOf = [&](const std::string& kind) {
        const std::wstring host = valueOf(kind + " host");
        return host.empty() ? host : host + L":" + valueOf(kind + " port");
    };
    const std::wstring mode = valueOf(" mode");
    if (mode == L"manual") {
        configuration.proxy = JoinProxies(proxyOf(".http"), proxyOf(".https"));
        for (const wchar_t c : valueOf(" ignore-hosts")) {
            if (c != L'[' && c != L']' && c != L' ')
                configuration.proxyBypass += c == L',' ? L';' : c;
        }
    } else if (mode == L"auto") {
        configuration.autoConfigUrl = valueOf(" autoconfig-url");
        configuration.autoDetect = configuration.autoConfigUrl.empty();
    }
}

void ReadKdeProxy(ProxyConfiguration& configuration)
{
    const std::wstring file = PathFromLocal(GetConfigFolder() + "/kioslaverc");
    const auto valueOf = [&](std::wstring_view key) {
        return ReadIniValue(file, L"Proxy Settings", key).value_or(L"");
    };
    // Written "http://host 8080" or "http://host:8080".
    const auto proxyOf = [&](std::wstring_view key) {
        std::wstring proxy = valueOf(key);
        if (const size_t scheme = proxy.find(L"://"); scheme != proxy.npos)
            proxy.erase(0, scheme + 3);
        if (const size_t blank = proxy.find(L' '); blank != proxy.npos)
            proxy[blank] = L':';
        while (proxy.ends_with(L'/'))
            proxy.pop_back();
        return proxy;
    };
    const std::wstring type = valueOf(L"ProxyType");
    if (type == L"1") {
        configuration.proxy = JoinProxies(proxyOf(L"httpProxy"), proxyOf(L"httpsProxy"));
        configuration.proxyBypass = valueOf(L"NoProxyFor");
    } else if (type == L"2") {
        configuration.autoConfigUrl = valueOf(L"Proxy Config Script");
    } else if (type == L"3") {
        configuration.autoDetect = true;
    }
}

} // namespace

BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration)
{
    configuration = {};
    // Without a desktop there are no settings of one, and nothing to ask.
    const std::wstring desktop = GetEnvironmentValue(L"XDG_CURRENT_DESKTOP").value_or(L"");
    if (desktop.find(L"KDE") != desktop.npos)
        ReadKdeProxy(configuration);
    else if (!desktop.empty())
        ReadGnomeProxy(configuration);
    return TRUE;
}
