#include "common/zri/zri_signals_batch_utils.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_component_proxy.h"

#include <algorithm>
#include <utility>

namespace {

// A signal whose slots are running on this thread. A layout can connect signals so that slots raise each other without
// end. At the limit, all signals are refused until the one that began the circle has ended: refusing only the deepest
// would take exponential time where the circle branches, and refusing until the outermost has ended would disable a
// dialog that its slot has opened.
class OpenSignal {
public:
    explicit OpenSignal(const CallGraph& signal) : m_signal(signal), m_outer(std::exchange(s_innermost, this))
    {
        m_depth = m_outer ? m_outer->m_depth + 1 : 1;
        if (m_depth <= MaximumSignalNesting || s_circleStart)
            return;
        s_circleStart = this;
        for (const OpenSignal* open = this; open; open = open->m_outer) {
            if (open->IsRaisedAgain())
                s_circleStart = open;
        }
        LOG(ERR, L"ZRI: SIGNAL: '" << s_circleStart->m_signal.options.name << L"' is circular or too deep");
    }
    ~OpenSignal()
    {
        if (s_circleStart == this)
            s_circleStart = nullptr;
        s_innermost = m_outer;
    }
    OpenSignal(const OpenSignal&) = delete;
    OpenSignal& operator=(const OpenSignal&) = delete;

    static bool AreAllRefused() { return s_circleStart != nullptr; }

private:
    bool IsRaisedAgain() const
    {
        for (const OpenSignal* inner = s_innermost; inner != this; inner = inner->m_outer) {
            if (inner->m_signal.options.target == m_signal.options.target &&
                inner->m_signal.options.name == m_signal.options.name)
                return true;
        }
        return false;
    }

    static inline thread_local const OpenSignal* s_innermost = nullptr;
    static inline thread_local const OpenSignal* s_circleStart = nullptr;

    const CallGraph& m_signal;
    const OpenSignal* const m_outer;
    size_t m_depth = 0;
};

class SlotCallWalk {
public:
    SlotCallWalk(const SignalSlotHolder& holder, uint64_t newestObject) : m_holder(holder), m_newestObject(newestObject)
    {
    }

    LONG Run(const CallGraph& signal, const SignalParamsList& argumentSets)
    {
        if (!signal.options.disabled)
            Call(signal, argumentSets, false);
        return m_result;
    }

private:
    // Returns true to stop the whole traversal.
    bool Call(const CallGraph& signal, SignalParamsList argumentSets, bool isTarget)
    {
        const auto& [name, object, post, send, timeOut, disabled] = signal.options;
        LOG(DBG2, L"ZRI: SIGNAL: '" << name << L"' (0x" << object << L")");
        if (!object)
            LOG(WARN, L"ZRI: SIGNAL: '" << name << L"'  object is null");
        replace_same_types(argumentSets, signal.arguments);
        const bool called = CallSlots(object, name, argumentSets);
        if (!called && isTarget && signal.targets.empty())
            LOG(DBG, L"ZRI: SIGNAL: '" << name << L"' (0x" << object << L") leaf signal - slot not called");
        return m_result || std::ranges::any_of(signal.targets, [&](const CallGraph& target) {
                   return CallTarget(target, argumentSets);
               });
    }

    bool CallTarget(const CallGraph& target, const SignalParamsList& argumentSets)
    {
        if (target.options.disabled)
            return false;
        if (!target.options.post)
            return Call(target, argumentSets, true);
        if (m_holder.is_newer(target.options.target, m_newestObject))
            return false;
        SignalBatch batch(target.options.target, target.options.name);
        for (const SignalParamsPtr& params : argumentSets)
            batch.add_param_set(params);
        batch.post_with_time_out(target.options.time_out);
        return false;
    }

    // Returns whether a slot was found, and stores its result as the current result of the traversal.
    bool CallSlots(void* object, const std::wstring& name, const SignalParamsList& argumentSets)
    {
        bool called = false;
        m_result = 0;
        for (const SignalParamsPtr& params : argumentSets) {
            const SlotHandle slot = m_holder.find_slot(object, name, params->signature_id(), m_newestObject);
            if (!slot)
                continue;
            LOG(DBG2, L"ZRI: SLOT: '" << m_holder.class_name(object) << L"::" << name << L"' (0x" << object << L")");
            called = true;
            m_result = slot->call_with_params_from(object, params.get());
            if (m_result)
                break;
        }
        return called;
    }

    const SignalSlotHolder& m_holder;
    const uint64_t m_newestObject;
    LONG m_result = S_FALSE;
};

bool HasSlot(const SignalSlotHolder& holder, const CallGraph& signal)
{
    return holder.has_slot(signal.options.target, signal.options.name) ||
           std::ranges::any_of(signal.targets, [&](const CallGraph& target) { return HasSlot(holder, target); });
}

} // namespace

CallGraph get_call_graph(void* object, const std::wstring& signalName)
{
    const SignalGraph* const graph = signal_graph();
    const bool isNamed = !signalName.empty(); // otherwise all signals of the object would be raised
    return graph && isNamed ? graph->call_graph(object, signalName)
                            : CallGraph{{.name = signalName, .target = object}, {}};
}

LONG call_slots(const CallGraph& callGraph, const SignalParamsList& argumentSets, uint64_t newestObject)
{
    const OpenSignal open(callGraph);
    if (callGraph.is_too_deep || OpenSignal::AreAllRefused())
        return E_FAIL;
    const SignalSlotHolder* const holder = signal_slot_holder();
    return holder ? SlotCallWalk(*holder, newestObject).Run(callGraph, argumentSets) : S_FALSE;
}

bool has_slot(const CallGraph& callGraph)
{
    const SignalSlotHolder* const holder = signal_slot_holder();
    return holder && HasSlot(*holder, callGraph);
}
