#include "general/componentslib/appeventsources.h"

#include "general/componentslib/objectmodel/weakreferences.h"
#include "tests/componentslib/probe.h"

#include <gtest/gtest.h>

#include <future>

namespace {

using namespace std::chrono_literals;

using AppStates = AppEventSource<IAppEventsSubscriber>;

CComponentPtr<IComponentBase> MakeSubscriber(std::function<HRESULT(int32_t state)> react)
{
    return MakeProbe({.newAppState = std::move(react)});
}

HRESULT FireState(AppStates& source, int32_t state, bool reverse = false)
{
    return source.Fire([state](IAppEventsSubscriber& subscriber) { return subscriber.OnNewAppState(state); }, reverse)
        .GetCode();
}

TEST(AppEventSource, DeliversInOrderAndReturnsTheLastResult)
{
    AppStates source;
    EXPECT_EQ(FireState(source, 1), S_OK);
    std::string calls;
    const auto fails = MakeSubscriber([&](int32_t) { return calls += 'a', E_FAIL; });
    const auto succeeds = MakeSubscriber([&](int32_t) { return calls += 'b', S_OK; });
    CComponentPtr<IShutdown> otherInterface;
    ASSERT_EQ(fails.QueryInterface(otherInterface), S_OK);

    EXPECT_EQ(source.Subscribe(fails.Get()), S_OK);
    EXPECT_EQ(source.Subscribe(otherInterface.Get()), S_FALSE);
    EXPECT_EQ(source.Subscribe(succeeds.Get()), S_OK);
    EXPECT_EQ(FireState(source, 1), S_OK);
    EXPECT_EQ(FireState(source, 1, true), E_FAIL);
    EXPECT_EQ(calls, "abba");

    EXPECT_EQ(source.Unsubscribe(otherInterface.Get()), S_OK);
    EXPECT_EQ(source.Unsubscribe(fails.Get()), S_FALSE);
    FireState(source, 1);
    EXPECT_EQ(calls, "abbab");
}

TEST(AppEventSource, WeakSubscriptionEndsWithItsSubscriber)
{
    int calls = 0;
    AppStates source;
    auto subscriber = MakeSubscriber([&](int32_t) { return ++calls, S_OK; });
    const auto reference = QueryWeakReference(subscriber.Get());
    EXPECT_EQ(source.Subscribe(reference.Get()), S_OK);
    FireState(source, 1);
    EXPECT_EQ(calls, 1);
    subscriber.Reset();
    FireState(source, 1);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(source.Unsubscribe(reference.Get()), S_FALSE);

    EXPECT_EQ(source.Subscribe(reference.Get()), S_OK); // already destroyed: no subscription remains
    EXPECT_EQ(source.Unsubscribe(reference.Get()), S_FALSE);
}

TEST(AppEventSource, SubscriberMayLeaveInsideANestedDelivery)
{
    int calls = 0;
    AppStates source;
    CComponentPtr<IComponentBase> subscriber;
    subscriber = MakeSubscriber([&](int32_t depth) {
        ++calls;
        return depth < 3 ? FireState(source, depth + 1) : source.Unsubscribe(subscriber.Get());
    });
    source.Subscribe(subscriber.Get());
    EXPECT_EQ(FireState(source, 1), S_OK);
    FireState(source, 1);
    EXPECT_EQ(calls, 3);
}

TEST(AppEventSource, UnsubscribeWaitsForACallOnAnotherThread)
{
    AppStates source;
    std::promise<void> entered;
    std::atomic<bool> left{false};
    const auto subscriber = MakeSubscriber([&](int32_t) {
        entered.set_value();
        std::this_thread::sleep_for(50ms);
        left = true;
        return S_OK;
    });
    source.Subscribe(subscriber.Get());
    std::thread firing([&] { FireState(source, 1); });
    entered.get_future().wait();
    EXPECT_EQ(source.Unsubscribe(subscriber.Get()), S_OK);
    EXPECT_TRUE(left);
    firing.join();
}

// Weakly held subscribers are destroyed while other threads fire and unsubscribe: no deadlock, no use after free.
TEST(AppEventSource, SubscribersDieWhileEventsAreFired)
{
    AppStates source;
    std::atomic<bool> stop{false};
    std::vector<std::thread> firing;
    for (int i = 0; i < 2; ++i)
        firing.emplace_back([&] {
            while (!stop)
                FireState(source, 1);
        });
    std::vector<std::thread> subscribing;
    for (int i = 0; i < 3; ++i)
        subscribing.emplace_back([&source, i] {
            for (int round = 0; round < 2000; ++round) {
                auto alive = std::make_shared<std::atomic<bool>>(true);
                auto subscriber = MakeSubscriber([alive](int32_t) {
                    EXPECT_TRUE(*alive);
                    return S_OK;
                });
                const auto reference = QueryWeakReference(subscriber.Get());
                source.Subscribe(reference.Get());
                if (i == 0)
                    source.Unsubscribe(reference.Get());
                subscriber.Reset();
                void* target = nullptr;
                if (reference->Resolve(IComponentBase::InterfaceId, &target) == S_FALSE)
                    *alive = false;
                else
                    static_cast<IComponentBase*>(target)->Release();
            }
        });
    for (std::thread& thread : subscribing)
        thread.join();
    stop = true;
    for (std::thread& thread : firing)
        thread.join();
}

TEST(AppEventSource, SubscribersDieWithTheirSource)
{
    for (int round = 0; round < 500; ++round) {
        auto source = std::make_unique<AppStates>();
        std::vector<CComponentPtr<IComponentBase>> subscribers;
        for (int i = 0; i < 10; ++i) {
            subscribers.push_back(MakeProbe());
            source->Subscribe(QueryWeakReference(subscribers.back().Get()).Get());
        }
        std::thread releasing([&] { subscribers.clear(); });
        source.reset();
        releasing.join();
    }
    EXPECT_EQ(CProbe::alive, 0);
}

} // namespace
