#pragma once
// The form of a log line: local time to 100 ns, severity, process and thread, place in the source, text. Lines inside a
// traced operation are indented.

#include "platform/types.h"

#include <array>
#include <string>
#include <string_view>

constexpr std::array<const wchar_t*, 8> SeverityNames = {L"NONE", L"CRIT", L"ERR",  L"WARN",
                                                         L"INFO", L"DBG",  L"DBG2", L"DBG3"};

struct LogRecord {
    int severity;
    std::string_view sourceFile; // logged without its folder
    unsigned line;
    std::wstring_view text;
    int depth;
    FILETIME time; // UTC
};

std::wstring FormatLogLine(const LogRecord& record);

// " [1 234.567 ms]"
std::wstring FormatElapsed(int64_t microseconds);
