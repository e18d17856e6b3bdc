#pragma once
// The call graph of a signal as a developer can see it: text for Graphviz, one box for each object with its signals and
// slots. The log has it at the level DBG3.

#include "common/zri/zri_signals_graph.h"

#include <string>

namespace ZRILibrary {

std::wstring call_graph_to_dot(const CallGraph& callGraph);

} // namespace ZRILibrary
