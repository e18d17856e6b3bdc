#include "general/componentslib/modulesmanager.h"

#include "common/helpers/guidtext.h"
#include "general/componentslib/componentscreationsink.h"
#include "general/componentslib/componentslib.h"
#include "platform/files.h"
#include "platform/text.h"
#include "tests/componentslib/configurationtext.h"
#include "tests/componentslib/fixtures/componentlibrary.h"
#include "tests/componentslib/testcomponent.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <thread>

namespace {

std::function<void(bool loaded)> onComponentLibrary;

} // namespace

extern "C" __attribute__((visibility("default"))) void OnComponentLibrary(bool loaded)
{
    if (onComponentLibrary)
        onComponentLibrary(loaded);
}

namespace {

namespace fs = std::filesystem;

constexpr GUID CounterId = "{0E4D4E9C-5B1B-4B52-9B0F-1B8C3B9A6E21}"_guid;

// Each test run has its own copy of the library under a unique name, because a pinned library is never unloaded.
class ModulesManager : public testing::Test {
protected:
    ModulesManager()
    {
        fs::copy_file(COMPONENT_LIBRARY, m_library);
        onComponentLibrary = [this](bool loaded) { m_loaded = loaded; };
    }

    ~ModulesManager() override
    {
        m_manager->Shutdown();
        onComponentLibrary = nullptr;
        fs::remove(m_library);
    }

    static std::string Module(const std::string& path, const std::string& attributes = "")
    {
        return "<n n='Modules'><n n='Library' t='Module'><a n='ModulePath' v='" + path + "'/>" + attributes +
               "<n n='Components'><a n='Counter' v='" + Utf8FromWide(GuidToString(LibraryCounterId)) + "'/><n n='" +
               Utf8FromWide(GuidToString(WrappedCounterId)) + "'/></n></n></n>";
    }

    void Configure(const std::string& path)
    {
        const std::string external = "<a n='ForceExternalLoad' t='7' v='True'/>";
        HRX hr = m_manager->AddConfiguration(ParseNode(Module(path, external)).Get());
    }

    HRESULT Create(const wchar_t* alias, CComponentPtr<ICounter>& out, const HVNodePtr& configuration = {})
    {
        return m_manager->CreateInstanceByAlias(alias, configuration.Get(), ICounter::InterfaceId,
                                                reinterpret_cast<void**>(&out));
    }

