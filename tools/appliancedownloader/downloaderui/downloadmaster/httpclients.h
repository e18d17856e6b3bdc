#pragma once
// The HTTP library's clients: one for each server and proxy, shared by all transfers, so that connections and the
// loaded certificates are used again.

#include <chrono>
#include <memory>

namespace web {
class uri;
namespace http::client {
class http_client;
}
} // namespace web

// Gives the HTTP library its one thread; later calls do nothing. First thing in main: a library that has started on its
// own has forty, and cancelling an encrypted transfer can then end the process.
void InitializeTransferThread();

// Any thread. Goes through the proxy that CWebProxy holds now; follows no redirects.
std::shared_ptr<web::http::client::http_client> GetHttpClient(const web::uri& address);

// How long a server may stay silent, 120 seconds at first. Meant for tests; clients that exist keep what they have.
void SetTransferTimeout(std::chrono::milliseconds timeout);
