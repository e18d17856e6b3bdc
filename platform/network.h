#pragma once
// The user's proxy settings, URL escaping, and the calls for network shares and other users' identities, which this
// system cannot serve: they fail with ERROR_NOT_SUPPORTED and never pretend.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

struct ProxyConfiguration {
    bool autoDetect = false;
    std::wstring autoConfigUrl;
    std::wstring proxy; // "host:port", or a list such as "http=a:1;https=b:2"
    std::wstring proxyBypass;
};
// The desktop's proxy settings of the current user; everything empty when none are set.
BOOL GetUserProxyConfiguration(ProxyConfiguration& configuration);

// Keeps URL delimiters and existing escapes, encodes blanks, control characters and everything beyond ASCII (UTF-8).
std::wstring EscapeUrlText(std::wstring_view url);
std::wstring UnescapeUrlText(std::wstring_view url);

BOOL LogonUserW(const wchar_t* user, const wchar_t* domain, const wchar_t* password, DWORD logonType, HANDLE* token);
BOOL ImpersonateLoggedOnUser(HANDLE token);
BOOL RevertToSelf();
DWORD WNetAddConnection2W(const wchar_t* remoteName, const wchar_t* password, const wchar_t* user);
DWORD WNetCancelConnection2W(const wchar_t* remoteName);
