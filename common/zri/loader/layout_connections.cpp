#include "common/zri/loader/layout_connections.h"

#include "common/errorhandling/errortext.h"
#include "common/helpers/strings.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/text.h"

namespace ZRILibrary {

namespace {

// The signal addresses at the two ends of a connection.
struct Ends {
    void* source = nullptr;
    void* target = nullptr;
};

void load_connections(ZriLoader& loader, const HVNodePtr& node, bool isGroup, Ends defaults);

void* resolve(const ZriLoadContext& context, const std::wstring& relation, void* defaultObject)
{
    return relation.empty() && defaultObject ? defaultObject : resolve_target_object(context, relation, defaultObject);
}

// `end` is "source" or "target".
void* require_object(void* object, const wchar_t* end, const HVNodePtr& action, const std::wstring& signal)
{
    if (!object) {
        const std::wstring text = FormatText(L"\n\nCouldn`t find %s object\nobject name: '%s'\nsignal name: '%s'", end,
                                             get_string_attribute(action, end).c_str(), signal.c_str());
        HRX hr = SetErrorInfoFromHResultWithText(E_FAIL, text.c_str());
    }
    return object;
}

void* find_end(const ZriLoader& loader, const wchar_t* end, const HVNodePtr& action, const std::wstring& signal,
               void* defaultObject)
{
    void* const object = resolve(loader.context(), get_string_attribute(action, end), defaultObject);
    return require_object(object, end, action, signal);
}

void apply_options(SignalBatch& batch, void (SignalBatch::*setOptions)(bool, bool, LONG), const HVNodePtr& action)
{
    if (const HVNodePtr options = get_expanded_child(action, L"options")) {
        (batch.*setOptions)(get_int_attribute(options, L"post") != 0, get_int_attribute(options, L"send") != 0,
                            get_int_attribute(options, L"time_out"));
    }
}

std::wstring slot_name(const HVNodePtr& action, const std::wstring& signal)
{
    if (std::wstring slot = get_string_attribute(action, L"action"); !slot.empty())
        return slot;
    return action.GetType() == L"action" ? action.GetName() : signal;
}

// Returns the batch, through which the caller may set options.
SignalBatch connect(ZriLoader& loader, const HVNodePtr& action, const std::wstring& signal, Ends ends,
                    const std::wstring& slot)
{
    SignalBatch batch(ends.source, signal);
    loader.add_signal_params(batch, action.GetChild(L"params"));
    batch.set_target(ends.target, slot);
    return batch;
}

void load_chain(ZriLoader& loader, const HVNodePtr& action, const std::wstring& signal, Ends ends)
{
    for (const HVNodePtr& link : action.GetChildren()) {
        if (!is_action_node(link))
            continue;
        // A link without a slot name of its own is passed straight to its target.
        void* target = ends.target;
        if (!link.HasAttribute(L"action") && !get_string_attribute(link, L"target").empty())
            target = find_end(loader, L"target", link, link.GetName(), nullptr);
        SignalBatch batch = connect(loader, action, signal, {ends.source, target}, link.GetName());
        apply_options(batch, &SignalBatch::set_target_options, link);
    }
    load_connections(loader, action, false, {ends.target, ends.target});
}

void load_connection(ZriLoader& loader, const HVNodePtr& action, const std::wstring& signal, Ends defaults)
{
    const Ends ends{find_end(loader, L"source", action, signal, defaults.source),
                    find_end(loader, L"target", action, signal, defaults.target)};
    if (has_connection_actions(action)) {
        load_chain(loader, action, signal, ends);
    } else {
        SignalBatch batch = connect(loader, action, signal, ends, slot_name(action, signal));
        apply_options(batch, &SignalBatch::set_signal_options, action);
    }
}

void load_connections(ZriLoader& loader, const HVNodePtr& node, bool isGroup, Ends defaults)
{
    for (const HVNodePtr& child : node.GetChildren()) {
        if (is_action_node(child))
            load_connection(loader, child, (isGroup ? node : child).GetName(), defaults);
        else if (child.GetName() != L"params") // an item in there has connections of its own
            load_connections(loader, child, true, {});
    }
}

void load_item_actions(ZriLoader& loader, const HVNodePtr& node, void* item)
{
    for (const HVNodePtr& action : node.GetChildren()) {
        if (!is_action_node(action))
            continue;
        const std::wstring signal = action.GetName();
        const bool isSource = signal.starts_with(L"on") || get_string_attribute(action, L"source") == L"item";
        const bool isTarget = get_string_attribute(action, L"target") == L"item";
        load_connection(loader, action, signal, {isSource ? item : nullptr, isTarget ? item : nullptr});
    }
}

} // namespace

void load_document_connections(ZriLoader& loader, const HVNodePtr& connections)
{
    const auto default_end = [&](const wchar_t* end) {
        const std::wstring relation = get_string_attribute(connections, end);
        return relation.empty() ? nullptr : resolve(loader.context(), relation, nullptr);
    };
    load_connections(loader, connections, false, {default_end(L"source"), default_end(L"target")});
}

void load_item_connections(ZriLoader& loader, const HVNodePtr& node, const ItemPtr& item)
{
    if (node.GetChildCount() == 0 || is_action_node(node))
        return;
    load_item_actions(loader, node, item.get());
    if (const HVNodePtr connections = node.GetChild(L"connections"))
        load_item_actions(loader, connections, item.get());
}

bool connect_action_attribute(const ZriLoadContext& context, const ItemPtr& item, const std::wstring& signal,
                              std::wstring_view value)
{
    void* const target = resolve_target_object(context, L"", nullptr);
    if (!target)
        return false;
    const std::vector<std::wstring> parts = SplitString(value.substr(ActionPrefix.size()), L":");
    SignalBatch batch(item.get(), signal);
    if (parts.size() > 1) {
        HVNodePtr params = make_node(L"params");
        params.SetStringAttribute(L"page", parts[1]);
        batch.add_param(params);
    }
    batch.set_target(target, parts.front());
    return true;
}

} // namespace ZRILibrary
