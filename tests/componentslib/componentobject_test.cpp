#include "general/componentslib/objectmodel/componentobject.h"

#include "general/componentslib/objectmodel/weakreferences.h"
#include "tests/componentslib/testcomponent.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

constexpr GUID UnknownId = "{00000000-0000-0000-0000-00000000000F}"_guid;

struct ReleaseListener final : IWeakReferenceListener {
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    HRESULT QueryInterface(REFIID, void**) override { return E_NOINTERFACE; }
    HRESULT OnTargetReleased(IWeakReference* reference) override
    {
        ++calls;
        void* target = this;
        resolvedWhileDying = reference->Resolve(ICounter::InterfaceId, &target) != S_FALSE || target;
        reference->RemoveReleaseListener(removes);
        return S_OK;
    }

    ReleaseListener* removes = nullptr;
    int calls = 0;
    bool resolvedWhileDying = false;
};

TEST(ComponentObject, AllInterfacesBelongToOneObject)
{
    const CComponentPtr<ICounter> counter = Make<ICounter>();
    CComponentPtr<IShutdown> shutdown;
    ASSERT_EQ(counter.QueryInterface(shutdown), S_OK);
    CComponentPtr<IComponentBase> identity;
    CComponentPtr<IComponentBase> sameIdentity;
    ASSERT_EQ(counter.QueryInterface(identity), S_OK);
    ASSERT_EQ(shutdown.QueryInterface(sameIdentity), S_OK);
    EXPECT_EQ(identity, sameIdentity);

    EXPECT_EQ(counter->AddRef(), 5u);
    EXPECT_EQ(shutdown->Release(), 4u);

    void* out = this;
    EXPECT_EQ(counter->QueryInterface(UnknownId, &out), E_NOINTERFACE);
    EXPECT_EQ(out, this);
    EXPECT_EQ(counter->QueryInterface(ICounter::InterfaceId, nullptr), E_INVALIDARG);
}

TEST(ComponentObject, FailedCreationLeavesNothingBehind)
{
    struct CThrowing : CCounter {
        CThrowing() { ThrowHR(E_ABORT); }
    };
    const uint32_t locks = GetModuleObject()->Lock();
    void* out = this;
    EXPECT_EQ(CComponentObject<CCounter>::CreateInstance(UnknownId, &out), E_NOINTERFACE);
    CCounter::constructResult = E_ACCESSDENIED;
    EXPECT_EQ(CComponentObject<CCounter>::CreateInstance(ICounter::InterfaceId, &out), E_ACCESSDENIED);
    CCounter::constructResult = S_OK;
    EXPECT_EQ(CComponentObject<CThrowing>::CreateInstance(IComponentBase::InterfaceId, &out), E_ABORT);
    EXPECT_EQ(out, this);
    EXPECT_EQ(CCounter::alive, 0);
    EXPECT_EQ(GetModuleObject()->Unlock(), locks - 1);
}

TEST(ComponentObject, ClassIsNamedAsInItsSource)
{
    EXPECT_EQ(Detail::ClassName<CCounter>::Get(), "CCounter");
    EXPECT_EQ(Detail::ClassName<ReleaseListener>::Get(), "`anonymous namespace'::ReleaseListener");
    EXPECT_EQ(Detail::ClassName<Detail::CWeakRefObj<CCounter>>::Get(), "Detail::CWeakRefObj<class CCounter> ");
}

TEST(ComponentObject, LastReleaseMayLendTheObjectOnceMore)
{
    struct CLending : CCounter {
        void FinalRelease()
        {
            const CComponentPtr<ICounter> lent(this);
            EXPECT_EQ(lent->Next(), 1);
            EXPECT_FALSE(AddRefIfAlive());
        }
    };
    Make<ICounter, CLending>().Reset();
    EXPECT_EQ(CCounter::alive, 0);
}

