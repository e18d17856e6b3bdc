#include "general/componentslib/instancescontainer.h"

#include "tests/componentslib/probe.h"

#include <gtest/gtest.h>

#include <future>

namespace {

constexpr HRESULT NotFound = HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
constexpr uint32_t Strong = IInstancesContainer::Strong;
constexpr uint32_t Weak = IInstancesContainer::Weak;

class CPlain : public CComponentObjectBase {
public:
    using InterfaceMap = Interfaces<IComponentBase>;
};

class InstancesContainer : public testing::Test {
protected:
    ~InstancesContainer() override
    {
        m_container.Reset();
        EXPECT_EQ(CProbe::alive, 0);
    }

    HRESULT Set(const wchar_t* name, const CComponentPtr<IComponentBase>& instance, uint32_t flags = Strong)
    {
        return m_container->SetNamedInstance(name, instance.Get(), flags, nullptr);
    }

    HRESULT Find(const wchar_t* name, REFIID interfaceId = IComponentBase::InterfaceId)
    {
        CComponentPtr<IComponentBase> instance;
        return m_container->GetNamedInstance(name, interfaceId, reinterpret_cast<void**>(&instance));
    }

    // Creates a component that records its shutdown and destruction.
    CComponentPtr<IComponentBase> Recorded(const std::string& name, HRESULT shutdownResult = S_OK)
    {
        return MakeProbe({.shutdown = [=, this] { return m_events += " -" + name, shutdownResult; },
                          .destroyed = [=, this] { m_events += " ~" + name; }});
    }

    // A component whose shutdown waits for another thread that uses the container.
    CComponentPtr<IComponentBase> DependsOnContainer(std::wstring name)
    {
        return MakeProbe({.destroyed = [=, this] {
            ++m_requests;
            std::async(std::launch::async, [&] {
                EXPECT_EQ(Find(L"other"), S_OK);
                EXPECT_EQ(Set(name.c_str(), nullptr), S_OK);
            }).get();
        }});
    }

    CComponentPtr<IInstancesContainer> m_container =
        CreateComponent<IInstancesContainer, CInstancesContainer>(L"Scope", nullptr);
    std::string m_events;
    int m_requests = 0;
};

TEST_F(InstancesContainer, EndsTheOldestFirstAndReleasesTheNewestFirst)
{
    Set(L"A", Recorded("replaced"));
    Set(L"B", Recorded("b", E_FAIL));
    Set(L"A", Recorded("a")); // now the newest
    Set(L"weak", MakeProbe(), Weak);
    const CComponentPtr<IComponentBase> twice = Recorded("twice");
    Set(L"C", twice);
    Set(L"D", twice);
    BOOL ending = TRUE;
    EXPECT_EQ(m_container->IsShuttingDown(&ending), S_OK);
    EXPECT_FALSE(ending);

    EXPECT_EQ(m_container->Shutdown(), S_OK);
    EXPECT_EQ(m_events, " ~replaced -b -a -twice ~a ~b");
    EXPECT_EQ(m_container->IsShuttingDown(&ending), S_OK);
    EXPECT_TRUE(ending);
    EXPECT_EQ(Find(L"D"), NotFound);
    EXPECT_EQ(m_container->Shutdown(), S_OK);
    EXPECT_EQ(Set(L"late", twice), S_OK);
    EXPECT_EQ(Find(L"late"), S_OK);
}

TEST_F(InstancesContainer, EndsTheOthersWhenOneThrows)
{
    Set(L"throws", MakeProbe({.shutdown = []() -> HRESULT { throw std::runtime_error("no luck"); }}));
    Set(L"later", Recorded("later"));
    EXPECT_EQ(m_container->Shutdown(), S_OK);
    EXPECT_EQ(m_events, " -later ~later");
}

TEST_F(InstancesContainer, EndsWhatComesInMeanwhile)
{
    Set(L"plain", CreateComponent<IComponentBase, CPlain>());
    Set(L"first", MakeProbe({.shutdown = [this] { return Set(L"second", Recorded("second")); }}));
    EXPECT_EQ(m_container->Shutdown(), S_OK);
    EXPECT_EQ(m_events, " -second ~second");
    Set(L"late", Recorded("late"));
    m_container.Reset();
    EXPECT_EQ(m_events, " -second ~second -late ~late");
}

TEST_F(InstancesContainer, HandsOutTheFormerInstance)
{
    const CComponentPtr<IComponentBase> first = MakeProbe();
    const CComponentPtr<IComponentBase> second = MakeProbe();
    const auto exchange = [&](const CComponentPtr<IComponentBase>& instance, uint32_t flags) {
        CComponentPtr<IComponentBase> previous = first;
        EXPECT_EQ(m_container->SetNamedInstance(L"", instance.Get(), flags, &previous), S_OK);
        return previous;
    };
    EXPECT_EQ(exchange(nullptr, Strong), nullptr);
    EXPECT_EQ(exchange(first, Weak), nullptr);
    EXPECT_EQ(exchange(second, Strong), first);
    EXPECT_EQ(exchange(MakeProbe(), Weak), second);
    EXPECT_EQ(exchange(nullptr, Strong), nullptr); // the weakly held one was destroyed
    EXPECT_EQ(Find(L""), NotFound);
}

TEST_F(InstancesContainer, FailureChangesNothing)
{
    const CComponentPtr<IComponentBase> plain = CreateComponent<IComponentBase, CPlain>();
    Set(L"name", plain);
    EXPECT_EQ(Set(nullptr, plain), E_POINTER);
    EXPECT_EQ(Set(L"name", MakeProbe(), 2), E_NOTIMPL);
    EXPECT_EQ(Set(L"name", nullptr, 3), E_NOTIMPL);
    EXPECT_EQ(Set(L"name", plain, Weak), E_NOINTERFACE);
    EXPECT_EQ(Find(L"name", IShutdown::InterfaceId), E_NOINTERFACE);
    EXPECT_EQ(Find(nullptr), E_POINTER);
    EXPECT_EQ(m_container->GetNamedInstance(L"name", IComponentBase::InterfaceId, nullptr), E_POINTER);
    EXPECT_EQ(m_container->GetScopeTag(nullptr), E_POINTER);
    EXPECT_EQ(m_container->IsShuttingDown(nullptr), E_POINTER);
    EXPECT_EQ(Find(L"name"), S_OK);
    EXPECT_EQ(Find(L"Name"), NotFound);
}

TEST_F(InstancesContainer, InstancesMayWaitForThreadsThatUseIt)
{
    const CComponentPtr<IComponentBase> other = MakeProbe();
    Set(L"other", other, Weak);
    Set(L"replaced", DependsOnContainer(L"x"));
    Set(L"replaced", DependsOnContainer(L"replaced"));
    Set(L"replaced", nullptr);
    Set(L"removed", DependsOnContainer(L"removed"));
    Set(L"removed", nullptr);
    EXPECT_EQ(m_requests, 3);

    Set(L"other", other);
    m_container->Shutdown();
}

TEST_F(InstancesContainer, ManyThreads)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this, i] {
            for (int round = 0; round < 2000; ++round) {
                const CComponentPtr<IComponentBase> instance = MakeProbe({.destroyed = [this] { Find(L"shared"); }});
                EXPECT_EQ(Set(L"shared", instance, uint32_t(round + i) % 2), S_OK);
                const HRESULT found = Find(L"shared");
                EXPECT_TRUE(found == S_OK || found == NotFound);
                if (round % 100 == 0)
                    m_container->Shutdown();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    m_container->Shutdown();
}

} // namespace
