#include "common/errorhandling/logformatter.h"

#include "platform/clock.h"
#include "platform/process.h"

#include <algorithm>
#include <utility>

namespace {

enum class Fill : wchar_t { Zeros = L'0', Blanks = L' ' };

void AppendRight(std::wstring& line, uint32_t value, size_t width, Fill fill)
{
    wchar_t digits[10];
    wchar_t* first = std::end(digits);
    do
        *--first = wchar_t(L'0' + value % 10);
    while ((value /= 10) != 0);
    const size_t length = size_t(std::end(digits) - first);
    if (length < width)
        line.append(width - length, wchar_t(fill));
    line.append(first, length);
}

void PadTo(std::wstring& line, size_t length)
{
    if (line.size() < length)
        line.append(length - line.size(), L' ');
}

// "2026-03-09 17:05:00.0421234"
void AppendTime(std::wstring& line, const FILETIME& time)
{
    FILETIME local{};
    SYSTEMTIME parts{};
    FileTimeToLocalFileTime(&time, &local);
    FileTimeToSystemTime(&local, &parts);
    const uint64_t ticks = uint64_t(local.dwHighDateTime) << 32 | local.dwLowDateTime;
    constexpr uint64_t ticksPerSecond = 10'000'000;

    AppendRight(line, parts.wYear, 4, Fill::Zeros);
    const std::pair<wchar_t, WORD> rest[] = {
        {L'-', parts.wMonth}, {L'-', parts.wDay}, {L' ', parts.wHour}, {L':', parts.wMinute}, {L':', parts.wSecond}};
    for (const auto& [separator, value] : rest) {
        line += separator;
        AppendRight(line, value, 2, Fill::Zeros);
    }
    line += L'.';
    AppendRight(line, uint32_t(ticks % ticksPerSecond), 7, Fill::Zeros);
}

} // namespace

std::wstring FormatLogLine(const LogRecord& record)
{
    constexpr size_t severityWidth = 4;
    constexpr size_t fileWidth = 26;
    constexpr size_t placeWidth = fileWidth + 5; // with colon and line number
    constexpr int maximumDepth = 30;

    std::wstring line;
    line.reserve(160 + record.text.size());

    AppendTime(line, record.time);

    line += L" | ";
    const size_t severityEnd = line.size() + severityWidth;
    if (record.severity >= 0 && size_t(record.severity) < SeverityNames.size())
        line += SeverityNames[size_t(record.severity)];
    PadTo(line, severityEnd);

    line += L" |";
    AppendRight(line, GetCurrentProcessId() & 0xFFFF, 5, Fill::Blanks);
    line += L' ';
    AppendRight(line, GetCurrentThreadId() & 0xFFFF, 5, Fill::Blanks);

    line += L" | ";
    const size_t placeEnd = line.size() + placeWidth;
    const std::string_view file = record.sourceFile.substr(record.sourceFile.find_last_of("\\/") + 1);
    line.append(file.begin(), file.begin() + ptrdiff_t(std::min(file.size(), fileWidth)));
    line += L':';
    AppendRight(line, record.line, 0, Fill::Blanks);
    PadTo(line, placeEnd);

    line += L"| ";
    line.append(2 * size_t(std::clamp(record.depth, 0, maximumDepth)), L' ');
    line += record.text;
    line += L"\r\n";
    return line;
}

std::wstring FormatElapsed(int64_t microseconds)
{
    std::wstring milliseconds = std::to_wstring(microseconds / 1000);
    for (int place = int(milliseconds.size()) - 3; place > 0; place -= 3)
        milliseconds.insert(size_t(place), 1, L' ');
    milliseconds.insert(0, L" [");
    milliseconds += L'.';
    AppendRight(milliseconds, uint32_t(microseconds % 1000), 3, Fill::Zeros);
    return milliseconds + L" ms]";
}
