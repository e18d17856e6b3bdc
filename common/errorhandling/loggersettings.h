#pragma once
// The settings of section "Logger". They are reread every five seconds, so the level can change while the program runs.
// Thread-safe.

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

    // These two are called for every log line; each costs a clock read and a load.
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
    std::wstring GetLogFolder();          // with a trailing separator; created if missing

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
