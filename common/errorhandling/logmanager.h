#pragma once
// Takes every log line of the process and hands it to up to four loggers. Code that logs uses log.h.

#include "common/errorhandling/loggersettings.h"

#include <array>
#include <atomic>
#include <string_view>

class ILogger {
public:
    // One whole line with its line end, from any thread, several at once. A logger reports its own failures with
    // DebugOutput and never logs.
    virtual void Write(const wchar_t* text, int length) = 0;

protected:
    ~ILogger() = default;
};

class LogManager {
public:
    // Formats one line and hands it to `only`, or to every logger. Does not ask for the severity: IsLogEnabled does.
    void Write(int severity, std::wstring_view text, std::string_view sourceFile, unsigned line,
               ILogger* only = nullptr);

    // A logger belongs to whoever adds it. It must stay alive until RemoveLogger has returned and the lines that other
    // threads were writing are through.
    bool AddLogger(ILogger* logger); // false when four others are there
    void RemoveLogger(ILogger* logger);

    LoggerSettings& GetSettings() { return m_settings; }

private:
    std::array<std::atomic<ILogger*>, 4> m_loggers{};
    LoggerSettings m_settings;
};

// The process's log manager, with the file logger already in it.
LogManager& GetLogManager();

// How deep the traced operations of this thread are nested; log lines are indented by it.
int& LogDepth();

// For the loggers' own failures: one formatted line for the debugger.
void DebugOutput(const wchar_t* format, ...) noexcept;
