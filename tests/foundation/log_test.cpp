#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/logformatter.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "tests/foundation/loglines.h"
#include "tests/foundation/maxseverity.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(Log, LinesHaveOneForm)
{
    const SYSTEMTIME fiveInTheEvening = {2026, 3, 1, 9, 17, 5, 7, 42};
    FILETIME time{};
    ASSERT_TRUE(SystemTimeToFileTime(&fiveInTheEvening, &time));
    time.dwLowDateTime += 89; // 100 ns each

    // The fields in the middle belong to the process.
    const auto format = [&](int severity, const char* file, unsigned line, int depth) {
        std::wstring text = FormatLogLine({severity, file, line, L"Text", depth, time});
        return text.erase(text.find(L" |") + 9, 13);
    };
    const std::wstring clock = format(INFO, "x.cpp", 1, 0).substr(0, 27);
    EXPECT_EQ(clock.substr(17), L"07.0420089") << "the rest depends on the time zone";

    EXPECT_EQ(format(INFO, "common/helpers/strings.cpp", 12, 0),
              clock + L" | INFO | strings.cpp:12                 | Text\r\n");
    EXPECT_EQ(format(ERR, "\\a\\TwentySixCharactersAndMore.cpp", 123456, 1),
              clock + L" | ERR  | TwentySixCharactersAndMore:123456|   Text\r\n");
    EXPECT_EQ(format(9, "", 0, 40),
              clock + L" |      | :0                             | " + std::wstring(60, L' ') + L"Text\r\n");
}

TEST(Log, TheSettingNamesTheHighestSeverity)
{
    const struct {
        const wchar_t* setting;
        int highest;
    } cases[] = {{L" dbg2 ", DBG2}, {L"NONE", 0}, {L"7", DBG}, {L"loud", DBG}, {L"CRIT", CRIT}, {nullptr, DBG}};
    for (const auto& [setting, highest] : cases) {
        const MaxSeverity level(setting);
        for (int severity = -1; severity <= DBG3 + 1; ++severity)
            EXPECT_EQ(IsLogEnabled(severity), severity > 0 && severity <= highest) << severity;
    }
}

struct Unprintable {};
TextStream& operator<<(TextStream& stream, Unprintable)
{
    stream << L"half";
    throw 5;
}

TEST(Log, ComposesWhatItCanAndOnlyWhenEnabled)
{
    const LogLines log;
    int composed = 0;
    LOG(DBG3, L"Never " << ++composed);
    EXPECT_EQ(composed, 0);

    const wchar_t* nothing = nullptr;
    SetLastError(ERROR_BUSY);
    LOG(INFO, L"Pieces: " << nothing << ' ' << -5 << L' ' << 0.25 << ' ' << true << ' ' << "ü" << E_FAIL << INFO);
    EXPECT_EQ(GetLastError(), ERROR_BUSY) << "a log line may stand before the question for the error";
    EXPECT_THAT(log.Find(L"Pieces"), ElementsAre(L"Pieces: (null) -5 0.25 true ü0x800040054"));

    LOG(ERR, L"Text: " << Unprintable() << L"never reached");
    EXPECT_THAT(log.Find(L"Text"), ElementsAre(L"Text: half... (***EXCEPTION***)"));
}

void Inner(bool fail)
{
    const TraceScope trace(DBG, L"Inner");
    LOG(DBG, L"Inside");
    if (fail)
        ThrowHR(E_ABORT);
}

TEST(Log, TraceScopesIndentAndLogHowTheyEnded)
{
    const LogLines log;
    {
        const TraceScope trace(DBG, L"Outer");
        const TraceScope silent(DBG2, L"Silent");
        Inner(false);
        try {
            Inner(true);
        } catch (const HRX& error) {
            LogFailed(L"Outer", error);
        }
    }
    std::vector<std::wstring> lines = log.Find(L"| ");
    for (std::wstring& line : lines) {
        line = line.substr(line.rfind(L"| ") + 2);
        line = line.substr(0, line.find(L" ["));
    }
    EXPECT_THAT(lines, ElementsAre(L"Entering: Outer", L"  Entering: Inner", L"    Inside", L"  Exiting: Inner",
                                   L"  Entering: Inner", L"    Inside", L"  EXCEPTION at: Inner",
                                   L"  Outer failed: 0x80004004 The operation was stopped", L"Exiting: Outer"));

    EXPECT_EQ(FormatElapsed(999), L" [0.999 ms]");
    EXPECT_EQ(FormatElapsed(12'345'678), L" [12 345.678 ms]");
    EXPECT_EQ(FormatElapsed(1'234'567'000), L" [1 234 567.000 ms]");
}

std::wstring debugOutput;

TEST(Log, TakesFourLoggers)
{
    LogManager manager;
    struct Counter final : ILogger {
        void Write(const wchar_t*, int) override { ++lines; }
        int lines = 0;
    } loggers[5];

    debugOutput.clear();
    const DebugOutputHook previous = SetDebugOutputHook([](const wchar_t* text) { debugOutput += text; });
    for (Counter& logger : loggers) {
        const bool fits = &logger != &loggers[4];
        EXPECT_EQ(manager.AddLogger(&logger), fits);
        EXPECT_EQ(manager.AddLogger(&logger), fits) << "a second time it keeps its place";
    }
    SetDebugOutputHook(previous);
    EXPECT_EQ(debugOutput, L"LogManager: Too many loggers\nLogManager: Too many loggers\n");

    manager.RemoveLogger(&loggers[1]);
    manager.Write(INFO, L"For all", "", 0);
    manager.Write(INFO, L"For one", "", 0, &loggers[4]);
    EXPECT_EQ(loggers[0].lines, 1);
    EXPECT_EQ(loggers[1].lines, 0);
    EXPECT_EQ(loggers[3].lines, 1);
    EXPECT_EQ(loggers[4].lines, 1);
}

} // namespace
