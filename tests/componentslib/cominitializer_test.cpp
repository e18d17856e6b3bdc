#include "general/componentslib/cominitializer.h"

#include "platform/com.h"
#include "tests/componentslib/configurationtext.h"
#include "tests/support/threadcount.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

CComponentPtr<IConfigurable> Configured(std::string_view attributes)
{
    CComponentPtr<IConfigurable> component = CreateComponent<IConfigurable, CComInitializer>();
    HRX hr = component->Configure(ParseNode("<n n='Configuration'>" + std::string(attributes) + "</n>").Get());
    return component;
}

bool IsComInitialized()
{
    const bool initialized = CoInitializeEx(COINIT_MULTITHREADED) != S_OK;
    CoUninitialize();
    return initialized;
}

TEST(ComInitializer, KeepsAThreadOfItsOwn)
{
    const size_t before = CountThreads();
    CComponentPtr<IConfigurable> component = Configured("");
    EXPECT_EQ(CountThreads(), before); // it was not configured to do anything
    component = Configured("<a n='InitializeCOM' v='True'/><a n='InitializeCOMSecurity' v='True'/>");
    EXPECT_EQ(CountThreads(), before + 1);
    EXPECT_FALSE(IsComInitialized());
    component.Reset();
    EXPECT_EQ(CountThreads(), before);
}

TEST(ComInitializer, InitializesTheCallingThreadOnDemand)
{
    constexpr const char* here = "<a n='InitializeCOM' v='True'/><a n='DontSpawnThread' v='True'/>";
    CComponentPtr<IConfigurable> component = Configured(here);
    EXPECT_TRUE(IsComInitialized());
    // A different apartment model fails, and the earlier configuration is kept.
    const HVNodePtr other = ParseNode(std::string("<n n='c'><a n='ConcurrencyMode' v='2'/>") + here + "</n>");
    EXPECT_EQ(component->Configure(other.Get()), RPC_E_CHANGED_MODE);
    EXPECT_TRUE(IsComInitialized());
    component.Reset();
    EXPECT_FALSE(IsComInitialized());

    component = Configured(here);
    std::thread([&] { component.Reset(); }).join(); // must not uninitialise COM on the releasing thread
    EXPECT_TRUE(IsComInitialized());
    CoUninitialize();
}

} // namespace
