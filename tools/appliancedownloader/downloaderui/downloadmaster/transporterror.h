#pragma once
// What went wrong between this machine and the server, told by the HTTP library's exceptions.

#include <cpprest/http_msg.h>

#include <cstdint>

// E_ABORT or one of the ERROR_WINHTTP numbers.
uint32_t TransportErrorCode(const web::http::http_exception& error);

// The server's certificate did not verify: untrusted, expired, or made out to another name.
bool IsCertificateError(const web::http::http_exception& error);
