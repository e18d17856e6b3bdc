#include "general/componentslib/appeventsources.h"

#include "common/errorhandling/errortext.h"
#include "platform/process.h"

#include <algorithm>

// Each subscription is its own listener for the destruction of a weakly held subscriber, so that removing one
// subscription never affects another to the same subscriber.
class AppEventSourceBase::Subscription final : public IWeakReferenceListener {
public:
    Subscription(AppEventSourceBase& source, const CComponentPtr<IComponentBase>& subscriber)
        : identity(subscriber)
        , m_source(source)
    {
        CComponentPtr<IWeakReference> reference;
        if (SUCCEEDED(subscriber.QueryInterface(reference)) && SUCCEEDED(reference->AddReleaseListener(this)))
            m_reference = std::move(reference);
    }

    ~Subscription()
    {
        if (m_reference)
            m_reference->RemoveReleaseListener(this);
    }

    bool IsSubscriberGone() const
    {
        CComponentPtr<IComponentBase> subscriber;
        return m_reference &&
               m_reference->Resolve(IComponentBase::InterfaceId, reinterpret_cast<void**>(&subscriber)) == S_FALSE;
    }

    // Weak references hold no reference to their listeners.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    HRESULT QueryInterface(REFIID, void**) override { return E_NOINTERFACE; }

    // Must not wait for deliveries. None can be calling the subscriber, or it would still be alive, and one that is
    // resolving it is blocked on the weak reference's lock, which this thread holds.
    HRESULT OnTargetReleased(IWeakReference*) override
    {
        m_source.Remove(*this);
        return S_OK; // this object may have been destroyed
    }

    // Both are guarded by the source's lock.
    CComponentPtr<IComponentBase> identity; // empty once the subscription has ended
    std::vector<DWORD> deliveringThreads;   // one entry for each delivery in progress

private:
    AppEventSourceBase& m_source;
    CComponentPtr<IWeakReference> m_reference; // only for a weakly held subscriber
};

// One call to one subscriber. Unsubscribe waits until it has finished and released its references to the subscriber.
class AppEventSourceBase::Delivery {
public:
    Delivery(AppEventSourceBase& source, Subscription& subscription) : m_source(source), m_subscription(subscription)
    {
        std::lock_guard lock(m_source.m_mutex);
        m_identity = m_subscription.identity;
        m_subscription.deliveringThreads.push_back(GetCurrentThreadId());
    }

    ~Delivery()
    {
        m_identity.Reset();
        {
            std::lock_guard lock(m_source.m_mutex);
            std::vector<DWORD>& threads = m_subscription.deliveringThreads;
            threads.erase(std::find(threads.begin(), threads.end(), GetCurrentThreadId()));
        }
        m_source.m_deliveryFinished.notify_all();
    }

    Delivery(const Delivery&) = delete;
    Delivery& operator=(const Delivery&) = delete;

    // Returns the interface to call; null if the subscription has ended or the subscriber was destroyed.
    CComponentPtr<IComponentBase> FindSubscriber() const
    {
        CComponentPtr<IComponentBase> subscriber;
        CComponentPtr<IWeakReference> reference;
        if (FAILED(m_identity.QueryInterface(subscriber, m_source.m_interfaceId)) &&
            SUCCEEDED(m_identity.QueryInterface(reference)))
            reference->Resolve(m_source.m_interfaceId, reinterpret_cast<void**>(&subscriber));
        return subscriber;
    }

private:
    AppEventSourceBase& m_source;
    Subscription& m_subscription;
    CComponentPtr<IComponentBase> m_identity;
};

// Another thread may be destroying a weakly held subscriber and calling Remove. The subscription's destructor waits for
// that call.
AppEventSourceBase::~AppEventSourceBase()
{
    Subscriptions ended; // released after the lock
    std::lock_guard lock(m_mutex);
    ended.swap(m_subscriptions);
}

HRESULT AppEventSourceBase::Subscribe(IComponentBase* subscriber)
{
    CComponentPtr<IComponentBase> identity;
    const HRESULT result = CComponentPtr(subscriber).QueryInterface(identity);
    if (FAILED(result))
        return result;

    const auto subscription = std::make_shared<Subscription>(*this, identity);
    {
        std::lock_guard lock(m_mutex);
        if (std::ranges::any_of(m_subscriptions, [&](const auto& other) { return other->identity == identity; }))
            return S_FALSE;
        m_subscriptions.push_back(subscription);
    }
    if (subscription->IsSubscriberGone()) // it may have been destroyed before the subscription was added
        Remove(*subscription);
    return S_OK;
}

HRESULT AppEventSourceBase::Unsubscribe(IComponentBase* subscriber)
{
    CComponentPtr<IComponentBase> identity;
    const HRESULT result = CComponentPtr(subscriber).QueryInterface(identity);
    if (FAILED(result))
        return result;

    std::shared_ptr<Subscription> subscription; // released after the lock
    std::unique_lock lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_subscriptions, [&](const auto& other) { return other->identity == identity; });
    if (found == m_subscriptions.end())
        return S_FALSE;
    subscription = std::move(*found);
    m_subscriptions.erase(found);
    subscription->identity.Reset(); // not the last reference: `identity` is another one
    m_deliveryFinished.wait(lock, [&] {
        return std::ranges::all_of(subscription->deliveringThreads,
                                   [](DWORD thread) { return thread == GetCurrentThreadId(); });
    });
    return S_OK;
}

void AppEventSourceBase::Remove(const Subscription& subscription)
{
    std::shared_ptr<Subscription> removed; // both are released after the lock
    CComponentPtr<IComponentBase> identity;
    std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_subscriptions, [&](const auto& other) { return other.get() == &subscription; });
    if (found == m_subscriptions.end())
        return;
    removed = std::move(*found);
    m_subscriptions.erase(found);
    identity.Swap(removed->identity);
}

HRES AppEventSourceBase::Deliver(const std::function<HRESULT(void* subscriber)>& call, bool reverse)
{
    Subscriptions subscriptions;
    {
        std::lock_guard lock(m_mutex);
        subscriptions = m_subscriptions;
    }
    if (reverse)
        std::ranges::reverse(subscriptions);

    HRES result;
    for (const auto& subscription : subscriptions) {
        const Delivery delivery(*this, *subscription);
        const CComponentPtr<IComponentBase> subscriber = delivery.FindSubscriber();
        if (!subscriber)
            continue;
        try {
            result = call(subscriber.Get());
        } catch (...) {
            result = ReportCurrentException(); // the others are still notified
        }
    }
    return result;
}
