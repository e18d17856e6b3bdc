#pragma once
// The HTTP library's clients: one for each server and proxy, shared by all transfers, so that connections and the
// loaded certificates are reused.

#include <chrono>
#include <functional>
#include <memory>
#include <string>

namespace web {
class uri;
namespace http::client {
class http_client;
}
} // namespace web

// Gives the HTTP library a single thread; later calls do nothing. Call it first in main: left alone, the library starts
// forty threads, and cancelling an encrypted transfer can then crash the process.
void InitializeTransferThread();
std::chrono::nanoseconds GetTransferThreadTime(); // the processor time that this thread has used

// Thread-safe. The client uses the proxy that CWebProxy now has for the address, and follows no redirects. Throws HRX
// when that proxy cannot be used. A new client first looks for an address that responds (respondingaddress.h); this can
// take seconds, in which it calls `whileWaiting` every 50 ms.
//
// The client's base URI and proxy may have the address that responds in place of the name. `proxyName` becomes the text
// for messages, "host:port" as in the settings; empty without a proxy.
std::shared_ptr<web::http::client::http_client> GetHttpClient(
    const web::uri& address, const std::function<void()>& whileWaiting = [] {}, std::wstring* proxyName = nullptr);

// The next request gets a new client: the network may have changed, and the address that responded may be dead now.
// simpledownloader.h tells after which failures this is called.
void ForgetHttpClient(const std::shared_ptr<web::http::client::http_client>& client);

// How long a server may stay silent; the default is 120 seconds. For tests. Existing clients keep their time-out.
void SetTransferTimeout(std::chrono::milliseconds timeout);
