#pragma once
// The logging interface.
//
//     LOG(INFO, L"Package '" << name << L"' found");       // composed only when INFO is enabled
//     TraceScope trace(DBG2, L"CRunManager::RemoveStart"); // "Entering: ...", "Exiting: ... [0.123 ms]"
//     } catch (const HRX& error) { LogFailed(L"CRunManager::RemoveStart", error); }
//
// Any thread may log at any time, including during static initialisation and destruction. A disabled severity costs one
// comparison. No log call throws.

#include "common/errorhandling/textstream.h"

#include <source_location>

enum LogSeverity : int { NONE = 0, CRIT = 1, ERR = 2, WARN = 3, INFO = 4, DBG = 5, DBG2 = 6, DBG3 = 7 };

bool IsLogEnabled(int severity) noexcept;
void WriteLog(int severity, std::wstring_view text,
              std::source_location place = std::source_location::current()) noexcept;

// If composing the text throws, the part composed so far is logged.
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

// Logs "<operation> failed: <error text>" at ERR.
void LogFailed(std::wstring_view operation, const HRES& error,
               std::source_location place = std::source_location::current()) noexcept;
// The same for the current exception; only inside a catch block.
void LogCurrentException(std::wstring_view operation,
                         std::source_location place = std::source_location::current()) noexcept;

// Logs entry and exit of an operation with its duration, and indents what is logged in between. Create it on the stack.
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

    bool m_open = false; // the entry line was logged; the members below are set only then
    int m_severity = NONE;
    int m_uncaughtExceptions = 0;
    int64_t m_start = 0;
    std::wstring m_operation;
    std::source_location m_place;
};
