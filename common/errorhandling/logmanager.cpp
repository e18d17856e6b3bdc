#include "common/errorhandling/logmanager.h"

#include "common/errorhandling/filelogger.h"
#include "common/errorhandling/keeplasterror.h"
#include "common/errorhandling/logformatter.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "platform/text.h"

#include <cstdarg>

void LogManager::Write(int severity, std::wstring_view text, std::string_view sourceFile, unsigned line, ILogger* only)
{
    const KeepLastError keepLastError;
    const std::wstring formatted =
        FormatLogLine({severity, sourceFile, line, text, LogDepth(), GetSystemTimePreciseAsFileTime()});
    if (only)
        return only->Write(formatted.c_str(), int(formatted.size()));
    for (const std::atomic<ILogger*>& slot : m_loggers)
        if (ILogger* logger = slot.load(std::memory_order_acquire))
            logger->Write(formatted.c_str(), int(formatted.size()));
}

bool LogManager::AddLogger(ILogger* logger)
{
    RemoveLogger(logger);
    for (std::atomic<ILogger*>& slot : m_loggers) {
        ILogger* free = nullptr;
        if (slot.compare_exchange_strong(free, logger))
            return true;
    }
    DebugOutput(L"LogManager: Too many loggers");
    return false;
}

void LogManager::RemoveLogger(ILogger* logger)
{
    for (std::atomic<ILogger*>& slot : m_loggers) {
        ILogger* expected = logger;
        slot.compare_exchange_strong(expected, nullptr);
    }
}

LogManager& GetLogManager()
{
    // Never destroyed, like everything it uses: the last destructor of the program may still log.
    static LogManager& manager = []() -> LogManager& {
        const KeepLastError keepLastError;
        auto* created = new LogManager;
        created->AddLogger(new FileLogger(created->GetSettings(), LogFileName(), &BuildLogBanner));
        return *created;
    }();
    return manager;
}

int& LogDepth()
{
    static thread_local int depth = 0;
    return depth;
}

void DebugOutput(const wchar_t* format, ...) noexcept
{
    va_list arguments;
    va_start(arguments, format);
    try {
        OutputDebugStringW((FormatTextV(format, arguments) + L"\n").c_str());
    } catch (...) {
        OutputDebugStringW(L"DebugOutput: out of memory\n");
    }
    va_end(arguments);
}
