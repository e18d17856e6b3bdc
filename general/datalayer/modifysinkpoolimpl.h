#pragma once
// The sinks of one storage. The storage tells the pool, and the pool tells every sink, in the order of their cookies.

#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/hvstorage.h"

#include <map>
#include <mutex>

class CInnerModifySinkPool : public CComponentObjectBase, public IHVModifySink, public IHVModifySinkRegistry {
public:
    using InterfaceMap = Interfaces<IHVModifySink, IHVModifySinkRegistry>;
    // One set for all bases.
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;
    HRESULT QueryInterface(REFIID id, void** out) override = 0;

    // The first sink that fails ends the round.
    HRESULT OnStart() override;
    HRESULT OnModified(const HVModificationRecord* record) override;
    HRESULT OnPreCommit() override;
    void OnFinish(BOOL succeeded) override; // reaches every sink

    // A sink that is registered twice is told twice.
    HRESULT Advise(IHVModifySink* sink, GUID* cookie) override;
    HRESULT Unadvise(const GUID* cookie) override;

private:
    class Notification;

    template <class Call>
    HRESULT ForEachSink(const wchar_t* operation, Call&& call);
    std::unique_lock<std::recursive_mutex> LockForChange();

    // Held during a notification, so that Unadvise can wait for its end. The notifying thread may come again: a sink
    // stores, and the storage tells of that as well.
    std::recursive_mutex m_mutex;
    int m_runningNotifications = 0;
    std::map<GUID, CComponentPtr<IHVModifySink>, GuidLess> m_sinks;
};
