#include "general/componentslib/componentslib.h"

#include "general/componentslib/appexecution.h"
#include "general/componentslib/componentlookup.h"
#include "general/componentslib/componentscreationsink.h"
#include "general/componentslib/configurationnodes.h"
#include "general/datalayer/hvstorage.h"
#include "tests/componentslib/configurationtext.h"
#include "tests/componentslib/probe.h"
#include "tests/componentslib/testcomponent.h"
#include "tests/support/threadcount.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {

namespace fs = std::filesystem;

constexpr GUID CounterId = "{3C1B6C6E-3F0B-4C57-8C11-8C8B6E5D2F71}"_guid;

int32_t GetAppState()
{
    int32_t state = -1;
    HRX hr = GetNamedInstanceAs<IAppExecutionState>(L"Base.AppExecutionMgr")->GetCurrentAppState(&state);
    return state;
}

class ComponentsLib : public testing::Test {
protected:
    ~ComponentsLib() override { ComponentsLibShutdown(); } // an extra shutdown must be harmless

    // One counter for each activation mode, in the scope that the application enters.
    static HVNodePtr Configuration()
    {
        std::string instances;
        for (const char* activation : {"Instant", "Deferred", "DeferredWeak", "Transient"})
            instances += std::string("<n n='") + activation + "' t='InstanceInfo'><a n='Component' v='Counter'/>" +
                         "<a n='Activation' v='" + activation + "'/></n>";
        return ParseNode("<n n='AppConfig'><n n='ComponentsRegistry'>"
                         "<n n='Modules'><n n='Library' t='Module'><a n='ModulePath' v='none.so'/><n n='Components'>"
                         "<a n='Counter' v='{3C1B6C6E-3F0B-4C57-8C11-8C8B6E5D2F71}'/></n></n></n>"
                         "<n n='Instances'>" +
                         instances + "</n></n></n>");
    }

    const ComponentRegistration m_registration{CounterId, &CComponentObject<CCounter>::CreateInstance};
};

TEST_F(ComponentsLib, WorksOnlyWhileItIsInitialized)
{
    void* out = this;
    const auto find = [&] {
        return ComponentsLibGetNamedInstance(L"Base.ComponentsMgr", L"Base", IComponentsMgr::InterfaceId, &out);
    };
    EXPECT_EQ(find(), COMPONENTS_E_NOT_INITIALIZED);
    EXPECT_EQ(out, this);
    EXPECT_THROW(GetNamedInstanceOrNull<IComponentsMgr>(L"X"), HRX);

    ASSERT_EQ(ComponentsLibInitialize(nullptr, 0), S_OK);
    for (const wchar_t* name : {L"Base.AppConfigStorage", L"Base.ModulesMgr", L"Base.NamedInstancesMgr",
                                L"Base.AppExecutionMgr", L"Base.ComponentsMgr"})
        EXPECT_TRUE(GetNamedInstanceOrNull<IComponentBase>(name, L"Base")) << name;
    EXPECT_FALSE(GetNamedInstanceOrNull<IComponentBase>(L"X", L"Base"));
    EXPECT_THROW(GetNamedInstanceAs<IComponentBase>(L"X", L"Base"), HRX);
    ComponentsLibShutdown();
    EXPECT_EQ(find(), COMPONENTS_E_NOT_INITIALIZED);
}

TEST_F(ComponentsLib, LastOfItsUsersShutsItDown)
{
    EXPECT_EQ(ComponentsLibInitialize(nullptr, OnlyIncrementUsageCounter), COMPONENTS_E_NOT_INITIALIZED);
    EXPECT_EQ(ComponentsLibInitialize(nullptr, 0x20), E_INVALIDARG);
    ComponentsLibShutdown(); // matches no initialisation
    ASSERT_EQ(ComponentsLibInitialize(nullptr, FailIfAlreadyInitialized), S_OK);
    EXPECT_EQ(ComponentsLibInitialize(nullptr, FailIfAlreadyInitialized), COMPONENTS_E_ALREADY_INITIALIZED);
    EXPECT_EQ(ComponentsLibInitialize(Configuration().Get(), SetAppRunning), S_FALSE);
    EXPECT_EQ(GetAppState(), AppInitial);
    EXPECT_EQ(ComponentsLibInitialize(nullptr, OnlyIncrementUsageCounter), S_FALSE);
    ComponentsLibShutdown();
    ComponentsLibShutdown();
    EXPECT_EQ(GetAppState(), AppInitial);
    ComponentsLibShutdown();
    EXPECT_THROW(GetAppState(), HRX);
}

TEST_F(ComponentsLib, ConfiguredInstancesLiveByTheirActivation)
{
    ASSERT_EQ(ComponentsLibInitialize(Configuration().Get(), SetAppRunning), S_OK);
    EXPECT_EQ(GetAppState(), AppRunning);
    EXPECT_EQ(CCounter::alive, 1);
    const auto next = [](const wchar_t* name) { return GetNamedInstanceAs<ICounter>(name)->Next(); };
    for (int expected = 1; expected <= 3; ++expected) {
        EXPECT_EQ(next(L"Instant"), expected);
        EXPECT_EQ(next(L"Deferred"), expected);
        EXPECT_EQ(next(L"DeferredWeak"), 1);
        EXPECT_EQ(next(L"Transient"), 1);
    }
    EXPECT_EQ(CCounter::alive, 2);
    ComponentsLibShutdown();
    EXPECT_EQ(CCounter::alive, 0);
}

