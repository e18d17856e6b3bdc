#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include <gtest/gtest.h>

namespace {

TEST(RunManager, RemembersTheWorkingFolderUntilItIsRemoved)
{
    CRunManager manager;
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");
    EXPECT_FALSE(manager.RemoveProgressPath(L"Path"));

    for (const std::wstring& folder : {std::wstring(L"\\home\\an out\\"), std::wstring(4000, L'x')}) {
        EXPECT_TRUE(manager.SetProgressPath(L"Path", folder));
        EXPECT_EQ(manager.GetProgressPath(L"Path"), folder);
    }

    EXPECT_TRUE(manager.RemoveProgressPath(L"Path"));
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");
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
