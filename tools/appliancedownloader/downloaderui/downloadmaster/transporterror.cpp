#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"

#include "common/errorhandling/errortext.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <cpprest/http_msg.h>
#include <openssl/err.h>
#include <openssl/sslerr.h>

#include <cerrno>
#include <string_view>

namespace {

// The library loses the category of its errors: a value above all errno values is a packed OpenSSL code.
bool IsTlsError(int value)
{
    return ERR_GET_LIB(static_cast<unsigned>(value)) != 0;
}

} // namespace

HRESULT ClassifyTransportError(const web::http::http_exception& error, bool viaProxy)
{
    const int value = error.error_code().value();
    const std::string_view message = error.what();

    // Small values mean several things, so the order of these tests matters.
    if (value == ECANCELED)
        return E_ABORT;
    if (value == ETIMEDOUT)
        return HRESULT_FROM_WIN32(ERROR_WINHTTP_TIMEOUT);
    if (message.starts_with("Error resolving"))
        return viaProxy ? WEB_E_PROXY_NOT_FOUND : HRESULT_FROM_WIN32(ERROR_WINHTTP_NAME_NOT_RESOLVED);
    if (message.starts_with("Failed to connect"))
        return viaProxy ? WEB_E_PROXY_UNREACHABLE : HRESULT_FROM_WIN32(ERROR_WINHTTP_CANNOT_CONNECT);
    if (message.starts_with("Expected a 200 response from proxy"))
        return message.ends_with(" 407") || message.ends_with(" 401") ? WEB_E_PROXY_WANTS_LOGIN : WEB_E_PROXY_REFUSES;
    if (IsTlsError(value) && ERR_GET_REASON(static_cast<unsigned>(value)) == SSL_R_CERTIFICATE_VERIFY_FAILED)
        return HRESULT_FROM_WIN32(ERROR_WINHTTP_SECURE_FAILURE);
    if (message.starts_with("Error in SSL handshake"))
        return WEB_E_NO_HTTPS;
    if (message.starts_with("Invalid "))
        return HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE);
    return HRESULT_FROM_WIN32(ERROR_WINHTTP_CONNECTION_ERROR);
}

void ThrowTransportError(HRESULT code, const std::wstring& proxy)
{
    const std::wstring detail = proxy.empty() ? L"" : L" (proxy " + proxy + L")";
    ThrowHR(SetErrorInfoFromHResultWithText(code, detail.c_str()));
}

void ThrowIfLoginPage(const std::wstring& path)
{
    std::string start(1024, '\0');
    DWORD size = 0;
    const FileHandle file(
        CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL));
    if (!file.IsValid() || !ReadFile(file.Get(), start.data(), DWORD(start.size()), &size))
        return; // the caller reports that when it reads the file
    const std::wstring text = to_lower_invariant(std::wstring(start.begin(), start.end()));
    if (text.find(L"<html") != text.npos || text.find(L"<!doctype html") != text.npos)
        ThrowHR(WEB_E_LOGIN_PAGE);
}
