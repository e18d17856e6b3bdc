#pragma once
// The settings of section "Logger". They are read anew every five seconds, so the level can change while the program
// runs. Any thread may ask.

#include "common/errorhandling/log.h"
#include "common/errorhandling/settingssection.h"
#include "platform/clock.h"

#include <atomic>

namespace LoggerDefaults {
constexpr const wchar_t* Path = L"%TEMP%";
constexpr int MaxSeverity = DBG;
constexpr DWORD RefreshInterval = 5000;  // milliseconds
constexpr DWORD KeepOpenInterval = 5000; // milliseconds
constexpr uint32_t LogFileSizeThresholdMB = 10;
} // namespace LoggerDefaults

class LoggerSettings : public SettingsSection {
public:
    LoggerSettings() : SettingsSection(L"Logger") {}

    // Every log line asks for these two: a look at the clock and a load.
    int GetMaxSeverity()
    {
        RefreshWhenDue();
        return m_maxSeverity.load(std::memory_order_relaxed);
    }
    DWORD GetKeepOpenInterval()
    {
        RefreshWhenDue();
        return m_keepOpenInterval.load(std::memory_order_relaxed);
    }

    uint32_t GetLogFileSizeThresholdMB(); // 0: no limit
    std::wstring GetLogFolder();          // with its trailing separator; made when it is missing

    void Refresh(bool onlyWhenDue = false) noexcept;

private:
    void RefreshWhenDue()
    {
        const DWORD lastRefresh = m_lastRefresh.load(std::memory_order_acquire);
        if (lastRefresh == 0 || GetTickCount() - lastRefresh > LoggerDefaults::RefreshInterval)
            Refresh(true);
    }
    int ReadMaxSeverity();

    std::atomic<DWORD> m_lastRefresh{0}; // 0: never
    std::atomic<int> m_maxSeverity{LoggerDefaults::MaxSeverity};
    std::atomic<DWORD> m_keepOpenInterval{LoggerDefaults::KeepOpenInterval};
};
