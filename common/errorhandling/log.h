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

bool IsLogEnabled(int severity);
void WriteLog(int severity, const std::wstring& text, std::source_location place = std::source_location::current());

// A text that cannot be composed to its end is logged as far as it came.
#define LOG(severity, pieces)                                                                                          \
    do {                                                                                                               \
        if (IsLogEnabled(severity)) {                                                                                  \
            TextStream logText;                                                                                        \
            try {                                                                                                      \
                logText << pieces;                                                                                     \
            } catch (...) {                                                                                            \
                logText << L"... (***EXCEPTION***)";                                                                   \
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
                        std::source_location place = std::source_location::current());
    ~TraceScope();
    TraceScope(const TraceScope&) = delete;
    TraceScope& operator=(const TraceScope&) = delete;

private:
    void Open();
    void Close() noexcept;

    int m_severity;
    bool m_open = false; // the entering line was logged
    int m_uncaughtExceptions = 0;
    int64_t m_start = 0;
    std::wstring m_operation; // filled only when the scope is logged
    std::source_location m_place;
};
