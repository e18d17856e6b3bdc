#pragma once
// Passes every log line of the process to up to four loggers. To log, use log.h.

#include "common/errorhandling/loggersettings.h"

#include <array>
#include <atomic>
#include <string_view>

class ILogger {
public:
    // Writes one complete line, including its line end. Called concurrently from any thread. A logger must not log; it
    // reports its own failures with DebugOutput.
    virtual void Write(const wchar_t* text, int length) = 0;

protected:
    ~ILogger() = default;
};

class LogManager {
public:
    // Formats one line and passes it to `only`, or to every logger. The caller checks the severity with IsLogEnabled.
    void Write(int severity, std::wstring_view text, std::string_view sourceFile, unsigned line,
               ILogger* only = nullptr);

    // The caller keeps ownership of the logger. It must stay alive until RemoveLogger has returned and other threads
    // have finished the writes in progress.
    bool AddLogger(ILogger* logger); // false if four others are registered
    void RemoveLogger(ILogger* logger);

    LoggerSettings& GetSettings() { return m_settings; }

private:
    std::array<std::atomic<ILogger*>, 4> m_loggers{};
    LoggerSettings m_settings;
};

// Returns the process's log manager, with the file logger already registered.
LogManager& GetLogManager();

// The nesting depth of this thread's traced operations, which sets the indentation of log lines.
int& LogDepth();

// For the loggers' own failures: one formatted line for the debugger.
void DebugOutput(const wchar_t* format, ...) noexcept;
