// Times of files and log lines, in units of 100 ns since 1601.

#include "platform/clock.h"

#include <time.h>

#include <algorithm>
#include <chrono>

namespace {

constexpr int64_t stepsPerSecond = 10'000'000;
constexpr int64_t secondsTo1970 = 11'644'473'600;

FILETIME FromSteps(uint64_t steps)
{
    return {DWORD(steps), DWORD(steps >> 32)};
}

int64_t StepsOf(const FILETIME& time)
{
    return int64_t(uint64_t(time.dwHighDateTime) << 32 | time.dwLowDateTime);
}

// Time zone offsets change only on a quarter hour, so each thread caches the offset for the current quarter hour.
int64_t SecondsEastOfGreenwich(time_t time)
{
    thread_local time_t quarter = -1;
    thread_local int64_t offset = 0;
    if (time / 900 != quarter) {
        tm parts;
        if (!localtime_r(&time, &parts))
            return 0;
        offset = parts.tm_gmtoff;
        quarter = time / 900;
    }
    return offset;
}

} // namespace

FILETIME GetSystemTimePreciseAsFileTime()
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return FromSteps(uint64_t((now.tv_sec + secondsTo1970) * stepsPerSecond + now.tv_nsec / 100));
}

BOOL FileTimeToLocalFileTime(const FILETIME* universal, FILETIME* local)
{
    const int64_t steps = StepsOf(*universal);
    if (steps < 0)
        return FailWith(ERROR_INVALID_PARAMETER);
    const int64_t offset = SecondsEastOfGreenwich(steps / stepsPerSecond - secondsTo1970) * stepsPerSecond;
    *local = FromSteps(uint64_t(std::max<int64_t>(steps + offset, 0)));
    return TRUE;
}

BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* parts)
{
    using namespace std::chrono;
    const int64_t steps = StepsOf(*time);
    if (steps < 0)
        return FailWith(ERROR_INVALID_PARAMETER);
    const sys_time<milliseconds> moment{milliseconds(steps / 10'000 - secondsTo1970 * 1000)};
    const sys_days day = floor<days>(moment);
    const year_month_day date = day;
    const hh_mm_ss clock(moment - day);
    *parts = {WORD(int(date.year())),        WORD(unsigned(date.month())),    WORD(weekday(day).c_encoding()),
              WORD(unsigned(date.day())),    WORD(clock.hours().count()),     WORD(clock.minutes().count()),
              WORD(clock.seconds().count()), WORD(clock.subseconds().count())};
    return TRUE;
}

BOOL SystemTimeToFileTime(const SYSTEMTIME* parts, FILETIME* time)
{
    using namespace std::chrono;
    const year_month_day date(year(parts->wYear), month(parts->wMonth), day(parts->wDay));
    if (parts->wYear < 1601 || parts->wYear > 30827 || !date.ok() || parts->wHour > 23 || parts->wMinute > 59 ||
        parts->wSecond > 59 || parts->wMilliseconds > 999)
        return FailWith(ERROR_INVALID_PARAMETER);
    const auto moment = sys_days(date) + hours(parts->wHour) + minutes(parts->wMinute) + seconds(parts->wSecond) +
                        milliseconds(parts->wMilliseconds);
    const int64_t sinceEpoch = duration_cast<milliseconds>(moment.time_since_epoch()).count();
    *time = FromSteps(uint64_t((sinceEpoch + secondsTo1970 * 1000) * 10'000));
    return TRUE;
}
