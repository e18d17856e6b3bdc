#pragma once
// Protects against a server whose headers never end. The HTTP library collects headers in memory without a limit and
// does not report their size, so the guard watches the memory of the whole process while a request waits for them.
//
// Growth that has another cause is not counted: growth while the library's thread is idle (a window may be opening),
// and growth while a chunked body is being received (the library holds each chunk in memory).

#include <chrono>
#include <cstdint>

class MemoryGrowthGuard {
public:
    // Call it regularly until the headers have come. The first call only takes a sample.
    bool IsLimitExceeded();

private:
    bool m_hasSample = false;
    uint64_t m_memory = 0;
    std::chrono::nanoseconds m_transferTime{};
    int64_t m_growth = 0;
};
