#include "common/errorhandling/loggersettings.h"

#include "common/errorhandling/datadirectoryresolver.h"
#include "common/errorhandling/keeplasterror.h"
#include "common/errorhandling/logformatter.h"
#include "common/errorhandling/logmanager.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "platform/clock.h"
#include "platform/text.h"

#include <algorithm>

void LoggerSettings::Refresh(bool onlyWhenDue) noexcept
{
    // While one thread refreshes the settings, the others use the old values. Before the first load, each reads them.
    DWORD lastRefresh = m_lastRefresh.load();
    if (onlyWhenDue && lastRefresh != 0 && !m_lastRefresh.compare_exchange_strong(lastRefresh, GetTickCount()))
        return;

    const KeepLastError keepLastError;
    try {
        ClearCache();
        m_maxSeverity = ReadMaxSeverity();
        m_keepOpenInterval = GetNumberOr(L"KeepOpenInterval", LoggerDefaults::KeepOpenInterval);
    } catch (...) {
        DebugOutput(L"LoggerSettings: cannot read the settings");
    }
    m_lastRefresh = GetTickCount();
}

int LoggerSettings::ReadMaxSeverity()
{
    const std::wstring name = Trim(GetValueOr(L"MaxSeverity", {}));
    const auto known = std::find_if(SeverityNames.begin(), SeverityNames.end(),
                                    [&](const wchar_t* severity) { return EqualNoCase(name, severity); });
    return known == SeverityNames.end() ? LoggerDefaults::MaxSeverity : int(known - SeverityNames.begin());
}

uint32_t LoggerSettings::GetLogFileSizeThresholdMB()
{
    return GetNumberOr(L"LogFileSizeThresholdMB", LoggerDefaults::LogFileSizeThresholdMB);
}

std::wstring LoggerSettings::GetLogFolder()
{
    std::wstring folder = GetDataDirectoryResolver().Resolve(GetValueOr(L"Path", LoggerDefaults::Path));
    std::replace(folder.begin(), folder.end(), L'/', L'\\');
    EnsureTrailingBackslash(folder);
    CreateFolderRecursive(folder, true); // a failure is detected when the file is opened
    return folder;
}
