#pragma once
// One client of a sample site, served on a thread of its own until it disconnects or this object is destroyed.

#include "tests/samplesite/fault.h"

#include <atomic>
#include <cstdint>
#include <string>
#include <thread>

class SampleSite;
class SiteStream;

class SiteConnection {
public:
    SiteConnection(SampleSite& site, int socket);
    ~SiteConnection();
    SiteConnection(const SiteConnection&) = delete;
    SiteConnection& operator=(const SiteConnection&) = delete;

    bool IsFinished() const { return m_finished; }

private:
    void Run();
    // All return false when the connection is over.
    bool Answer(SiteStream& stream, const std::string& request);
    bool Tunnel(SiteStream& stream, const std::string& server, const Fault& fault);
    bool SendText(SiteStream& stream, const std::string& status, const std::string& header = {});
    bool SendBody(SiteStream& stream, int file, uint64_t size, const Fault& fault);
    bool SendSlowly(SiteStream& stream, int file, uint64_t size, uint64_t bytesPerSecond);
    bool SendChunked(SiteStream& stream, int file, uint64_t size, uint64_t end, uint64_t chunkSize);
    void WaitForClient() const;
    void Reset() const;

    SampleSite& m_site;
    const int m_socket;
    std::atomic<bool> m_finished = false;
    std::thread m_thread;
};
