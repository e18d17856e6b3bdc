#include "platform/com.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

TEST(Com, ErrorInfoIsTakenOnceAndByItsThread)
{
    const auto info = std::make_shared<const ErrorInfo>(ErrorInfo{GUID_NULL, L"text"});
    SetErrorInfo(info);
    std::thread([] { EXPECT_EQ(GetErrorInfo(), nullptr); }).join();
    EXPECT_EQ(GetErrorInfo(), info);
    EXPECT_EQ(GetErrorInfo(), nullptr);
}

TEST(Com, ApartmentsAreCountedForEachThread)
{
    std::thread([] {
        EXPECT_EQ(CoInitializeEx(COINIT_APARTMENTTHREADED), S_OK);
        EXPECT_EQ(CoInitializeEx(COINIT_APARTMENTTHREADED), S_FALSE);
        EXPECT_EQ(CoInitializeEx(COINIT_MULTITHREADED), RPC_E_CHANGED_MODE);
        CoUninitialize();
        CoUninitialize();
        EXPECT_EQ(CoInitializeEx(COINIT_MULTITHREADED), S_OK);
    }).join();
}

TEST(Com, NewGuidsAreRandomOnes)
{
    GUID first{};
    GUID second{};
    ASSERT_EQ(UuidCreate(&first), S_OK);
    ASSERT_EQ(UuidCreate(&second), S_OK);
    EXPECT_NE(first, second);
    EXPECT_EQ(first.Data3 >> 12, 4);
    EXPECT_EQ(first.Data4[0] >> 6, 2);
}

} // namespace
