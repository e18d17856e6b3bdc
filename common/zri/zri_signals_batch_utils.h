#pragma once
// How a signal reaches its slots: a walk through its call graph.

#include "common/zri/zri_signals_batch.h"

// Everything that the signal reaches. A signal without connections reaches its own object's slot of its name.
HVNodePtr get_call_graph(void* object, const std::wstring& signalName);

// Calls the slots of the tree in order, with the argument sets that fit them, until one answers something other than 0.
// Arguments that are kept for a signal replace those of the same types for the signal and everything below it. A
// connected signal with the option "post" is posted as a signal of its own. Answers S_FALSE when the signal is
// disabled, else what the last slot answered, or 0 when the last vertex had none.
LONG call_slots(const HVNodePtr& callGraph, const SignalParamsList& argumentSets);

bool has_slot(const HVNodePtr& callGraph); // anywhere in the tree

namespace zri::signals {

SignalOptions get_signal_options(void* object, const std::wstring& signalName);

} // namespace zri::signals
