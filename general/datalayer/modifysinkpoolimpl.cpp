#include "general/datalayer/modifysinkpoolimpl.h"

#include "common/errorhandling/errorhandling.h"

class CInnerModifySinkPool::Notification {
public:
    explicit Notification(CInnerModifySinkPool& pool) : m_lock(pool.m_mutex), m_running(pool.m_runningNotifications)
    {
        ++m_running;
    }
    ~Notification() { --m_running; }
    Notification(const Notification&) = delete;
    Notification& operator=(const Notification&) = delete;

private:
    std::lock_guard<std::recursive_mutex> m_lock;
    int& m_running;
};

template <class Call>
HRESULT CInnerModifySinkPool::ForEachSink(const wchar_t* operation, Call&& call)
{
    try {
        Notification notification(*this);
        for (const auto& [cookie, sink] : m_sinks)
            HRX hr = call(*sink);
        return S_OK;
    } catch (...) {
        LogCurrentException(operation);
        return ReportCurrentException();
    }
}

HRESULT CInnerModifySinkPool::OnStart()
{
    return ForEachSink(L"CInnerModifySinkPool::OnStart", [](IHVModifySink& sink) { return sink.OnStart(); });
}

HRESULT CInnerModifySinkPool::OnModified(const HVModificationRecord* record)
{
    return ForEachSink(L"CInnerModifySinkPool::OnModified",
                       [record](IHVModifySink& sink) { return sink.OnModified(record); });
}

HRESULT CInnerModifySinkPool::OnPreCommit()
{
    return ForEachSink(L"CInnerModifySinkPool::OnPreCommit", [](IHVModifySink& sink) { return sink.OnPreCommit(); });
}

void CInnerModifySinkPool::OnFinish(BOOL succeeded)
{
    Notification notification(*this);
    for (const auto& [cookie, sink] : m_sinks)
        InterfaceBody([&sink = sink, succeeded] { sink->OnFinish(succeeded); });
}

// Fails inside a notification: the table must not change then, and waiting for the notification would deadlock.
std::unique_lock<std::recursive_mutex> CInnerModifySinkPool::LockForChange()
{
    std::unique_lock lock(m_mutex);
    if (m_runningNotifications != 0)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    return lock;
}

HRESULT CInnerModifySinkPool::Advise(IHVModifySink* sink, GUID* cookie)
{
    return InterfaceBody([&] {
        CheckPointerOrThrow(sink);
        CheckPointerOrThrow(cookie);
        GUID id;
        HRX hr = UuidCreate(&id);
        const CComponentPtr<IHVModifySink> counted(sink);
        {
            const auto lock = LockForChange();
            m_sinks.emplace(id, counted);
        }
        *cookie = id;
        LOG(DBG2, L"New config server modify sink " << static_cast<const void*>(sink) << L" with id " << id);
    });
}

HRESULT CInnerModifySinkPool::Unadvise(const GUID* cookie)
{
    return InterfaceBody([&] {
        CheckPointerOrThrow(cookie);
        decltype(m_sinks)::node_type removed; // released after the lock: this may destroy the sink
        {
            const auto lock = LockForChange();
            removed = m_sinks.extract(*cookie);
        }
        if (!removed) {
            LOG(WARN, L"Unknown modify sink id " << *cookie);
            ThrowHR(E_INVALIDARG);
        }
        LOG(DBG, L"Removed config server modify sink with id " << *cookie);
    });
}
