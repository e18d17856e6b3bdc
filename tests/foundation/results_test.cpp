#include "common/errorhandling/results.h"

#include <gtest/gtest.h>

#include <dlfcn.h>

#include <string>

// Exported, so that an address can be traced back to them.
extern "C" {

[[gnu::noinline]] void CheckThatFails()
{
    HRX hr;
    hr = S_FALSE;
    hr = E_FAIL;
}

[[gnu::noinline]] HRES CallerOfCheck()
{
    try {
        CheckThatFails();
    } catch (const HRX& error) {
        return error;
    }
    return S_OK;
}

[[gnu::noinline]] void CheckThatEndsItsFunction(HRES& result)
{
    result = DWORD(ERROR_NOT_FOUND);
}

} // extern "C"

namespace {

std::string FunctionAt(const void* address)
{
    Dl_info info{};
    return dladdr(address, &info) && info.dli_sname ? info.dli_sname : "";
}

template <class Check>
HRESULT ThrownBy(Check check)
{
    try {
        check();
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

TEST(Results, TheTypeOfAResultDecidesItsMeaning)
{
    SetLastError(ERROR_ACCESS_DENIED);
    EXPECT_EQ(ThrownBy([] { HRX hr = FALSE; }), E_ACCESSDENIED);
    EXPECT_EQ(ThrownBy([] { HRX hr = TRUE; }), S_OK);
    EXPECT_EQ(ThrownBy([] { HRX hr = GetLastError(); }), E_ACCESSDENIED);
    EXPECT_EQ(ThrownBy([] { HRX hr = static_cast<LSTATUS>(ERROR_MORE_DATA); }), HRESULT_FROM_WIN32(ERROR_MORE_DATA));
    EXPECT_EQ(ThrownBy([] { HRX hr = E_ABORT; }), E_ABORT);
    EXPECT_EQ(ThrownBy([] { HRX hr = S_FALSE; }), S_OK);
    SetLastError(ERROR_SUCCESS);
    EXPECT_EQ(ThrownBy([] { HRX hr = FALSE; }), S_OK);

    EXPECT_EQ(ThrownBy([] { ThrowHR(S_OK); }), E_FAIL);
    EXPECT_EQ(ThrownBy([] { CheckPointerOrThrow(nullptr); }), E_POINTER);
    EXPECT_EQ(ThrownBy([] { CheckPointerOrThrow(""); }), S_OK);
}

TEST(Results, AFailureKnowsWhereItWasNoticed)
{
    const HRES error = CallerOfCheck();
    EXPECT_EQ(error.GetCode(), E_FAIL);
    EXPECT_EQ(FunctionAt(error.GetCallSites()[0]), "CheckThatFails");
    EXPECT_EQ(FunctionAt(error.GetCallSites()[1]), "CallerOfCheck");

    try {
        error.ThrowIfFailedExcept(E_ABORT);
        FAIL();
    } catch (const HRX& thrown) {
        EXPECT_EQ(thrown.GetCallSites(), error.GetCallSites());
    }
    EXPECT_NO_THROW(error.ThrowIfFailedExcept(E_FAIL));

    HRES last;
    CheckThatEndsItsFunction(last);
    EXPECT_EQ(FunctionAt(last.GetCallSites()[0]), "CheckThatEndsItsFunction");
}

TEST(Results, OnlyAnHresultTakesTheErrorObject)
{
    const auto info = std::make_shared<const ErrorInfo>();
    SetErrorInfo(info);
    HRES result = DWORD(ERROR_NOT_FOUND);
    EXPECT_EQ(result.GetErrorInfo(), nullptr);
    result = E_FAIL;
    EXPECT_EQ(result.GetErrorInfo(), info);
    EXPECT_EQ(GetErrorInfo(), nullptr);
    result = S_OK;
    EXPECT_EQ(result.GetErrorInfo(), nullptr);
}

} // namespace
