#include "platform/proxy.h"

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/shell.h"
#include "platform/text.h"

#include <arpa/inet.h>

#include <algorithm>
#include <map>
#include <string_view>

namespace {

std::wstring EscapeLogin(std::wstring_view text)
{
    std::wstring escaped;
    for (const wchar_t character : text)
        escaped += character == L'%' || character == L':' || character == L'@'
                       ? FormatText(L"%%%02X", unsigned(character))
                       : std::wstring(1, character);
    return escaped;
}

// "[user:password@]host:port" from a text such as "http://user:password@host:8080/" or "http://host 8080". A SOCKS
// proxy keeps its mark.
std::wstring EntryFromUrl(std::wstring url)
{
    const size_t scheme = url.find(L"://");
    const bool hasScheme = scheme != url.npos && scheme == url.find(L':');
    const bool isSocks = hasScheme && url.starts_with(L"socks");
    if (hasScheme)
        url.erase(0, scheme + 3);
    if (const size_t blank = url.find(L' ', url.rfind(L'@') + 1); blank != url.npos)
        url[blank] = L':';
    while (url.ends_with(L'/'))
        url.pop_back();
    return isSocks ? SocksProxyPrefix + url : url;
}

// On a desktop, the proxy for http also serves https unless that has one of its own, and the one for SOCKS serves what
// is left.
void SetDesktopProxies(ProxyConfiguration& configuration, const std::wstring& http, const std::wstring& https,
                       const std::wstring& socks)
{
    const std::wstring rest = socks.empty() || socks.starts_with(SocksProxyPrefix) ? socks : SocksProxyPrefix + socks;
    configuration.http = http.empty() ? rest : http;
    configuration.https = https.empty() ? configuration.http : https;
}

// Keys such as "org.gnome.system.proxy.http host" with the values as the settings tool prints them.
std::map<std::string, std::string, std::less<>> ParseDesktopSettings(std::string_view rest)
{
    std::map<std::string, std::string, std::less<>> settings;
    while (!rest.empty()) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        const size_t valueStart = line.find(' ', line.find(' ') + 1);
        if (valueStart != line.npos)
            settings.emplace(line.substr(0, valueStart), line.substr(valueStart + 1));
    }
    return settings;
}

// The settings tool prints a text in single or double quotes, with backslash escapes. Other values pass unchanged.
std::string Unquote(const std::string& value)
{
    if (value.size() < 2 || (value[0] != '\'' && value[0] != '"'))
        return value;
    std::string text;
    for (size_t i = 1; i + 1 < value.size(); ++i)
        text += value[i] == '\\' ? value[++i] : value[i];
    return text;
}

BOOL ReadGnomeProxy(ProxyConfiguration& configuration, bool isGnome)
{
    configuration.source = L"gsettings";
    std::string output;
    if (!RunProgram(L"gsettings", {L"list-recursively", L"org.gnome.system.proxy"}, output)) {
        // The tool may be missing. It fails where these settings are not installed, as they always are with GNOME.
        const DWORD error = GetLastError();
        return error == ERROR_FILE_NOT_FOUND || (error == ERROR_GEN_FAILURE && !isGnome);
    }
    const auto settings = ParseDesktopSettings(output);
    const auto valueOf = [&](std::string_view key) {
        const auto setting = settings.find("org.gnome.system.proxy" + std::string(key));
        return setting == settings.end() ? std::wstring() : WideFromUtf8(Unquote(setting->second));
    };
    const auto loginPart = [&](std::string_view key) { return EscapeLogin(valueOf(key)); };
    const auto proxyOf = [&](const std::string& kind) {
        const std::wstring host = valueOf(kind + " host");
        if (host.empty())
            return std::wstring();
        // The login is stored for the http proxy, and is not sent to another host.
        const bool hasLogin = valueOf(".http use-authentication") == L"true" && host == valueOf(".http host");
        const std::wstring login =
            loginPart(".http authentication-user") + L':' + loginPart(".http authentication-password");
        return (hasLogin ? login + L'@' : L"") + EntryFromUrl(host) + L':' + valueOf(kind + " port");
    };
    const std::wstring mode = valueOf(" mode");
    if (mode == L"manual") {
        SetDesktopProxies(configuration, proxyOf(".http"), proxyOf(".https"), proxyOf(".socks"));
        for (const wchar_t c : valueOf(" ignore-hosts")) {
            if (c != L'[' && c != L']' && c != L' ' && c != L'\'')
                configuration.proxyBypass += c == L',' ? L';' : c;
        }
    } else if (mode == L"auto") {
        configuration.autoDetect = valueOf(" autoconfig-url").empty();
    } else if (mode != L"none") {
        return FailWith(ERROR_INVALID_DATA);
    }
    return TRUE;
}

