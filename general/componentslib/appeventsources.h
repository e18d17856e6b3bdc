#pragma once
// Who is told of the application's states and errors, and how: the interfaces of the subscribers, and the source that
// keeps them and delivers calls to them.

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

    // The errors may be null. They are the application's own, which go on changing: read them, and change nothing.
    virtual HRESULT OnErrorStateChanged(int32_t previousState, int32_t newState, IHVNode* activeErrors) = 0;

protected:
    ~IAppErrorStateSubscriber() = default;
};

// The interface id tells which of the two kinds of event is meant. A subscriber given as its weak reference is not kept
// alive, and its subscription ends with it.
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
    HRESULT Subscribe(IComponentBase* subscriber); // S_FALSE when it is subscribed already
    // S_FALSE when it is not subscribed. Afterwards no other thread is inside a call to this subscriber.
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

    // Calls every subscriber in the order of subscription or against it. Answers what the last one answered.
    template <class Call>
    HRES Fire(const Call& call, bool reverse = false)
    {
        return Deliver([&call](void* subscriber) { return call(*static_cast<Subscriber*>(subscriber)); }, reverse);
    }
};
