#include "ui/ovview/common/sharehelper.h"

#include "common/errorhandling/results.h"

#include <gtest/gtest.h>

namespace {

using namespace ShareHelper;

TEST(ShareHelper, KnowsShareRootsAndUserNames)
{
    const std::pair<const wchar_t*, const wchar_t*> paths[] = {
        {L"\\\\server\\share\\a\\b", L"\\\\server\\share"},
        {L"\\\\server\\share", L"\\\\server\\share"},
        {L"\\\\server", L""},
        {L"\\\\server\\", L""},
        {L"\\a\\b", L""},
        {L"\\\\?\\C:\\a", L""},
    };
    for (const auto& [path, root] : paths)
        EXPECT_EQ(GetShareRoot(path), root) << testing::PrintToString(path);

    EXPECT_EQ(QualifyUserName(L"user"), L"localhost\\user");
    EXPECT_EQ(QualifyUserName(L"user@domain"), L"user@domain");
    EXPECT_EQ(QualifyUserName(L"domain\\user"), L"domain\\user");

    EXPECT_EQ(GetLogonType(L"service$", ServiceAccountMarker, true), LogonService);
    EXPECT_EQ(GetLogonType(L"service$", L"password", true), LogonNewCredentials);
    EXPECT_EQ(GetLogonType(L"user", ServiceAccountMarker, false), LogonNetwork);
}

TEST(ShareHelper, KnowsLockedFiles)
{
    const std::wstring file = GetTempFolder() + L"film";
    EXPECT_THROW(ShareHelper::FileHandle(file + L".lock"), HRX);
    EXPECT_FALSE(HasLockFile(file));
    CloseHandle(CreateFileW((file + L".lock").c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL));
    EXPECT_TRUE(HasLockFile(file));
    EXPECT_TRUE(ShareHelper::FileHandle(file + L".lock").IsValid());
    EXPECT_TRUE(IsLockFile(file + L".LOCK"));
    EXPECT_FALSE(IsLockFile(file));
    EXPECT_TRUE(DeleteFileW((file + L".lock").c_str()));
}

// This system cannot impersonate accounts. That must be reported as a failure, never as success.
TEST(ShareHelper, RefusesWhatTheSystemCannotServe)
{
    EXPECT_NO_THROW(ShareAccessScope(L"\\\\server\\share\\film", L"", L""));
    EXPECT_THROW(ShareAccessScope(L"\\\\server\\share\\film", L"user", L"password"), HRX);
    EXPECT_THROW(ShareAccessScope(L"\\film", L"user", L"password"), HRX);
}

} // namespace
