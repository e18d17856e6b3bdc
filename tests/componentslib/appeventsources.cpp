#include "general/componentslib/appeventsources.h"

#include "tests/componentslib/testcomponent.h"

#include <gtest/gtest.h>

#include <future>

namespace {

using namespace std::chrono_literals;

using AppStates = AppEventSource<IAppEventsSubscriber>;

class CSubscriber : public CComponentObjectBase,
                    public IAppEventsSubscriber,
                    public IShutdown,
                    public CWeakRefSourceImpl<CSubscriber> {
public:
    using InterfaceMap = Interfaces<IAppEventsSubscriber, IShutdown, IWeakRefSource>;

    explicit CSubscriber(std::function<HRESULT(int32_t)> react) : m_react(std::move(react)) {}

    HRESULT OnNewAppState(int32_t state) override { return m_react(state); }
    HRESULT Shutdown() override { return S_OK; }

private:
    const std::function<HRESULT(int32_t)> m_react;
};

CComponentPtr<IAppEventsSubscriber> MakeSubscriber(std::function<HRESULT(int32_t)> react)
{
    HRESULT result = S_OK;
    return {CComponentObject<CSubscriber>::Create(result, std::move(react)), true};
}

CComponentPtr<IWeakReference> WeakReferenceTo(const CComponentPtr<IAppEventsSubscriber>& subscriber)
{
    CComponentPtr<IWeakRefSource> source;
    HRX hr = subscriber.QueryInterface(source);
    CComponentPtr<IWeakReference> reference;
    hr = source->GetWeakReference(&reference);
    return reference;
}

IComponentBase* Base(const auto& component)
{
    return component.Get();
}

HRESULT FireState(AppStates& source, int32_t state, bool reverse = false)
{
    return source.Fire([state](IAppEventsSubscriber& subscriber) { return subscriber.OnNewAppState(state); }, reverse)
        .GetCode();
}

TEST(AppEventSource, DeliversInOrderAndAnswersTheLastResult)
{
    AppStates source;
    EXPECT_EQ(FireState(source, 1), S_OK);
    std::string calls;
    const auto fails = MakeSubscriber([&](int32_t) { return calls += 'a', E_FAIL; });
    const auto succeeds = MakeSubscriber([&](int32_t) { return calls += 'b', S_OK; });
    CComponentPtr<IShutdown> otherInterface;
    ASSERT_EQ(fails.QueryInterface(otherInterface), S_OK);

    EXPECT_EQ(source.Subscribe(Base(fails)), S_OK);
    EXPECT_EQ(source.Subscribe(Base(otherInterface)), S_FALSE);
    EXPECT_EQ(source.Subscribe(Base(succeeds)), S_OK);
    EXPECT_EQ(FireState(source, 1), S_OK);
    EXPECT_EQ(FireState(source, 1, true), E_FAIL);
    EXPECT_EQ(calls, "abba");

    EXPECT_EQ(source.Unsubscribe(Base(otherInterface)), S_OK);
    EXPECT_EQ(source.Unsubscribe(Base(fails)), S_FALSE);
    FireState(source, 1);
    EXPECT_EQ(calls, "abbab");
}

TEST(AppEventSource, WeakSubscriptionEndsWithItsSubscriber)
{
    int calls = 0;
    AppStates source;
    auto subscriber = MakeSubscriber([&](int32_t) { return ++calls, S_OK; });
    const auto reference = WeakReferenceTo(subscriber);
    EXPECT_EQ(source.Subscribe(Base(reference)), S_OK);
    FireState(source, 1);
    EXPECT_EQ(calls, 1);
    subscriber.Reset();
    FireState(source, 1);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(source.Unsubscribe(Base(reference)), S_FALSE);

    EXPECT_EQ(source.Subscribe(Base(reference)), S_OK); // gone already: nothing stays behind
    EXPECT_EQ(source.Unsubscribe(Base(reference)), S_FALSE);
}

TEST(AppEventSource, SubscriberMayLeaveInsideANestedDelivery)
{
    int calls = 0;
    AppStates source;
    CComponentPtr<IAppEventsSubscriber> subscriber;
    subscriber = MakeSubscriber([&](int32_t depth) {
        ++calls;
        return depth < 3 ? FireState(source, depth + 1) : source.Unsubscribe(Base(subscriber));
    });
    source.Subscribe(Base(subscriber));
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
    source.Subscribe(Base(subscriber));
    std::thread firing([&] { FireState(source, 1); });
    entered.get_future().wait();
    EXPECT_EQ(source.Unsubscribe(Base(subscriber)), S_OK);
    EXPECT_TRUE(left);
    firing.join();
}

// Subscribers that are held weakly die while others fire and unsubscribe: no deadlock, no call to a dead one.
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
                const auto reference = WeakReferenceTo(subscriber);
                source.Subscribe(Base(reference));
                if (i == 0)
                    source.Unsubscribe(Base(reference));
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

} // namespace
