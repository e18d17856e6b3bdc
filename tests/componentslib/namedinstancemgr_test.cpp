#include "general/componentslib/namedinstancemgr.h"

#include "common/helpers/guidtext.h"
#include "general/componentslib/componentslib.h"
#include "platform/text.h"
#include "tests/componentslib/configurationtext.h"
#include "tests/componentslib/probe.h"

#include <gtest/gtest.h>

#include <array>
#include <future>
#include <thread>

namespace {

constexpr HRESULT NotFound = HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
constexpr GUID ProbeId = "{5E1B7C0A-93F4-4B7B-8D0E-5C6C1B2E4A11}"_guid;

using InstancePtr = CComponentPtr<IComponentBase>;

class NamedInstanceMgr : public testing::Test {
protected:
    NamedInstanceMgr() { ComponentsLibInitialize(nullptr, 0); } // creates the configured instances
    ~NamedInstanceMgr() override
    {
        m_manager->Shutdown();
        m_manager.Reset();
        ComponentsLibShutdown();
        EXPECT_EQ(CProbe::alive, 0);
    }

    // Creates this test's components; the next one behaves as `m_calls` specifies.
    HRESULT CreateProbe(REFIID interfaceId, void** out)
    {
        ++m_created;
        return m_createResult == S_OK ? MakeProbe(m_calls)->QueryInterface(interfaceId, out) : m_createResult;
    }

    CComponentPtr<IInstancesContainer> NewContainer(const wchar_t* tag)
    {
        CComponentPtr<IInstancesContainer> container;
        EXPECT_EQ(m_manager->CreateContainer(tag, &container), S_OK);
        return container;
    }

    HRESULT Enter(const wchar_t* tag, InstancePtr& guard)
    {
        return m_manager->EnterScope(NewContainer(tag).Get(), 0, &guard);
    }

    HRESULT FindScope(const wchar_t* tag)
    {
        CComponentPtr<IInstancesContainer> container;
        return m_manager->GetScopeContainer(tag, &container);
    }

    HRESULT Set(const wchar_t* name, const wchar_t* tag, const InstancePtr& instance)
    {
        return m_manager->SetNamedInstance(name, tag, instance.Get(), IInstancesContainer::Strong, nullptr);
    }

    HRESULT Find(const wchar_t* name, const wchar_t* tag, InstancePtr& instance,
                 REFIID interfaceId = IComponentBase::InterfaceId)
    {
        return m_manager->GetNamedInstance(name, tag, interfaceId, reinterpret_cast<void**>(&instance));
    }

    HRESULT Configure(const std::string& name, const std::string& attributes, REFGUID componentId = ProbeId)
    {
        const std::string component = "<a n='Component' v='" + Utf8FromWide(GuidToString(componentId)) + "'/>";
        return m_manager->AddConfiguration(
            ParseNode("<n n='" + name + "' t='InstanceInfo'>" + component + attributes + "</n>").Get());
    }

