#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/respondingaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <cpprest/http_client.h>
#include <cpprest/uri_builder.h>
#include <pplx/threadpool.h>

#include <pthread.h>

#include <atomic>
#include <map>
#include <mutex>
#include <string>

using web::http::client::http_client;
using web::http::client::http_client_config;

namespace {

struct ClientTable {
    std::mutex mutex;
    std::chrono::milliseconds timeout = std::chrono::seconds(120);
    std::map<std::pair<std::string, std::wstring>, std::shared_ptr<http_client>> clients; // by server and proxy setting
};

// Never destroyed: its connections belong to the library's thread, which ends later than any static object could.
ClientTable& Table()
{
    static NeverDestroyed<ClientTable> table;
    return *table;
}

std::atomic<clockid_t> transferThreadClock = CLOCK_PROCESS_CPUTIME_ID; // until the thread has stored its own

void StoreThreadClock()
{
    clockid_t clock{};
    if (pthread_getcpuclockid(pthread_self(), &clock) == 0)
        transferThreadClock = clock;
}

// Puts the address that responds in place of the server's name, when the library would not find it by itself.
web::uri WithRespondingAddress(const web::uri& server, const std::function<void()>& whileWaiting)
{
    const int defaultPort = server.scheme() == "https" ? 443 : 80;
    const int port = server.is_port_default() ? defaultPort : server.port();
    const std::string address = FindRespondingAddress(server.host(), port, whileWaiting);
    if (address.empty())
        return server;
    LOG(DBG, L"Using " << address << L" for " << server.host());
    return web::uri_builder(server).set_host(address).to_uri();
}

} // namespace

void InitializeTransferThread()
{
    static std::once_flag once;
    std::call_once(once, [] {
        try {
            crossplat::threadpool::initialize_with_threads(1);
        } catch (const std::exception&) {
            LOG(ERR, L"The HTTP library was started before its thread count could be set");
        }
        crossplat::threadpool::shared_instance().service().post(StoreThreadClock);
        pplx::get_ambient_scheduler(); // creates it; the library's own lock around that is hidden from the sanitizer
    });
}

std::chrono::nanoseconds GetTransferThreadTime()
{
    timespec time{};
    clock_gettime(transferThreadClock, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

std::shared_ptr<http_client> GetHttpClient(const web::uri& address, const std::function<void()>& whileWaiting,
                                           std::wstring* proxyName)
{
    InitializeTransferThread();
    std::wstring setting;
    web::web_proxy proxy = CWebProxy::GetInstance()->GetProxy(address, setting);
    if (proxyName && proxy.is_specified())
        *proxyName = WideFromUtf8(proxy.address().host()) + L':' + std::to_wstring(proxy.address().port());
    web::uri server = WithoutBrackets(address.authority());

    ClientTable& table = Table();
    const std::pair key(server.to_string(), setting);
    std::unique_lock lock(table.mutex);
    if (const auto known = table.clients.find(key); known != table.clients.end())
        return known->second;
    lock.unlock();

    if (proxy.is_specified()) {
        const web::credentials login = proxy.credentials();
        proxy = web::web_proxy(WithRespondingAddress(proxy.address(), whileWaiting));
        proxy.set_credentials(login);
    } else {
        server = WithRespondingAddress(server, whileWaiting);
    }

    lock.lock();
    http_client_config configuration;
    configuration.set_proxy(proxy);
    configuration.set_timeout(table.timeout);
    configuration.set_max_redirects(0);
    return table.clients.try_emplace(key, std::make_shared<http_client>(server, configuration)).first->second;
}

void ForgetHttpClient(const std::shared_ptr<http_client>& client)
{
    ClientTable& table = Table();
    std::lock_guard lock(table.mutex);
    std::erase_if(table.clients, [&](const auto& entry) { return entry.second == client; });
}

void SetTransferTimeout(std::chrono::milliseconds timeout)
{
    ClientTable& table = Table();
    std::lock_guard lock(table.mutex);
    table.timeout = timeout;
}
