#pragma once
// Serves the files of a folder on 127.0.0.1, over HTTP or HTTPS, and injects faults on request. Fast enough to measure
// clients with: a thread for each connection, and files go to the socket without passing through this program.
//
// It also works as a proxy. For http addresses it serves its own files, whatever the host; for https it connects to the
// wanted port of this machine. A fault for a connection, such as "*:443", refuses it, or, when it is Short, cuts it.

#include "tests/samplesite/fault.h"

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class SiteConnection;
class SiteCertificate;

class SampleSite {
public:
    struct Options {
        std::filesystem::path folder;
        uint16_t port = 0; // 0: any that is free
        bool encrypted = false;
    };

    explicit SampleSite(const Options& options); // throws std::system_error
    ~SampleSite();                               // cuts all connections
    SampleSite(const SampleSite&) = delete;
    SampleSite& operator=(const SampleSite&) = delete;

    std::string GetAddress() const; // "http://127.0.0.1:40123/"
    // Clients trust the encrypted site when the environment variable SSL_CERT_FILE names this file.
    std::filesystem::path GetCertificateFile() const;

    // The pattern takes "*" and "?" for a path such as "/package/fragment-0001"; the fault added first wins.
    void AddFault(const std::string& pattern, const Fault& fault);
    void ClearFaults();
    int CountRequests(const std::string& pattern) const;
    int CountConnections() const { return m_connectionCount; }

private:
    friend class SiteConnection;

    void Listen(uint16_t port);
    void AcceptConnections();
    Fault TakeFault(const std::string& path); // and counts the request

    const Options m_options;
    std::unique_ptr<SiteCertificate> m_certificate;
    int m_listener = -1;
    uint16_t m_port = 0;
    std::thread m_acceptor;
    std::list<std::unique_ptr<SiteConnection>> m_connections; // used by the acceptor thread, then by the destructor
    std::atomic<int> m_connectionCount = 0;

    struct PlannedFault {
        std::string pattern;
        Fault fault;
    };
    mutable std::mutex m_mutex; // guards the members below
    std::vector<PlannedFault> m_faults;
    std::map<std::string, int> m_requests;
};
