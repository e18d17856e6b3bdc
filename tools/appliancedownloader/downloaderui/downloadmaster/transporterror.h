#pragma once
// Classifies the HTTP library's exceptions for failed connections and transfers.

#include <cpprest/http_msg.h>

#include <cstdint>

// Returns E_ABORT or one of the ERROR_WINHTTP numbers.
uint32_t TransportErrorCode(const web::http::http_exception& error);

// The user's proxy failed or refused the connection, so nothing is known about the server.
bool IsProxyError(const web::http::http_exception& error);

// The server's certificate did not verify: untrusted, expired, or issued for another name.
bool IsCertificateError(const web::http::http_exception& error);
