#pragma once
// Notification of the application's states and errors: the subscriber interfaces, and the event source that holds and
// calls the subscribers.

#include "common/errorhandling/results.h"
#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentbase.h"

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

class IAppEventsSubscriber : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{FAA00BA1-BE62-4D20-941C-92B44EFC9695}"_guid;

    virtual HRESULT OnNewAppState(int32_t state) = 0;

protected:
    ~IAppEventsSubscriber() = default;
};

class IAppErrorStateSubscriber : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{EC90B6DE-3BA2-4930-B364-34933063BDBB}"_guid;

    // The errors may be null. They are the application's live nodes, which may change later; do not modify them.
    virtual HRESULT OnErrorStateChanged(int32_t previousState, int32_t newState, IHVNode* activeErrors) = 0;

protected:
    ~IAppErrorStateSubscriber() = default;
};

// The interface id selects the kind of event. A subscriber passed as a weak reference is not kept alive, and is
// unsubscribed when it is destroyed.
class IAppEventSources : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{B9DFFF8D-E3D3-4E35-A17A-84C86D04016E}"_guid;

    virtual HRESULT Subscribe(REFIID interfaceId, IComponentBase* subscriber) = 0;
    virtual HRESULT Unsubscribe(REFIID interfaceId, IComponentBase* subscriber) = 0;

protected:
    ~IAppEventSources() = default;
};

// Any thread may subscribe, unsubscribe and fire at any time, also from inside a delivery. No lock is held while a
// subscriber is called.
class AppEventSourceBase {
public:
    HRESULT Subscribe(IComponentBase* subscriber); // returns S_FALSE if already subscribed
    // Returns S_FALSE if it is not subscribed. On return, no other thread is inside a call to this subscriber.
    HRESULT Unsubscribe(IComponentBase* subscriber);

protected:
    explicit AppEventSourceBase(REFIID interfaceId) : m_interfaceId(interfaceId) {}
    ~AppEventSourceBase();
    AppEventSourceBase(const AppEventSourceBase&) = delete;
    AppEventSourceBase& operator=(const AppEventSourceBase&) = delete;

    HRES Deliver(const std::function<HRESULT(void* subscriber)>& call, bool reverse);

private:
    class Subscription;
    class Delivery;
    using Subscriptions = std::vector<std::shared_ptr<Subscription>>;

    void Remove(const Subscription& subscription);

    const GUID m_interfaceId;
    std::mutex m_mutex; // never held while a component or a weak reference is called or released
    Subscriptions m_subscriptions;
    std::condition_variable m_deliveryFinished;
};

template <class Subscriber>
class AppEventSource : public AppEventSourceBase {
public:
    AppEventSource() : AppEventSourceBase(Subscriber::InterfaceId) {}

    // Calls every subscriber in the order of subscription, or in reverse. Returns the last subscriber's result.
    template <class Call>
    HRES Fire(const Call& call, bool reverse = false)
    {
        return Deliver([&call](void* subscriber) { return call(*static_cast<Subscriber*>(subscriber)); }, reverse);
    }
};
