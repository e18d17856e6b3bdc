#include "common/errorhandling/log.h"

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/logmanager.h"

bool IsLogEnabled(int severity) noexcept
{
    return severity > 0 && severity <= GetLogManager().GetSettings().GetMaxSeverity();
}

void WriteLog(int severity, std::wstring_view text, std::source_location place) noexcept
{
    try {
        GetLogManager().Write(severity, text, place.file_name(), place.line());
    } catch (...) {
        DebugOutput(L"LogManager: a line was lost");
    }
}

namespace {

template <class Describe>
void LogFailure(std::wstring_view operation, std::source_location place, Describe describe) noexcept
{
    if (!IsLogEnabled(ERR))
        return;
    TextStream text;
    try {
        text << operation << L" failed: " << describe();
    } catch (...) {
        text.MarkIncomplete();
    }
    WriteLog(ERR, text.Text(), place);
}

} // namespace

void LogFailed(std::wstring_view operation, const HRES& error, std::source_location place) noexcept
{
    LogFailure(operation, place, [&] { return FormatErrorText(error); });
}

void LogCurrentException(std::wstring_view operation, std::source_location place) noexcept
{
    LogFailure(operation, place, [] { return CurrentExceptionText().Format(); });
}
