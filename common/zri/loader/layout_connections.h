#pragma once
// The connections of a layout: "when the source raises this signal, call that slot of the target".
//
//     <n n="onclick" t="action">                 the signal
//       <a n="action" t="2" v="show_page"/>      the slot; by default the node's name
//       <a n="target" t="2" v="main_window"/>    see resolve_target_object; "source" likewise
//       <n n="params" t="int">...</n>            fixed arguments (signal_arguments.h)
//       <n n="options">...</n>                   "post", "send", "time_out"
//     </n>
//
// An action with action children is a chain: the signal raises each child's name at the target, and each child connects
// that name further. A source or target that cannot be found throws HRX.

#include "common/zri/zri_forward.h"
#include "general/datalayer/hvnodeptr.h"

#include <string>
#include <string_view>

namespace ZRILibrary {

constexpr std::wstring_view ActionPrefix = L"action:";

// A document's node "connections". A child that is no action is a group: its actions all listen to its name.
void load_document_connections(ZriLoader& loader, const HVNodePtr& connections);

// The actions of an item's node and of its child "connections". The item is the source of signals named "on...".
void load_item_connections(ZriLoader& loader, const HVNodePtr& node, const ItemPtr& item);

// The short form, an attribute "action:slot" or "action:slot:page" whose name is the signal. The target is the
// innermost owner; returns false when there is none.
bool connect_action_attribute(const ZriLoadContext& context, const ItemPtr& item, const std::wstring& signal,
                              std::wstring_view value);

} // namespace ZRILibrary
