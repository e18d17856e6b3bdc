#pragma once
// Logging as the system's code uses it.
//
//     LOG(INFO, L"Package '" << name << L"' found");       // composed only when INFO is enabled
//     TraceScope trace(DBG2, L"CRunManager::RemoveStart"); // "Entering: ...", "Exiting: ... [0.123 ms]"
//     } catch (const HRX& error) { LogFailed(L"CRunManager::RemoveStart", error); }
//
// Any thread may log at any time, from the first static object to the last. A disabled severity costs a compare. No log
// call throws.

#include "common/errorhandling/textstream.h"

#include <source_location>

enum LogSeverity : int { NONE = 0, CRIT = 1, ERR = 2, WARN = 3, INFO = 4, DBG = 5, DBG2 = 6, DBG3 = 7 };

bool IsLogEnabled(int severity) noexcept;
void WriteLog(int severity, std::wstring_view text,
              std::source_location place = std::source_location::current()) noexcept;

// A text that cannot be composed to its end is logged as far as it came.
#define LOG(severity, pieces)                                                                                          \
    do {                                                                                                               \
        if (IsLogEnabled(severity)) {                                                                                  \
            TextStream logText;                                                                                        \
            try {                                                                                                      \
                logText << pieces;                                                                                     \
            } catch (...) {                                                                                            \
                logText.MarkIncomplete();                                                                              \
            }                                                                                                          \
            WriteLog(severity, logText.Text());                                                                        \
        }                                                                                                              \
    } while (false)

// "<operation> failed: <error text>" at ERR.
void LogFailed(std::wstring_view operation, const HRES& error,
               std::source_location place = std::source_location::current()) noexcept;
// The same for whatever exception is in flight; only inside a catch block.
void LogCurrentException(std::wstring_view operation,
                         std::source_location place = std::source_location::current()) noexcept;

// Logs entry and exit of an operation with its duration, and indents what is logged in between. Lives on the stack.
class TraceScope {
public:
    explicit TraceScope(int severity, std::wstring_view operation,
                        std::source_location place = std::source_location::current()) noexcept
    {
        if (IsLogEnabled(severity))
            Open(severity, operation, place);
    }
    ~TraceScope()
    {
        if (m_open)
            Close();
    }
    TraceScope(const TraceScope&) = delete;
    TraceScope& operator=(const TraceScope&) = delete;

private:
    void Open(int severity, std::wstring_view operation, std::source_location place) noexcept;
    void Close() noexcept;

    bool m_open = false; // the entering line was logged; what follows is set only then
    int m_severity = NONE;
    int m_uncaughtExceptions = 0;
    int64_t m_start = 0;
    std::wstring m_operation;
    std::source_location m_place;
};
