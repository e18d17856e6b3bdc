#include "common/zri/zri_signals_batch_utils.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/zri_signals_component_proxy.h"

#include <algorithm>

namespace {

class SlotCallWalk {
public:
    LONG Run(const HVNodePtr& root, const SignalParamsList& argumentSets)
    {
        if (m_holder)
            Visit(root, argumentSets, true);
        return m_result;
    }

private:
    // True ends the whole walk.
    bool Visit(const HVNodePtr& vertex, const SignalParamsList& inherited, bool isRoot)
    {
        const SignalOptions options = read_signal_options(vertex);
        LOG(DBG2, L"ZRI: SIGNAL: '" << options.name << L"' (0x" << options.target << L")");
        if (!options.target)
            LOG(WARN, L"ZRI: SIGNAL: '" << options.name << L"'  object is null");
        if (options.disabled)
            return false;
        if (options.post && !isRoot) {
            Post(options, inherited);
            return false;
        }
        const SignalParamsList kept = m_holder->stored_argument_sets(options.target, options.name);
        const SignalParamsList merged = kept.empty() ? SignalParamsList() : Merge(inherited, kept);
        const SignalParamsList& argumentSets = kept.empty() ? inherited : merged;
        const bool called = CallSlots(options, argumentSets);
        if (m_result)
            return true;
        const uint32_t count = vertex.GetChildCount();
        if (!called && !isRoot && !count)
            LOG(DBG,
                L"ZRI: SIGNAL: '" << options.name << L"' (0x" << options.target << L") leaf signal - slot not called");
        for (uint32_t i = 0; i < count; ++i)
            if (Visit(vertex.GetChildByIndex(i, true), argumentSets, false))
                return true;
        return false;
    }

    static void Post(const SignalOptions& options, const SignalParamsList& argumentSets)
    {
        SignalBatch batch(options.target, options.name);
        for (const SignalParamsPtr& params : argumentSets)
            batch.add_param_set(params);
        batch.post_with_time_out(options.time_out);
    }

    static SignalParamsList Merge(SignalParamsList argumentSets, const SignalParamsList& kept)
    {
        for (const SignalParamsPtr& params : kept)
            std::erase_if(argumentSets, [&](const SignalParamsPtr& other) {
                return other->signature_id() == params->signature_id();
            });
        argumentSets.insert(argumentSets.end(), kept.begin(), kept.end());
        return argumentSets;
    }

    // Whether there was a slot; its answer is the walk's result for now.
    bool CallSlots(const SignalOptions& options, const SignalParamsList& argumentSets)
    {
        bool called = false;
        m_result = 0;
        for (const SignalParamsPtr& params : argumentSets) {
            const SlotHandle slot = m_holder->find_slot(options.target, options.name, params->signature_id());
            if (!slot)
                continue;
            LOG(DBG2, L"ZRI: SLOT: '" << ClassNameForLog(options.target) << L"::" << options.name << L"' (0x"
                                      << options.target << L")");
            called = true;
            m_result = slot->call_with_params_from(options.target, params.get());
            if (m_result)
                break;
        }
        return called;
    }

    std::wstring ClassNameForLog(void* object) const
    {
        std::wstring name = m_holder->class_name(object);
        return name.empty() ? L"<no class>" : name;
    }

    const SignalSlotHolder* const m_holder = signal_slot_holder();
    LONG m_result = S_FALSE;
};

bool HasSlot(const SignalSlotHolder& holder, const HVNodePtr& vertex)
{
    const SignalOptions options = read_signal_options(vertex);
    return holder.has_slot(options.target, options.name) ||
           std::ranges::any_of(vertex.GetChildren(), [&](const HVNodePtr& child) { return HasSlot(holder, child); });
}

} // namespace

HVNodePtr get_call_graph(void* object, const std::wstring& signalName)
{
    const SignalGraph* const graph = signal_graph();
    const HVNodePtr callGraph = graph ? graph->call_graph(object, signalName) : HVNodePtr();
    return callGraph ? callGraph : make_call_graph_node({.name = signalName, .target = object});
}

LONG call_slots(const HVNodePtr& callGraph, const SignalParamsList& argumentSets)
{
    return SlotCallWalk().Run(callGraph, argumentSets);
}

bool has_slot(const HVNodePtr& callGraph)
{
    const SignalSlotHolder* const holder = signal_slot_holder();
    return holder && HasSlot(*holder, callGraph);
}

SignalOptions zri::signals::get_signal_options(void* object, const std::wstring& signalName)
{
    return read_signal_options(get_call_graph(object, signalName));
}
