#include "tools/appliancedownloader/downloaderui/downloadmaster/memorygrowthguard.h"

#include "platform/process.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/filerequest.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"

#include <algorithm>

bool MemoryGrowthGuard::IsLimitExceeded()
{
    constexpr int64_t MaximumGrowth = 128 << 20;
    const uint64_t memory = GetProcessMemory();
    const std::chrono::nanoseconds transferTime = GetTransferThreadTime();
    if (m_hasSample && transferTime != m_transferTime && !FileRequest::IsAnyBodyChunked())
        m_growth = std::max<int64_t>(0, m_growth + int64_t(memory) - int64_t(m_memory));
    m_hasSample = true;
    m_memory = memory;
    m_transferTime = transferTime;
    return m_growth > MaximumGrowth;
}
