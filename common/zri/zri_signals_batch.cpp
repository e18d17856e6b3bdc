#include "common/zri/zri_signals_batch.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_signals_dot.h"
#include "common/zri/zri_signals_batch_utils.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_utils.h"

#include <algorithm>

using zri::signals::SignalBatchPtr;

void SignalBatchBase::Trace(const wchar_t* step) const
{
    LOG(DBG2, L"ZRI: SIGNAL: '" << name() << L"' " << step << L" (obj: 0x" << sender() << L", batch: 0x"
                                << static_cast<const void*>(this) << L")");
}

LONG SignalBatchBase::send()
{
    Trace(L"send");
    return deliver();
}

LONG SignalBatchBase::post()
{
    Trace(L"post");
    m_posted = true;
    return deliver();
}

LONG SignalBatchBase::post_with_time_out(LONG milliseconds)
{
    set_time_out(milliseconds);
    return post();
}

LONG SignalBatchBase::call()
{
    Trace(L"call");
    return run();
}

LONG SignalBatchBase::deliver()
{
    if (!m_posted && !m_timeOut && !m_targetWindow && ZRILibrary::is_ui_thread())
        return run();
    // Only message windows can delay a batch.
    HWND window = m_timeOut ? nullptr : m_targetWindow;
    if (!window)
        window = ZRILibrary::get_current_thread_message_window();
    if (!window)
        window = ZRILibrary::default_message_window();
    Trace(L"pass_to_hwnd");
    return window ? zri::signals::hand_to_window(clone(), window) : S_FALSE;
}

void SignalBatch::add_param_set(SignalParamsPtr params)
{
    replace_same_types(m_argumentSets, {std::move(params)});
}

void SignalBatch::set_target(void* object, const std::wstring& slotName)
{
    m_targetObject = object;
    m_targetSlotName = slotName;
    // Stored with the signal, not the slot: several signals may reach one slot, each with its own arguments.
    SignalParamsList arguments = m_argumentSets;
    std::erase(arguments, empty_params());
    if (SignalGraph* const graph = signal_graph())
        graph->connect(m_sender, m_name, object, slotName, arguments);
}

void SignalBatch::set_signal_options(bool post, bool send, LONG timeOut)
{
    if (SignalGraph* const graph = signal_graph())
        graph->set_signal_options(m_sender, m_name, post, send, timeOut);
}

void SignalBatch::set_target_options(bool post, bool send, LONG timeOut)
{
    if (SignalGraph* const graph = signal_graph())
        graph->set_signal_options(m_targetObject, m_targetSlotName, post, send, timeOut);
}

bool SignalBatch::signal_exists() const
{
    const SignalGraph* const graph = signal_graph();
    return graph && graph->signal_exists(m_sender, m_name);
}

bool SignalBatch::has_connected_slot() const
{
    return has_slot(get_call_graph(m_sender, m_name));
}

// Of two argument sets with the same types, the last is kept.
void SignalBatch::set_receiver(void* object)
{
    for (const SignalParamsPtr& params : SignalParamsList(m_argumentSets))
        add_param_set(params);
    if (!m_sender)
        m_sender = object;
}

void SignalBatch::resolve_call_graph()
{
    if (const SignalSlotHolder* const holder = signal_slot_holder())
        m_newestObject = holder->newest_object();
    m_callGraph = std::make_shared<CallGraph>(get_call_graph(m_sender, m_name));
}

LONG SignalBatch::run()
{
    if (!m_callGraph)
        resolve_call_graph();
    LOG(DBG3, L"ZRI: SIGNAL: '" << m_name << L"' call graph:\n" << ZRILibrary::call_graph_to_dot(*m_callGraph));
    const auto repeated =
        std::ranges::unique(m_argumentSets, {}, [](const SignalParamsPtr& params) { return params->signature_id(); });
    m_argumentSets.erase(repeated.begin(), repeated.end());
    return call_slots(*m_callGraph, m_argumentSets, m_newestObject);
}

SignalBatchPtr SignalBatch::clone() const
{
    auto copy = std::make_unique<SignalBatch>(*this);
    if (m_sender)
        copy->resolve_call_graph();
    return copy;
}

SignalOptions zri::signals::get_signal_options(void* object, const std::wstring& signalName)
{
    const SignalGraph* const graph = signal_graph();
    return graph ? graph->signal_options(object, signalName) : SignalOptions{.name = signalName, .target = object};
}

void ZRILibrary::connect_signal(void* source, const std::wstring& signalName, void* target,
                                const std::wstring& slotName)
{
    SignalBatch(source, signalName).set_target(target, slotName);
}
