#pragma once
// The slot holder and the signal graph that the whole process shares. They are components, found as the named instances
// "SignalSlots.Holder" and "SignalSlots.SignalGraph" in the scope "Base".

#include "common/zri/zri_signals_graph.h"
#include "common/zri/zri_signals_storage.h"

constexpr GUID SignalSlotHolderComponentId = "{ADF56737-B7FA-494E-BF81-2424BD0024B7}"_guid;
constexpr GUID SignalGraphComponentId = "{80F7523A-0AFA-4CC3-B034-74D7EFFD0E8C}"_guid;

class ISignalSlotHolder : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{B510D1D1-FF9E-48B0-B11D-9D82F2349AB8}"_guid;
    using Shared = SignalSlotHolder;

    virtual SignalSlotHolder* GetShared() = 0;

protected:
    ~ISignalSlotHolder() = default;
};

class ISignalGraph : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{C544867B-E978-4DD6-BDAC-8E0FA70B1A36}"_guid;
    using Shared = SignalGraph;

    virtual SignalGraph* GetShared() = 0;

protected:
    ~ISignalGraph() = default;
};

// Both return null while the components library is not running, and permanently if its configuration has no such
// instance; callers then do nothing. A non-null result stays valid until the process exits. Thread-safe.
SignalSlotHolder* signal_slot_holder();
SignalGraph* signal_graph();
