#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/neverdestroyed.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webroute.h"

#include <cpprest/http_client.h>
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

std::shared_ptr<http_client> GetHttpClient(const web::uri& address)
{
    InitializeTransferThread();
    std::wstring setting;
    const web::web_proxy proxy = CWebProxy::GetInstance()->GetProxy(address, setting);
    const web::uri server = WithoutBrackets(address.authority());

    ClientTable& table = Table();
    std::lock_guard lock(table.mutex);
    std::shared_ptr<http_client>& client = table.clients[{server.to_string(), setting}];
    if (!client) {
        http_client_config configuration;
        configuration.set_proxy(proxy);
        configuration.set_timeout(table.timeout);
        configuration.set_max_redirects(0);
        client = std::make_shared<http_client>(server, configuration);
    }
    return client;
}

void SetTransferTimeout(std::chrono::milliseconds timeout)
{
    ClientTable& table = Table();
    std::lock_guard lock(table.mutex);
    table.timeout = timeout;
}