TEST_F(ComponentsLib, FailedStartLeavesNothingBehind)
{
    const HVNodePtr broken = ParseNode("<n n='ComponentsRegistry'><n n='Modules'><n n='Broken'/></n></n>");
    EXPECT_EQ(ComponentsLibInitialize(broken.Get(), 0), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(ComponentsLibInitialize(nullptr, OnlyIncrementUsageCounter), COMPONENTS_E_NOT_INITIALIZED);

    HVNodePtr subscriber = Configuration();
    subscriber.AddChild(ParseNode("<n n='Configuration'><n n='AppExecution'><n n='AppEventSubscribers'>"
                                  "<n n='Nobody' t='InstanceItem'/></n></n></n>"));
    EXPECT_EQ(ComponentsLibInitialize(subscriber.Get(), SetAppRunning), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(CCounter::alive, 0);
    EXPECT_EQ(ComponentsLibInitialize(Configuration().Get(), SetAppRunning), S_OK);
}

TEST_F(ComponentsLib, IsNotInitializedByWhatItEnds)
{
    ASSERT_EQ(ComponentsLibInitialize(nullptr, 0), S_OK);
    HRESULT initialized = S_OK;
    const auto instance = MakeProbe({.shutdown = [&] { return initialized = ComponentsLibInitialize(nullptr, 0); }});
    HRX hr = ComponentsLibSetNamedInstance(L"x", L"Base", instance.Get(), IInstancesContainer::Strong, nullptr);
    ComponentsLibShutdown();
    EXPECT_EQ(initialized, COMPONENTS_E_SHUTTING_DOWN);
    EXPECT_EQ(ComponentsLibInitialize(nullptr, 0), S_OK);
}

TEST_F(ComponentsLib, DefaultConfigurationLiesBesideTheProgram)
{
    EXPECT_EQ(ComponentsLibInitialize(nullptr, LoadDefaultConfiguration), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
    const fs::path file = fs::read_symlink("/proc/self/exe").concat(".hvconf");
    std::ofstream(file) << "<nr><n n='Include' t='ExternalSource'><a n='File' v='ZRI.HVINC'/></n></nr>";
    const HRESULT result = ComponentsLibInitialize(nullptr, LoadDefaultConfiguration);
    fs::remove(file);
    ASSERT_EQ(result, S_OK);
    const auto storage = GetNamedInstanceAs<IHVStorage>(L"Base.AppConfigStorage");
    EXPECT_TRUE(RetrieveNodeByPathFromStorage(storage.Get(), L"\\ComponentsRegistry\\Instances", false));
    EXPECT_EQ(ComponentsLibInitialize(nullptr, 0), S_FALSE);
    ComponentsLibShutdown();
}

TEST_F(ComponentsLib, StartsAndStopsAThousandTimes)
{
    const HVNodePtr configuration = Configuration();
    const size_t threads = CountThreads();
    GetCreationSinkSlot(); // creates a component that stays
    const uint32_t liveComponents = GetModuleObject()->Lock();
    for (int i = 0; i < 1000; ++i) {
        ASSERT_EQ(ComponentsLibInitialize(configuration.Get(), SetAppRunning), S_OK);
        ASSERT_EQ(GetNamedInstanceAs<ICounter>(L"Deferred")->Next(), 1);
        ComponentsLibShutdown();
    }
    EXPECT_EQ(CountThreads(), threads);
    EXPECT_EQ(GetModuleObject()->Unlock(), liveComponents - 1);
}

TEST_F(ComponentsLib, IsUsedWhileItGoesUpAndDown)
{
    std::atomic<bool> stop{false};
    std::atomic<int> found{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            while (!stop) {
                CComponentPtr<ICounter> counter;
                const HRESULT result = ComponentsLibGetNamedInstance(L"Deferred", nullptr, ICounter::InterfaceId,
                                                                     reinterpret_cast<void**>(&counter));
                found += SUCCEEDED(result) && counter->Next() > 0;

                CComponentPtr<IInstancesContainer> container;
                CComponentPtr<IComponentBase> guard;
                if (SUCCEEDED(ComponentsLibCreateContainer(L"Own", &container)))
                    ComponentsLibEnterScope(container.Get(), 0, &guard);
            }
        });
    for (int i = 0; i < 200 || found == 0; ++i) {
        ASSERT_EQ(ComponentsLibInitialize(Configuration().Get(), SetAppRunning), S_OK);
        ComponentsLibShutdown();
    }
    stop = true;
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(CCounter::alive, 0);
}

TEST_F(ComponentsLib, WeakReferencesAreFoundAndResolved)
{
    CComponentPtr<ICounter> counter = Make<ICounter>();
    const CComponentPtr<IWeakReference> reference = QueryWeakReference(counter.Get());
    EXPECT_EQ(ResolveWeakReference<ICounter>(reference)->Next(), 1);
    counter.Reset();
    EXPECT_FALSE(ResolveWeakReference<ICounter>(reference));
    EXPECT_THROW(QueryWeakReference(reference.Get()), HRX);
}

} // namespace
