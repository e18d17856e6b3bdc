#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include "platform/text.h"
#include "platform/url.h"

#include <cpprest/uri_builder.h>

#include <utility>

namespace {

// The position after the host and its port; 0 for an address without a host.
size_t FindPathStart(const std::string& url)
{
    constexpr char Delimiters[] = "/?#";
    const size_t first = url.find_first_of(Delimiters);
    const bool hasHost = first != url.npos && url.compare(first, 2, "//") == 0 && (first == 0 || url[first - 1] == ':');
    return hasHost ? std::min(url.find_first_of(Delimiters, first + 2), url.size()) : 0;
}

} // namespace

std::string EscapeAddress(const std::wstring& url)
{
    const std::string text = Utf8FromWide(EscapeUrlText(url));
    const size_t pathStart = FindPathStart(text);
    std::string address = text.substr(0, pathStart);
    bool afterHashSign = false;
    for (const char character : text.substr(pathStart)) {
        if (character == '[' || character == ']' || (character == '#' && std::exchange(afterHashSign, true)))
            address += web::uri::encode_data_string({character});
        else
            address += character;
    }
    return address;
}

web::uri WithoutBrackets(const web::uri& server)
{
    const std::string& host = server.host();
    if (!host.starts_with('['))
        return server;
    return web::uri_builder(server).set_host(host.substr(1, host.size() - 2)).to_uri();
}

std::wstring EscapeFileName(const std::wstring& name)
{
    return WideFromUtf8(web::uri::encode_data_string(Utf8FromWide(name)));
}

// A base URL ends in a slash and a relative location begins with one.
std::wstring ResolveLocation(const std::wstring& baseURL, const std::wstring& location)
{
    return location.starts_with(L"http") ? location : baseURL.substr(0, baseURL.size() - 1) + location;
}
