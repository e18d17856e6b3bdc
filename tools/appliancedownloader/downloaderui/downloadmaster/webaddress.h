#pragma once
// Turns addresses as sites write them into addresses that the strict parser of the HTTP library accepts.

#include <string>

namespace web {
class uri;
}

// Escapes what may not appear in an absolute or relative URL, such as blanks, "|", and "[" after the host. Keeps the
// delimiters and the existing escapes.
std::string EscapeAddress(const std::wstring& url);

// Returns a server's address without the brackets of an IPv6 address, with which the library cannot resolve it.
web::uri WithoutBrackets(const web::uri& server);

// Escapes a file name for use as one segment of a URL: "%", "#" and every other delimiter too.
std::wstring EscapeFileName(const std::wstring& name);

// Returns the whole URL of a package's location, which may be relative to the base URL.
std::wstring ResolveLocation(const std::wstring& baseURL, const std::wstring& location);