    static inline int libraries = 0;
    const fs::path m_library = fs::temp_directory_path() / ("library" + std::to_string(++libraries));
    const CComponentPtr<IModulesManager> m_manager = CreateComponent<IModulesManager, CModulesManager>();
    std::atomic<bool> m_loaded{false};
};

TEST_F(ModulesManager, LibraryLivesFromItsFirstComponentToTheShutdown)
{
    Configure(m_library);
    EXPECT_FALSE(m_loaded);
    for (int round = 0; round < 3; ++round) {
        CComponentPtr<ICounter> counter;
        EXPECT_EQ(Create(L"Counter", counter, ParseNode("<n n='c'><a n='Start' t='3' v='6'/></n>")), S_OK);
        EXPECT_EQ(counter->Next(), 7);
        EXPECT_TRUE(m_loaded);
        counter.Reset();
        if (round == 0)
            Configure(m_library); // the new configuration replaces the old one, which unloads the library
        else
            m_manager->Shutdown();
        EXPECT_FALSE(m_loaded);
        Configure(m_library);
    }
}

TEST_F(ModulesManager, LibraryStaysForItsLiveComponents)
{
    Configure(m_library);
    CComponentPtr<ICounter> counter;
    ASSERT_EQ(Create(L"Counter", counter), S_OK);
    EXPECT_EQ(m_manager->Shutdown(), S_OK);
    EXPECT_TRUE(m_loaded);
    EXPECT_EQ(counter->Next(), 1);
    CComponentPtr<ICounter> other;
    EXPECT_EQ(Create(L"Counter", other), REGDB_E_CLASSNOTREG); // no library is bound any more
    EXPECT_EQ(m_manager->Shutdown(), S_OK);
}

TEST_F(ModulesManager, LibraryIsOnlyLookedForWhenItIsForced)
{
    HRX hr = m_manager->AddConfiguration(ParseNode(Module("missing.so")).Get());
    CComponentPtr<ICounter> counter;
    EXPECT_EQ(Create(L"Counter", counter), REGDB_E_CLASSNOTREG);
    const ComponentRegistration registration(LibraryCounterId, &CComponentObject<CCounter>::CreateInstance);
    EXPECT_EQ(Create(L"Counter", counter), S_OK);
    EXPECT_EQ(Create(GuidToString(LibraryCounterId).c_str(), counter), S_OK);
    EXPECT_EQ(Create(L"counter", counter), COMPONENTS_E_UNKNOWN_ALIAS);
    EXPECT_EQ(Create(nullptr, counter), E_POINTER);
    EXPECT_EQ(Create(L"Counter", counter, make_node(L"Configuration")), E_NOINTERFACE); // it is not configurable
    EXPECT_EQ(CCounter::alive, 0);
}

TEST_F(ModulesManager, LibraryThatCannotBeUsed)
{
    std::ofstream(m_library, std::ios::trunc) << "no library";
    const std::pair<std::string, HRESULT> cases[] = {
        {"missing.so", HRESULT_FROM_WIN32(ERROR_MOD_NOT_FOUND)},
        {m_library, HRESULT_FROM_WIN32(ERROR_BAD_EXE_FORMAT)},
        {RESOURCE_LIBRARY, HRESULT_FROM_WIN32(ERROR_PROC_NOT_FOUND)},
        {m_library.parent_path(), HRESULT_FROM_WIN32(ERROR_ACCESS_DENIED)},
    };
    for (const auto& [path, expected] : cases) {
        Configure(path);
        CComponentPtr<ICounter> counter;
        EXPECT_EQ(Create(L"Counter", counter), expected) << path;
        EXPECT_EQ(Create(L"Counter", counter), expected) << path; // retried each time
    }
}

TEST_F(ModulesManager, RelativeLibraryLiesBesideTheProgramOrInTheCurrentFolder)
{
    const CModuleInfo module(ParseNode(Module("x.so")).GetChildByIndex(0));
    const std::vector<std::wstring> candidates = module.GetCandidatePaths();
    ASSERT_EQ(candidates.size(), 2u);
    EXPECT_EQ(LocalPath(candidates[0]), fs::read_symlink("/proc/self/exe").replace_filename("x.so"));
    EXPECT_EQ(candidates[1], L"x.so");

    const fs::path before = fs::current_path();
    fs::current_path(m_library.parent_path());
    Configure(m_library.filename());
    CComponentPtr<ICounter> counter;
    EXPECT_EQ(Create(L"Counter", counter), S_OK);
    fs::current_path(before);
}

TEST_F(ModulesManager, MalformedDescriptionEndsTheConfiguration)
{
    const std::pair<const char*, HRESULT> cases[] = {
        {"<n n='Components'/>", HVNODE_E_NOT_FOUND}, // no path
        {"<a n='ModulePath' v='x'/>", HVNODE_E_NOT_FOUND},
        {"<a n='ModulePath' v='x'/><n n='Components'><a n='Alias' v='no id'/></n>", HVNODE_E_CONVERSION},
        {"<a n='ModulePath' v='x'/><n n='Components'><n n='no id'/></n>", E_INVALIDARG},
        {"<a n='ModulePath' v='x'/><n n='Components'/>", S_OK},
    };
    for (const auto& [module, expected] : cases) {
        const std::string modules = std::string("<n n='Modules'><n n='Module'>") + module + "</n></n>";
        EXPECT_EQ(m_manager->AddConfiguration(ParseNode(modules).Get()), expected) << module;
    }
    EXPECT_EQ(m_manager->AddConfiguration(nullptr), E_POINTER);
}

TEST_F(ModulesManager, LibraryMayCreateComponentsWhileItStartsAndEnds)
{
    const ComponentRegistration registration(CounterId, &CComponentObject<CCounter>::CreateInstance);
    int created = 0;
    onComponentLibrary = [&](bool) {
        // Use another thread, which would deadlock if this one held a lock.
        created += std::async(std::launch::async, [&] {
                       CComponentPtr<ICounter> counter;
                       return SUCCEEDED(Create(GuidToString(CounterId).c_str(), counter));
                   }).get();
    };
    Configure(m_library);
    CComponentPtr<ICounter> counter;
    EXPECT_EQ(Create(L"Counter", counter), S_OK);
    counter.Reset();
    m_manager->Shutdown();
    EXPECT_EQ(created, 2);
}

TEST_F(ModulesManager, CreationsGoOnWhileTheConfigurationChanges)
{
    Configure(m_library);
    CComponentPtr<ICounter> kept; // its library stays loaded
    ASSERT_EQ(Create(L"Counter", kept), S_OK);
    std::atomic<bool> stop{false};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            while (!stop) {
                CComponentPtr<ICounter> counter;
                const HRESULT result = Create(L"Counter", counter);
                EXPECT_TRUE(result == REGDB_E_CLASSNOTREG || counter->Next() == 1);
            }
        });
    for (int i = 0; i < 100; ++i) {
        Configure(m_library);
        if (i % 10 == 9)
            m_manager->Shutdown();
    }
    stop = true;
    for (std::thread& thread : threads)
        thread.join();
}

TEST_F(ModulesManager, ProxyTakesThePlaceOfTheComponentThatItWraps)
{
    const std::wstring wrapped = GuidToString(WrappedCounterId);
    Configure(m_library);
    CComponentPtr<ICounter> counter;
    ASSERT_EQ(Create(wrapped.c_str(), counter), S_OK);
    EXPECT_EQ(counter->Next(), -1);
    EXPECT_EQ(counter->Next(), -2);
    counter.Reset();
    m_manager->Shutdown();
    EXPECT_FALSE(m_loaded);

    // The program could make the component, but has no proxy for it.
    const ComponentRegistration registration(WrappedCounterId, &CComponentObject<CCounter>::CreateInstance);
    EXPECT_EQ(Create(wrapped.c_str(), counter), REGDB_E_CLASSNOTREG);
    EXPECT_EQ(CCounter::alive, 0);
}

} // namespace