TEST(ComponentObject, WeakReferenceOutlivesItsTarget)
{
    ReleaseListener twice;
    ReleaseListener removed;
    CComponentPtr<ICounter> counter = Make<ICounter>();
    const CComponentPtr<IWeakReference> reference = QueryWeakReference(counter.Get());
    EXPECT_EQ(reference, QueryWeakReference(counter.Get()));
    ReleaseListener removedLate;
    twice.removes = &removedLate;
    for (ReleaseListener* listener : {&twice, &removed, &removedLate, &twice, &removed})
        reference->AddReleaseListener(listener);
    reference->RemoveReleaseListener(&removed);

    CComponentPtr<ICounter> resolved;
    EXPECT_EQ(reference->Resolve(ICounter::InterfaceId, reinterpret_cast<void**>(&resolved)), S_OK);
    EXPECT_EQ(resolved, counter);
    EXPECT_EQ(reference->Resolve(UnknownId, reinterpret_cast<void**>(&resolved)), E_NOINTERFACE);

    counter.Reset();
    EXPECT_EQ(CCounter::alive, 0);
    EXPECT_EQ(twice.calls, 2);
    EXPECT_FALSE(twice.resolvedWhileDying);
    EXPECT_EQ(removed.calls, 0);
    EXPECT_EQ(removedLate.calls, 0);
    void* out = this;
    EXPECT_EQ(reference->Resolve(ICounter::InterfaceId, &out), S_FALSE);
    EXPECT_EQ(out, nullptr);
}

TEST(ComponentObject, UnfinishedObjectCannotBeResolvedAsItGoes)
{
    struct CUnfinished : CCounter {
        explicit CUnfinished(ReleaseListener& listener) : m_listener(listener) {}
        HRESULT FinalConstruct()
        {
            QueryWeakReference(static_cast<ICounter*>(this))->AddReleaseListener(&m_listener);
            return E_FAIL;
        }

    private:
        ReleaseListener& m_listener;
    };
    ReleaseListener listener;
    EXPECT_THROW((CreateComponent<ICounter, CUnfinished>(listener)), HRX);
    EXPECT_EQ(listener.calls, 1);
    EXPECT_FALSE(listener.resolvedWhileDying);
}

// Four threads race the last release, the first weak reference and resolving. A resolved object must be alive.
TEST(ComponentObject, ResolvingRacesWithTheLastRelease)
{
    for (int round = 0; round < 200; ++round) {
        CComponentPtr<ICounter> counter = Make<ICounter>();
        std::atomic<int> ready{0};
        std::vector<std::thread> threads;
        std::atomic<IWeakReference*> common{nullptr};
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([&ready, &common, own = counter]() mutable {
                ++ready;
                while (ready < 5)
                    std::this_thread::yield();
                const CComponentPtr<IWeakReference> reference = QueryWeakReference(own.Get());
                IWeakReference* first = nullptr;
                EXPECT_TRUE(common.compare_exchange_strong(first, reference.Get()) || first == reference.Get());
                own.Reset();
                for (HRESULT result = S_OK; result == S_OK;) {
                    CComponentPtr<ICounter> resolved;
                    result = reference->Resolve(ICounter::InterfaceId, reinterpret_cast<void**>(&resolved));
                    EXPECT_EQ(bool(resolved), result == S_OK);
                    if (resolved && resolved->Next() > 20)
                        break;
                }
            });
        }
        counter.Reset();
        ++ready;
        for (std::thread& thread : threads)
            thread.join();
        ASSERT_EQ(CCounter::alive, 0);
    }
}

TEST(ComponentPtr, KeepsTheCountRight)
{
    CComponentPtr<ICounter> counter = Make<ICounter>();
    ICounter* const raw = counter.Get();
    const auto count = [raw] { return raw->AddRef(), raw->Release(); };

    const CComponentPtr<ICounter>& same = counter;
    counter = same;
    counter = raw;
    EXPECT_EQ(count(), 1u);

    CComponentPtr<ICounter> other = counter;
    EXPECT_EQ(count(), 2u);
    EXPECT_EQ(*&other, nullptr); // taking the address releases what was held
    EXPECT_EQ(count(), 1u);

    CComponentPtr<IShutdown> shutdown;
    ASSERT_EQ(counter.QueryInterface(shutdown), S_OK);
    IShutdown* const before = shutdown.Get();
    EXPECT_EQ(counter.QueryInterface(shutdown, UnknownId), E_NOINTERFACE);
    EXPECT_EQ(shutdown.Get(), before);
    EXPECT_EQ(CComponentPtr<ICounter>().QueryInterface(shutdown), E_POINTER);
}

} // namespace
