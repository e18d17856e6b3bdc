#pragma once
// How a signal reaches its slots: a walk through its call graph.

#include "common/zri/zri_signals_graph.h"
#include "common/zri/zri_signals_params.h"

CallGraph get_call_graph(void* object, const std::wstring& signalName);

// Calls the slots of the graph in order, the signal's own first, with the argument sets that fit them, until one
// answers something other than 0. Arguments that are kept for a signal replace those of the same types for it and for
// everything below it. A connected signal with the option "post" is posted as a signal of its own. Objects newer than
// the given one are passed over: the signal was not meant for them.
//
// Answers S_FALSE when the signal is disabled, else what the last slot answered, or 0 when the last signal had none.
LONG call_slots(const CallGraph& callGraph, const SignalParamsList& argumentSets, uint64_t newestObject);

bool has_slot(const CallGraph& callGraph);
