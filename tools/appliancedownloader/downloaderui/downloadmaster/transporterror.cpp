#include "tools/appliancedownloader/downloaderui/downloadmaster/transporterror.h"

#include "platform/errors.h"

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

uint32_t TransportErrorCode(const web::http::http_exception& error)
{
    const int value = error.error_code().value();
    const std::string_view message = error.what();

    // Small values mean several things, so the order of these tests matters.
    if (value == ECANCELED)
        return uint32_t(E_ABORT);
    if (value == ETIMEDOUT)
        return ERROR_WINHTTP_TIMEOUT;
    if (message.starts_with("Error resolving"))
        return ERROR_WINHTTP_NAME_NOT_RESOLVED;
    if (message.starts_with("Failed to connect") || message.starts_with("Expected a 200 response from proxy"))
        return ERROR_WINHTTP_CANNOT_CONNECT;
    if (IsTlsError(value))
        return ERROR_WINHTTP_SECURE_FAILURE;
    if (message.starts_with("Invalid "))
        return ERROR_WINHTTP_INVALID_SERVER_RESPONSE;
    return ERROR_WINHTTP_CONNECTION_ERROR;
}

bool IsProxyError(const web::http::http_exception& error)
{
    return std::string_view(error.what()).find("proxy") != std::string_view::npos;
}

bool IsCertificateError(const web::http::http_exception& error)
{
    const int value = error.error_code().value();
    return IsTlsError(value) && ERR_GET_REASON(static_cast<unsigned>(value)) == SSL_R_CERTIFICATE_VERIFY_FAILED;
}
