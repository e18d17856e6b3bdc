#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "platform/namedmutex.h"
#include "platform/process.h"

#include "platform/shell.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace {

bool IsHeld(const wchar_t* mutexName)
{
    const std::unique_ptr<HandleObject> mutex(CreateMutexW(mutexName));
    EXPECT_TRUE(mutex);
    return GetLastError() == ERROR_ALREADY_EXISTS;
}

TEST(NamedMutex, ExistsWhileAHandleIsOpen)
{
    const wchar_t* const name = L"Global\\{Test} 1/2";
    EXPECT_FALSE(IsHeld(name));
    const HANDLE first = CreateMutexW(name);
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    const HANDLE second = CreateMutexW(name);
    ASSERT_NE(second, nullptr);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);

    CloseHandle(first);
    EXPECT_TRUE(IsHeld(name));
    CloseHandle(second);
    EXPECT_FALSE(IsHeld(name));
}

TEST(NamedMutex, GoesWithAKilledOwner)
{
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t owner = fork();
    if (owner == 0) {
        const char held = CreateMutexW(L"killed") && GetLastError() == ERROR_SUCCESS ? 'y' : 'n';
        (void)!write(ready[1], &held, 1);
        pause();
        _exit(0);
    }
    char held = 0;
    ASSERT_EQ(read(ready[0], &held, 1), 1);
    EXPECT_EQ(held, 'y');
    EXPECT_TRUE(IsHeld(L"killed"));

    kill(owner, SIGKILL);
    waitpid(owner, nullptr, 0);
    EXPECT_FALSE(IsHeld(L"killed"));
    close(ready[0]);
    close(ready[1]);
}

// A download that cron has started must exclude one that the user starts on the desktop.
TEST(NamedMutex, IsSharedByAllSessionsOfTheUser)
{
    const HANDLE mutex = CreateMutexW(L"shared");
    std::string other = (std::filesystem::temp_directory_path() / "session-XXXXXX").string();
    ASSERT_NE(mkdtemp(other.data()), nullptr);
    for (const wchar_t* const variable : {L"TMPDIR", L"XDG_RUNTIME_DIR", L"HOME", L"XDG_CONFIG_HOME"}) {
        const std::optional<std::wstring> original = GetEnvironmentValue(variable);
        SetEnvironmentVariableW(variable, PathFromLocal(other).c_str());
        EXPECT_TRUE(IsHeld(L"shared")) << variable;
        SetEnvironmentVariableW(variable, original ? original->c_str() : nullptr);
    }
    CloseHandle(mutex);
}

TEST(NamedMutex, IsNotInheritedByStartedPrograms)
{
    const HANDLE mutex = CreateMutexW(L"inherited");
    ASSERT_TRUE(StartProgram(L"sleep", {L"2"}));
    CloseHandle(mutex);
    EXPECT_FALSE(IsHeld(L"inherited"));
}

TEST(Time, PartsRoundTripAndInvalidOnesFail)
{
    const SYSTEMTIME cases[] = {
        {1601, 1, 1, 1, 0, 0, 0, 0}, {2024, 2, 4, 29, 23, 59, 59, 999}, {1969, 12, 3, 31, 1, 2, 3, 4}};
    for (const SYSTEMTIME& expected : cases) {
        FILETIME time{};
        SYSTEMTIME parts{};
        ASSERT_TRUE(SystemTimeToFileTime(&expected, &time));
        ASSERT_TRUE(FileTimeToSystemTime(&time, &parts));
        EXPECT_EQ(std::memcmp(&parts, &expected, sizeof(parts)), 0) << expected.wYear;
    }
    const FILETIME untouched{1, 2};
    FILETIME time = untouched;
    for (const SYSTEMTIME& invalid : {SYSTEMTIME{2023, 2, 0, 29, 0, 0, 0, 0}, SYSTEMTIME{1600, 1, 0, 1, 0, 0, 0, 0},
                                      SYSTEMTIME{2023, 1, 0, 1, 24, 0, 0, 0}})
        EXPECT_FALSE(SystemTimeToFileTime(&invalid, &time));
    EXPECT_EQ(time.dwLowDateTime, 1u);
}

TEST(Time, LocalTimeFollowsTheZoneOfThatDay)
{
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
    for (const auto& [month, hour] : {std::pair<WORD, WORD>(1, 13), std::pair<WORD, WORD>(7, 14)}) {
        const SYSTEMTIME noon{2020, month, 0, 15, 12, 0, 0, 0};
        FILETIME universal{};
        FILETIME local{};
        SYSTEMTIME parts{};
        SystemTimeToFileTime(&noon, &universal);
        ASSERT_TRUE(FileTimeToLocalFileTime(&universal, &local));
        FileTimeToSystemTime(&local, &parts);
        EXPECT_EQ(parts.wHour, hour);
    }
}

__attribute__((noinline)) unsigned Capture(unsigned skip, void** frames)
{
    const unsigned count = CaptureStackBackTrace(skip, 2, frames);
    asm volatile("" ::: "memory"); // keeps this frame on the stack during the call
    return count;
}

TEST(BackTrace, BeginsWithTheCallingFunction)
{
    void* frames[2][2] = {};
    volatile unsigned calls = 2; // unknown to the compiler, so that both calls come from one place
    for (unsigned skip = 0; skip < calls; ++skip)
        ASSERT_EQ(Capture(skip, frames[skip]), 2u);
    const char* const start = reinterpret_cast<const char*>(&Capture);
    EXPECT_GT(frames[0][0], start);
    EXPECT_LT(frames[0][0], start + 200);
    EXPECT_EQ(frames[1][0], frames[0][1]);
}

} // namespace
