#pragma once
// The fixed arguments of a connection. The type text of the node "params" lists their types, and its attribute "value"
// holds them; where there are several, as a list of texts.
//
//     <n n="params" t="string,bool">
//       <a n="value" t="258"><v>details</v><v>1</v></a>
//     </n>
//
// Without a type text, the argument is a copy of the node. "list" offers the arguments of each child as alternatives.

#include "common/zri/zri_forward.h"
#include "general/datalayer/hvnodeptr.h"

class SignalBatch;

namespace ZRILibrary {

// Returns false when it adds nothing, as for an unknown type. The loader builds arguments of the type "item".
bool add_signal_arguments(SignalBatch& batch, const HVNodePtr& params, ZriLoader& loader);

} // namespace ZRILibrary