    CComponentPtr<INamedInstanceMgr> m_manager = CreateComponent<INamedInstanceMgr, CNamedInstanceMgr>();
    const ComponentRegistration m_registration{
        ProbeId, [this](REFIID interfaceId, void** out) { return CreateProbe(interfaceId, out); }};
    ProbeCalls m_calls;
    HRESULT m_createResult = S_OK;
    std::atomic<int> m_created{0};
};

TEST_F(NamedInstanceMgr, ScopeLastsAsLongAsItsGuard)
{
    InstancePtr guard;
    InstancePtr other;
    EXPECT_EQ(FindScope(L"A"), COMPONENTS_E_NO_CONTAINER);
    EXPECT_EQ(m_manager->EnterScope(NewContainer(L"A").Get(), 1, &guard), E_NOTIMPL);
    EXPECT_EQ(m_manager->EnterScope(nullptr, 0, &guard), E_POINTER);
    EXPECT_EQ(Enter(L"A", guard), S_OK);
    EXPECT_EQ(Enter(L"A", other), COMPONENTS_E_SCOPE_ENTERED);
    EXPECT_EQ(FindScope(L"A"), S_OK);
    EXPECT_EQ(FindScope(nullptr), COMPONENTS_E_NO_CONTAINER); // "Global"

    EXPECT_EQ(m_manager->ExitScope(guard.Get()), S_OK);
    EXPECT_EQ(FindScope(L"A"), COMPONENTS_E_NO_CONTAINER);
    EXPECT_EQ(Enter(L"A", other), S_OK);
    EXPECT_EQ(m_manager->ExitScope(guard.Get()), S_FALSE);
    EXPECT_EQ(m_manager->ExitScope(nullptr), S_FALSE);
    guard.Reset();
    EXPECT_EQ(FindScope(L"A"), S_OK);
    other.Reset();
    EXPECT_EQ(FindScope(L"A"), COMPONENTS_E_NO_CONTAINER);
}

TEST_F(NamedInstanceMgr, ShutdownLeavesTheNewestScopeFirst)
{
    std::string ends;
    const auto instance = [&](char name) {
        return MakeProbe({.shutdown =
                              [&, name] {
                                  InstancePtr found;
                                  EXPECT_EQ(Find(L"x", L"Base", found), S_OK); // scopes work until they are left
                                  ends += name;
                                  return S_OK;
                              },
                          .destroyed = [&, name] { ends += name; }});
    };
    InstancePtr base;
    InstancePtr global;
    EXPECT_EQ(Enter(L"Base", base), S_OK);
    EXPECT_EQ(Enter(L"Global", global), S_OK);
    Set(L"x", L"Base", instance('b'));
    Set(L"x", L"Global", instance('g'));
    Set(L"Global.Scope.Guard", L"Global", global); // the scope holds its own guard
    global.Reset();

    EXPECT_EQ(m_manager->Shutdown(), S_OK);
    EXPECT_EQ(ends, "ggbb");
    EXPECT_EQ(m_manager->Shutdown(), S_OK);
    EXPECT_EQ(Enter(L"New", global), COMPONENTS_E_SHUTTING_DOWN);
    EXPECT_EQ(Set(L"x", L"Base", MakeProbe()), COMPONENTS_E_SHUTTING_DOWN);
    EXPECT_EQ(Find(L"x", nullptr, global), NotFound);
}

TEST_F(NamedInstanceMgr, SearchesTheNewestScopeFirst)
{
    InstancePtr found;
    EXPECT_EQ(Find(L"x", nullptr, found), NotFound);
    EXPECT_EQ(Find(L"x", L"Base", found), COMPONENTS_E_NO_CONTAINER);
    EXPECT_EQ(Set(L"x", L"Base", MakeProbe()), COMPONENTS_E_NO_CONTAINER);
    EXPECT_EQ(Find(nullptr, nullptr, found), E_POINTER);

    InstancePtr baseGuard;
    InstancePtr globalGuard;
    EXPECT_EQ(Enter(L"Base", baseGuard), S_OK);
    EXPECT_EQ(Enter(L"Global", globalGuard), S_OK);
    const InstancePtr base = MakeProbe();
    const InstancePtr global = MakeProbe();
    Set(L"x", L"Base", base);
    EXPECT_EQ(Find(L"x", nullptr, found), S_OK);
    EXPECT_EQ(found, base);
    EXPECT_EQ(Find(L"x", L"Global", found), NotFound);
    Set(L"x", nullptr, global);
    EXPECT_EQ(Find(L"x", nullptr, found), S_OK);
    EXPECT_EQ(found, global);
    EXPECT_EQ(Find(L"x", L"Base", found), S_OK);
    EXPECT_EQ(found, base);

    // The newer scope's result for a name takes precedence, even if it is a failure.
    Set(L"guard", L"Base", base);
    Set(L"guard", L"Global", baseGuard);
    EXPECT_EQ(Find(L"guard", nullptr, found, IShutdown::InterfaceId), E_NOINTERFACE);
    Set(L"configured", L"Base", base);
    Configure("configured", "<a n='Activation' v='Deferred'/>");
    EXPECT_EQ(Find(L"configured", nullptr, found), S_OK);
    EXPECT_FALSE(found == base);
    Set(L"guard", L"Global", nullptr);
}

TEST_F(NamedInstanceMgr, ScopeMakesItsInstantInstances)
{
    Configure("first", "<a n='Activation' v='Deferred'/>");
    Configure("first", ""); // replaces it
    Configure("second", "<a n='Activation' v='Instant'/>");
    Configure("second", "<a n='Activation' v='Transient'/>");
    Configure("other", "<a n='ScopeTag' v='Other'/>");
    InstancePtr guard;
    m_createResult = E_FAIL;
    EXPECT_EQ(Enter(L"Global", guard), E_FAIL);
    EXPECT_EQ(FindScope(L"Global"), COMPONENTS_E_NO_CONTAINER);
    m_createResult = S_OK;
    m_created = 0;
    EXPECT_EQ(Enter(L"Global", guard), S_OK);
    EXPECT_EQ(m_created, 1);

    InstancePtr found;
    Configure("late", "");
    EXPECT_EQ(m_created, 1);
    EXPECT_EQ(Find(L"late", nullptr, found), S_OK);
    EXPECT_EQ(m_created, 2);
}

TEST_F(NamedInstanceMgr, MalformedDeclaration)
{
    InstancePtr guard;
    EXPECT_EQ(Enter(L"Global", guard), S_OK);
    EXPECT_EQ(Configure("a", "<a n='Activation' v='deferred'/>"), E_INVALIDARG);
    EXPECT_EQ(Configure("a", "<a n='ConfigurationPath' v='\\Nowhere'/>"), NotFound);
    EXPECT_EQ(m_manager->AddConfiguration(ParseNode("<n n='a' t='InstanceInfo'/>").Get()), NotFound);
    EXPECT_EQ(m_manager->AddConfiguration(nullptr), E_POINTER);
    EXPECT_EQ(m_manager->AddConfiguration(ParseNode("<n n='Instances'><n n='a' t='Other'/></n>").Get()), S_OK);
    InstancePtr found;
    EXPECT_EQ(Find(L"a", nullptr, found), NotFound);
    // The child takes precedence over the path.
    EXPECT_EQ(Configure("a", "<a n='ConfigurationPath' v='\\Nowhere'/><n n='Configuration'/>"), S_OK);
    EXPECT_EQ(Find(L"a", nullptr, found), E_NOINTERFACE); // and reaches the component, which is not configurable
}

TEST_F(NamedInstanceMgr, ThreadsShareOneInstance)
{
    InstancePtr guard;
    EXPECT_EQ(Enter(L"Global", guard), S_OK);
    Configure("one", "<a n='Activation' v='Deferred'/>");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            InstancePtr found;
            EXPECT_EQ(Find(L"one", nullptr, found), S_OK);
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(m_created, 1);
}

TEST_F(NamedInstanceMgr, InstanceThatNeedsItselfCannotBeMade)
{
    InstancePtr guard;
    EXPECT_EQ(Enter(L"Global", guard), S_OK);
    HRESULT inner = S_OK;
    const GUID id = "{0F0B7C0A-93F4-4B7B-8D0E-5C6C1B2E4A12}"_guid;
    const ComponentRegistration registration(id, [&](REFIID, void**) {
        InstancePtr found;
        return inner = Find(L"circle", nullptr, found);
    });
    Configure("circle", "", id);
    InstancePtr found;
    EXPECT_EQ(Find(L"circle", nullptr, found), HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    EXPECT_EQ(inner, HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
}

TEST_F(NamedInstanceMgr, ThreadsCannotMakeInstancesThatNeedEachOther)
{
    InstancePtr guard;
    EXPECT_EQ(Enter(L"Global", guard), S_OK);
    const auto find = [this](const wchar_t* name) {
        InstancePtr found;
        return Find(name, nullptr, found);
    };
    std::atomic<int> creations{0};
    const auto needing = [&](const wchar_t* other) {
        return [&, other](REFIID, void**) {
            for (++creations; creations < 2;) // each thread is creating one
                std::this_thread::yield();
            return find(other);
        };
    };
    const GUID firstId = "{0F0B7C0A-93F4-4B7B-8D0E-5C6C1B2E4A13}"_guid;
    const GUID secondId = "{0F0B7C0A-93F4-4B7B-8D0E-5C6C1B2E4A14}"_guid;
    const ComponentRegistration first(firstId, needing(L"second"));
    const ComponentRegistration second(secondId, needing(L"first"));
    Configure("first", "", firstId);
    Configure("second", "", secondId);
    std::future<HRESULT> other = std::async(std::launch::async, find, L"second");
    EXPECT_EQ(find(L"first"), HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    EXPECT_EQ(other.get(), HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
}

// When the manager shuts down, every instance of a scope is shut down before it is released.
TEST_F(NamedInstanceMgr, ScopesAreEnteredWhileTheManagerEnds)
{
    for (int round = 0; round < 200; ++round) {
        const auto manager = CreateComponent<INamedInstanceMgr, CNamedInstanceMgr>();
        std::atomic<int> kept{0};
        std::vector<std::thread> threads;
        std::array<InstancePtr, 3> guards; // released last, so that the manager leaves the scopes
        for (InstancePtr& guard : guards)
            threads.emplace_back([&, tag = std::to_wstring(threads.size())] {
                CComponentPtr<IInstancesContainer> container;
                HRX hr = manager->CreateContainer(tag.c_str(), &container);
                const InstancePtr instance = MakeProbe({.shutdown = [&] { return --kept, S_OK; }});
                hr = container->SetNamedInstance(L"x", instance.Get(), IInstancesContainer::Strong, nullptr);
                ++kept;
                const HRESULT entered = manager->EnterScope(container.Get(), 0, &guard);
                EXPECT_TRUE(entered == S_OK || entered == COMPONENTS_E_SHUTTING_DOWN);
                if (FAILED(entered))
                    --kept;
            });
        manager->Shutdown();
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(kept, 0);
    }
}

} // namespace
