#include "common/zri/zri_control.h"

#include "common/zri/items/item_list.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/process.h"

namespace ZRILibrary {

ZriControlBase::ZriControlBase(std::wstring name)
    : m_name(std::move(name))
    , m_items(ZRItemList::make_shared())
    , m_ownerThread(GetCurrentThreadId())
{
}

ZriControlBase::~ZriControlBase()
{
    // A control without slots has connections too. A later object at this address must not inherit them.
    zri::signals::forget_object(this);
}

ControlPtr ZriControlBase::safe_shared_from_this()
{
    if (ControlPtr self = weak_from_this().lock())
        return self;
    return {this, [](ZriControlBase*) {}};
}

ControlPtr ZriControlBase::clone()
{
    return clone_as<ZriControlBase>();
}

void ZriControlBase::copy_setup_to(ZriControlBase& copy)
{
    copy.set_name(m_name);
    copy.create_storage(get_control_props());
    copy.set_load_context(m_loadContext);
}

HVNodePtr ZriControlBase::get_control_props() const
{
    return m_properties ? m_properties.Clone() : nullptr;
}

void ZriControlBase::set_properties(const HVNodePtr& node)
{
    if (!node)
        return;
    if (!m_properties)
        m_properties = make_node(L"control.props");
    merge_node(node, m_properties);
}

void ZriControlBase::create_storage(const HVNodePtr& node)
{
    if (!node)
        return;
    m_properties = nullptr;
    ZriControlBase::set_properties(node);
}

void ZriControlBase::set_load_context(const ZriLoadContext& context)
{
    m_loadContext = context;
}

bool ZriControlBase::on_init()
{
    const ControlPtr self = weak_from_this().lock(); // a slot may release the control
    if (get_int_attribute(get_control_props(), L"scrollbars", is_window()) != 0)
        create_scrollbars();
    init_items(get_items());
    m_initialized = true;
    zri::signals::emit_signal(this, L"init");
    return m_initialized;
}

bool ZriControlBase::on_free()
{
    // Cleared first: destroying the items' windows may lead back here.
    if (!m_initialized.exchange(false))
        return false;
    const ControlPtr self = weak_from_this().lock();
    hide_popup_item();
    m_popup = {};
    m_scroll.layer.reset();
    get_items()->clear();
    zri::signals::emit_signal(this, L"free");
    return true;
}

UINT_PTR ZriControlBase::start_timer(UINT milliseconds)
{
    const DelegatePtr timers = get_delegate();
    return timers ? timers->start_timer(milliseconds) : 0;
}

UINT_PTR ZriControlBase::restart_timer(UINT_PTR id, UINT milliseconds)
{
    const DelegatePtr timers = get_delegate();
    return timers ? timers->restart_timer(id, milliseconds) : 0;
}

bool ZriControlBase::kill_timer(UINT_PTR id)
{
    const DelegatePtr timers = get_delegate();
    return timers && timers->kill_timer(id);
}

UINT_PTR ZriControlBase::take_timer_id()
{
    const DelegatePtr timers = get_delegate();
    return timers ? timers->take_timer_id() : 0;
}

ZriControl::ZriControl() = default;
ZriControl::~ZriControl() = default;

} // namespace ZRILibrary
