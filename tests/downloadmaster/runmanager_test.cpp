#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include "platform/files.h"
#include "platform/registry.h"
#include "tests/foundation/loglines.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace {

using testing::IsEmpty;
using testing::SizeIs;

TEST(RunManager, RemembersTheWorkingFolderUntilItIsRemoved)
{
    CRunManager manager;
    const LogLines log;
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");
    EXPECT_FALSE(manager.RemoveProgressPath(L"Path"));

    for (const std::wstring& folder : {std::wstring(L"\\home\\an out\\"), std::wstring(4000, L'x')}) {
        EXPECT_TRUE(manager.SetProgressPath(L"Path", folder));
        EXPECT_EQ(manager.GetProgressPath(L"Path"), folder);
    }

    EXPECT_TRUE(manager.RemoveProgressPath(L"Path"));
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");
    EXPECT_THAT(log.Find(L"GetProgressPath failed"), IsEmpty());

    const std::string registry = LocalPath(GetRegistryFile());
    std::filesystem::remove(registry);
    std::filesystem::create_directory(registry); // cannot be read
    EXPECT_EQ(manager.GetProgressPath(L"Path"), std::nullopt);
    EXPECT_THAT(log.Find(L"GetProgressPath failed"), SizeIs(1));
    std::filesystem::remove(registry);
}

TEST(RunManager, RegistersTheProgramOnce)
{
    CRunManager manager;
    EXPECT_TRUE(manager.AddStart(L"DownloadManager"));
    EXPECT_TRUE(manager.AddStart(L"DownloadManager"));
    EXPECT_TRUE(manager.RemoveStart(L"DownloadManager"));
    EXPECT_FALSE(manager.RemoveStart(L"DownloadManager"));
}

} // namespace
