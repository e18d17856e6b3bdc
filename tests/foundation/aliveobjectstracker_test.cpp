#include "common/components/dbgaliveobjectstracker.h"

#include "common/errorhandling/log.h"
#include "platform/environment.h"
#include "tests/foundation/loglines.h"

#include <gmock/gmock.h>

namespace {

// The setting is read once in a process, so each case runs in one of its own.
void ExpectInNewProcess(const wchar_t* setting, void (*check)())
{
    testing::FLAGS_gtest_death_test_style = "fast";
    EXPECT_EXIT(
        {
            SetEnvironmentVariableW(L"GS_Debug_EnableAliveObjectsTracking", setting);
            check();
            _exit(testing::Test::HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST(AliveObjectsTracker, ReportsWhatIsLeft)
{
    ExpectInNewProcess(L"1", [] {
        int objects[3] = {};
        CDbgAliveObjectsTracker::AddObject(&objects[2], "Last");
        CDbgAliveObjectsTracker::AddObject(&objects[0], "First");
        CDbgAliveObjectsTracker::AddObject(&objects[0], "Again");
        CDbgAliveObjectsTracker::AddObject(&objects[1], "Released");
        CDbgAliveObjectsTracker::RemoveObject(&objects[1]);

        const LogLines log;
        CDbgAliveObjectsTracker::Dump();
        EXPECT_THAT(log.Find(L"Alive component objects: "), testing::ElementsAre(L"Alive component objects: 2"));
        const std::vector<std::wstring> lines = log.Find(L"ObjTag=");
        ASSERT_EQ(lines.size(), 2u);
        EXPECT_TRUE(lines[0].starts_with(L"ObjTag='First' Ptr="));
        EXPECT_TRUE(lines[1].starts_with(L"ObjTag='Last' Ptr="));
        const std::wstring creators = lines[0].substr(lines[0].find(L" EIPs="));
        EXPECT_EQ(std::count(creators.begin(), creators.end(), L';'), 3);
        EXPECT_FALSE(creators.ends_with(L';'));

        CDbgAliveObjectsTracker::RemoveObject(&objects[0]);
        CDbgAliveObjectsTracker::RemoveObject(&objects[2]);
        CDbgAliveObjectsTracker::Dump();
        EXPECT_EQ(log.Find(L"Alive component objects").size(), 1u);
    });
}

TEST(AliveObjectsTracker, IsOffByDefault)
{
    ExpectInNewProcess(nullptr, [] {
        int object = 0;
        const LogLines log;
        CDbgAliveObjectsTracker::AddObject(&object, "Object");
        CDbgAliveObjectsTracker::Dump();
        EXPECT_FALSE(CDbgAliveObjectsTracker::IsEnabled());
        EXPECT_TRUE(log.Find(L"Alive component objects").empty());
    });
}

} // namespace
