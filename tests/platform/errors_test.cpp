#include "platform/errors.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstring>

namespace {

std::wstring Message(DWORD flags, Module* source, DWORD code)
{
    wchar_t* buffer = nullptr;
    const DWORD length = FormatMessageW(flags | FORMAT_MESSAGE_ALLOCATE_BUFFER | FORMAT_MESSAGE_IGNORE_INSERTS, source,
                                        code, GetUserDefaultLangID(), &buffer);
    const std::wstring text = buffer == nullptr ? L"" : buffer;
    EXPECT_EQ(text.size(), length);
    LocalFree(buffer);
    return text;
}

TEST(SystemMessage, EveryFailureOfACallHasASentence)
{
    for (int error = 1; error < 134; ++error) {
        const DWORD code = Win32FromErrno(error);
        ASSERT_NE(code, ERROR_SUCCESS) << strerror(error);
        EXPECT_TRUE(SystemMessage(code).ends_with(L'.')) << strerror(error);
        EXPECT_EQ(SystemMessage(uint32_t(HRESULT_FROM_WIN32(code))), SystemMessage(code));
    }
    for (const HRESULT result : {E_FAIL, E_POINTER, E_INVALIDARG, E_NOTIMPL, E_NOINTERFACE, E_ABORT, E_UNEXPECTED,
                                 E_OUTOFMEMORY, E_ACCESSDENIED, REGDB_E_CLASSNOTREG, RPC_E_CHANGED_MODE})
        EXPECT_TRUE(SystemMessage(uint32_t(result)).ends_with(L'.')) << std::hex << int32_t(result);
    EXPECT_EQ(SystemMessage(0x80041234), L"");
}

TEST(FormatMessage, AsksTheModuleOrTheSystem)
{
    EXPECT_EQ(Message(FORMAT_MESSAGE_FROM_HMODULE, nullptr, 0x80040201), L"Invalid item path");
    EXPECT_EQ(Message(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, ERROR_DISK_FULL), SystemMessage(ERROR_DISK_FULL));
    SetLastError(0);
    EXPECT_EQ(Message(FORMAT_MESSAGE_FROM_HMODULE, nullptr, ERROR_DISK_FULL), L"");
    EXPECT_EQ(GetLastError(), ERROR_MR_MID_NOT_FOUND);
}

} // namespace
