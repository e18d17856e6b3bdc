#pragma once
// What to tell the user when a transfer fails on the way.

#include "platform/errors.h"

#include <string>

namespace web::http {
class http_exception;
}

// Returns a code from webroute.h, E_ABORT or one of the ERROR_WINHTTP numbers. `viaProxy`: the connection was to go
// through a proxy, so a server that cannot be reached is the proxy.
HRESULT ClassifyTransportError(const web::http::http_exception& error, bool viaProxy);

// Throws HRX with the code's text, which also names the proxy, if there was one.
[[noreturn]] void ThrowTransportError(HRESULT code, const std::wstring& proxy);

// Throws HRX when the file is a web page. Networks that want a login, as in hotels, send their own page for every file.
void ThrowIfLoginPage(const std::wstring& path);
