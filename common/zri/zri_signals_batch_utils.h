#pragma once
// How a signal reaches its slots: a walk through its call graph.

#include "common/zri/zri_signals_graph.h"
#include "common/zri/zri_signals_params.h"

CallGraph get_call_graph(void* object, const std::wstring& signalName);

// Calls the slots of the graph in order, the signal's own first, with the matching argument sets, until one returns
// non-zero. Arguments stored with a signal replace those of the same types, for it and everything below it. A connected
// signal with the option "post" is posted separately. Objects newer than the given one are skipped: they did not exist
// when the signal was raised.
//
// Returns E_FAIL without a call if signals nest too deep; S_FALSE if the signal is disabled; otherwise the last slot's
// result, or 0 if the last signal had no slot.
LONG call_slots(const CallGraph& callGraph, const SignalParamsList& argumentSets, uint64_t newestObject);

bool has_slot(const CallGraph& callGraph);