BOOL ReadKdeProxy(ProxyConfiguration& configuration)
{
    const std::wstring file = PathFromLocal(GetConfigFolder() + "/kioslaverc");
    configuration.source = DisplayPath(file);
    std::string content;
    if (!ReadWholeFile(file.c_str(), content))
        return IsMissingFileError(GetLastError());
    const auto valueOf = [&](std::wstring_view key) {
        return ReadIniValue(file, L"Proxy Settings", key).value_or(L"");
    };
    const std::wstring type = valueOf(L"ProxyType");
    if (type == L"1") {
        SetDesktopProxies(configuration, EntryFromUrl(valueOf(L"httpProxy")), EntryFromUrl(valueOf(L"httpsProxy")),
                          EntryFromUrl(valueOf(L"socksProxy")));
        configuration.proxyBypass = valueOf(L"NoProxyFor");
    } else if (type == L"3") {
        configuration.autoDetect = true;
    } else if (!type.empty() && type != L"0" && type != L"2" && type != L"4") { // none, a script, the environment
        return FailWith(ERROR_INVALID_DATA);
    }
    return TRUE;
}

// Without a desktop there are no desktop settings to query.
BOOL ReadDesktopProxy(ProxyConfiguration& configuration)
{
    const std::wstring desktop = GetEnvironmentValue(L"XDG_CURRENT_DESKTOP").value_or(L"");
    if (desktop.empty())
        return TRUE;
    return desktop.find(L"KDE") != desktop.npos ? ReadKdeProxy(configuration)
                                                : ReadGnomeProxy(configuration, desktop.find(L"GNOME") != desktop.npos);
}

bool IsUsable(const std::wstring& proxy)
{
    return !proxy.empty() && !proxy.starts_with(SocksProxyPrefix);
}

void ReadEnvironmentProxy(ProxyConfiguration& configuration)
{
    const auto read = [&](std::wstring& proxy, const std::wstring& variable) {
        const std::wstring entry = EntryFromUrl(variable);
        if (entry.empty())
            return; // a SOCKS proxy of the desktop remains, so that nothing goes past it
        proxy = entry;
        configuration.fromEnvironment = true;
    };
    // HTTP_PROXY in capitals is not read: a web server sets it from a request header for the programs that it starts.
    const std::wstring all = GetEnvironmentValue(L"all_proxy").value_or(L"");
    const std::wstring http = GetEnvironmentValue(L"http_proxy", true).value_or(L"");
    const std::wstring https = GetEnvironmentValue(L"https_proxy").value_or(L"");
    read(configuration.http, http.empty() ? all : http);
    read(configuration.https, https.empty() ? all : https);
    if (configuration.fromEnvironment)
        configuration.proxyBypass = GetEnvironmentValue(L"no_proxy").value_or(L"");
}

std::wstring ToLower(std::wstring_view text)
{
    std::wstring lower(text);
    std::ranges::transform(lower, lower.begin(), LowerInvariant);
    return lower;
}

bool IsInDomain(std::wstring_view host, std::wstring_view domain)
{
    return host == domain || (host.ends_with(domain) && host[host.size() - domain.size() - 1] == L'.');
}

bool IsLocalHost(const std::wstring& host)
{
    in_addr address{};
    if (inet_pton(AF_INET, Utf8FromWide(host).c_str(), &address) == 1)
        return ntohl(address.s_addr) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET;
    return IsInDomain(host, L"localhost") || host == L"[::1]";
}

} // namespace

bool ProxyConfiguration::IsDirectHost(std::wstring_view host) const
{
    if (!fromEnvironment)
        return false;
    const std::wstring name = ToLower(host);
    const std::wstring list = ToLower(proxyBypass);
    for (std::wstring_view rest = list; !rest.empty();) {
        const std::wstring_view entry = rest.substr(0, rest.find_first_of(L",; "));
        rest.remove_prefix(std::min(entry.size() + 1, rest.size()));
        const size_t domainStart = entry.find_first_not_of(L"*.");
        if (entry == L"*" || (domainStart != entry.npos && IsInDomain(name, entry.substr(domainStart))))
            return true;
    }
    return IsLocalHost(name);
}

BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration)
{
    configuration = {};
    if (!ReadDesktopProxy(configuration))
        return FALSE;
    if (!IsUsable(configuration.http) && !IsUsable(configuration.https))
        ReadEnvironmentProxy(configuration);
    return TRUE;
}
