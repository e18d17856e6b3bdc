#include "tools/appliancedownloader/downloaderui/downloadmaster/respondingaddress.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>

#include <chrono>
#include <future>
#include <list>
#include <thread>

using boost::asio::ip::tcp;

namespace {

constexpr std::chrono::milliseconds PollInterval(50);
constexpr std::chrono::milliseconds HeadStart(250); // of each address before the next one is tried beside it
constexpr std::chrono::seconds Limit(5);

std::string Search(const std::string& host, int port)
{
    boost::asio::io_context context;
    boost::system::error_code failure;
    const tcp::resolver::results_type addresses =
        tcp::resolver(context).resolve(host, std::to_string(port), tcp::resolver::address_configured, failure);
    if (addresses.size() < 2)
        return {};

    std::list<tcp::socket> sockets;
    tcp::endpoint responding;
    for (const auto& address : addresses) {
        sockets.emplace_back(context).async_connect(address, [&, address](const boost::system::error_code& error) {
            if (!error && responding == tcp::endpoint())
                responding = address;
        });
        context.restart();
        context.run_one_for(HeadStart);
        if (responding != tcp::endpoint())
            break;
    }
    while (responding == tcp::endpoint() && context.run_one_for(Limit) != 0) {
    }
    // The library looks the name up again, and addresses of the same kind may then come in another order.
    const tcp::endpoint first = addresses.begin()->endpoint();
    const bool staysFirst = first.protocol() != std::next(addresses.begin())->endpoint().protocol();
    const bool mayUseName = responding == tcp::endpoint() || (responding == first && staysFirst);
    return mayUseName ? "" : responding.address().to_string();
}

} // namespace

std::string FindRespondingAddress(const std::string& host, int port, const std::function<void()>& whileWaiting)
{
    // A name server may stay silent for a minute, and nothing can interrupt that call: its thread is left alone.
    std::packaged_task<std::string()> search([host, port] { return Search(host, port); });
    std::future<std::string> address = search.get_future();
    std::thread(std::move(search)).detach();
    for (const auto start = std::chrono::steady_clock::now(); std::chrono::steady_clock::now() - start < 2 * Limit;) {
        if (address.wait_for(PollInterval) == std::future_status::ready)
            return address.get();
        whileWaiting();
    }
    return {};
}
