#pragma once
// Formats the call graph of a signal as Graphviz text for debugging, with one box for each object and its signals and
// slots. It is logged at DBG3.

#include "common/zri/zri_signals_graph.h"

#include <string>

namespace ZRILibrary {

std::wstring call_graph_to_dot(const CallGraph& callGraph);

} // namespace ZRILibrary
