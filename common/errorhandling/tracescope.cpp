#include "common/errorhandling/log.h"

#include "common/errorhandling/logformatter.h"
#include "common/errorhandling/logmanager.h"
#include "platform/clock.h"

#include <exception>

namespace {

int64_t ElapsedMicroseconds(int64_t ticks)
{
    static const int64_t ticksForTen = QueryPerformanceFrequency() / 100'000;
    return ticks * 10 / ticksForTen;
}

} // namespace

void TraceScope::Open(int severity, std::wstring_view operation, std::source_location place) noexcept
{
    try {
        m_operation = operation;
        WriteLog(severity, L"Entering: " + m_operation, place);
    } catch (...) {
        return; // out of memory: continue without tracing
    }
    m_open = true;
    m_severity = severity;
    m_place = place;
    m_uncaughtExceptions = std::uncaught_exceptions();
    ++LogDepth();
    m_start = QueryPerformanceCounter(); // last, so that the time excludes the logging above
}

void TraceScope::Close() noexcept
{
    const int64_t ticks = QueryPerformanceCounter() - m_start;
    --LogDepth();
    if (!IsLogEnabled(m_severity))
        return;
    TextStream text;
    try {
        const bool exceptional = std::uncaught_exceptions() != m_uncaughtExceptions;
        text << (exceptional ? L"EXCEPTION at: " : L"Exiting: ") << m_operation
             << FormatElapsed(ElapsedMicroseconds(ticks));
    } catch (...) {
        text.MarkIncomplete();
    }
    WriteLog(m_severity, text.Text(), m_place);
}
