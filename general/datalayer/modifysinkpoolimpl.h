#pragma once
// The sinks of one storage. The storage notifies the pool, which notifies every sink in the order of their cookies.

#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/hvstorage.h"

#include <map>
#include <mutex>

class CInnerModifySinkPool : public CComponentObjectBase, public IHVModifySink, public IHVModifySinkRegistry {
public:
    using InterfaceMap = Interfaces<IHVModifySink, IHVModifySinkRegistry>;
    // Redeclared to resolve the ambiguity between the bases.
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;
    HRESULT QueryInterface(REFIID id, void** out) override = 0;

    // These stop at the first sink that fails.
    HRESULT OnStart() override;
    HRESULT OnModified(const HVModificationRecord* record) override;
    HRESULT OnPreCommit() override;
    void OnFinish(BOOL succeeded) override; // always calls every sink

    // A sink that is registered twice is notified twice.
    HRESULT Advise(IHVModifySink* sink, GUID* cookie) override;
    HRESULT Unadvise(const GUID* cookie) override;

private:
    class Notification;

    template <class Call>
    HRESULT ForEachSink(const wchar_t* operation, Call&& call);
    std::unique_lock<std::recursive_mutex> LockForChange();

    // Held during a notification, so that Unadvise can wait for it to finish. Recursive, because a sink may change the
    // storage and so cause a nested notification.
    std::recursive_mutex m_mutex;
    int m_runningNotifications = 0;
    std::map<GUID, CComponentPtr<IHVModifySink>, GuidLess> m_sinks;
};
