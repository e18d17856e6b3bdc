#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include <gtest/gtest.h>

namespace {

TEST(RunManager, RemembersTheWorkingFolderUntilItIsRemoved)
{
    CRunManager manager;
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");
    EXPECT_FALSE(manager.RemoveProgressPath(L"Path"));

    const std::wstring longest(259, L'x');
    for (const std::wstring& folder : {std::wstring(L"\\home\\an out\\"), longest}) {
        EXPECT_TRUE(manager.SetProgressPath(L"Path", folder));
        EXPECT_EQ(manager.GetProgressPath(L"Path"), folder);
    }
    EXPECT_TRUE(manager.SetProgressPath(L"Path", longest + L"x"));
    EXPECT_EQ(manager.GetProgressPath(L"Path"), L"");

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
