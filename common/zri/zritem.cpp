#include "common/zri/zritem.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/items/item_list.h"
#include "platform/window.h"

namespace ZRILibrary {

ItemPtr ZRItem::make_named(std::wstring name)
{
    ItemPtr item = std::make_shared<ZRItem>();
    item->name = std::move(name);
    return item;
}

ZRItem::~ZRItem()
{
    try {
        if (window_control)
            hosted::on_free(*window_control);
        else if (hwnd != m_borrowedWindow && has_window())
            DestroyWindow(hwnd);
    } catch (...) {
        LogCurrentException(L"ZRILibrary::ZRItem::~ZRItem");
    }
}

void ZRItem::set_class(uint16_t code)
{
    props.item_class = loaded_props.item_class = code;
}

void ZRItem::set_font(HFONT font)
{
    props.font = loaded_props.font = font;
}

void ZRItem::set_text(const std::wstring& text)
{
    props.text = loaded_props.text = text;
}

void ZRItem::set_color(COLORREF color)
{
    props.color = loaded_props.color = color;
}

void ZRItem::set_raw_state(uint8_t bits, bool on)
{
    state = uint8_t(on ? state | bits : state & ~bits);
}

bool ZRItem::has_children() const
{
    return child_count() != 0;
}

size_t ZRItem::child_count() const
{
    return children ? children->size() : 0;
}

ZRItemList& ZRItem::ensure_children()
{
    if (!children)
        children = ZRItemList::make_shared();
    return *children;
}

ItemPtr ZRItem::add_child(std::wstring childName)
{
    return ensure_children().add_new_item(std::move(childName));
}

ItemPtr ZRItem::add_child_clone(const ItemPtr& source)
{
    return source ? ensure_children().insert_clone(source) : nullptr;
}

ItemPtr ZRItem::child_at(size_t index) const
{
    return children ? children->at(index) : nullptr;
}

ItemPtr ZRItem::find_in_children(std::wstring_view childName) const
{
    return children ? children->find_by_name(childName) : nullptr;
}

ItemPtr ZRItem::find_child(std::wstring_view childName) const
{
    return children ? children->find_item(childName) : nullptr;
}

bool ZRItem::has_descendant(const ItemPtr& item) const
{
    return children && children->contains(item);
}

void ZRItem::set_children(ItemListPtr list)
{
    children = std::move(list);
    if (window_control)
        hosted::set_items(*window_control, children);
}

void ZRItem::share_children_with_control()
{
    if (!window_control)
        return;
    if (has_children())
        hosted::set_items(*window_control, children);
    else
        children = hosted::get_items(*window_control);
}

void ZRItem::clear_children()
{
    if (const ItemListPtr list = children)
        list->clear();
}

void ZRItem::copy_to(const ItemPtr& target) const
{
    if (!target) {
        LOG(ERR, L"ZRILibrary::ZRItem::copy_to failed: ZRI: invalid pointer");
        return;
    }
    if (target.get() == this)
        return;
    copy_fields_to(*target);
    if (!is_attached())
        target->detach_signal_owner(true);
    for (const auto slot : {&ZRItem::hover_item, &ZRItem::pressed_item, &ZRItem::disabled_item})
        if (const ItemPtr& stateItem = this->*slot)
            stateItem->copy_to(ensure_state_item((*target).*slot));
    // The old children are released last: this item may be one of them.
    const ItemListPtr oldChildren = children ? std::exchange(target->children, children->clone()) : nullptr;
    if (window_control)
        copy_control_to(target);
    if (target->is_attached())
        zri::signals::replace_object_signals(m_signalGuard.object(), target.get());
}

void ZRItem::copy_fields_to(ZRItem& target) const
{
    target.name = name;
    loaded_props.assign(target.loaded_props, CopyOption::full);
    props.assign(target.props, CopyOption::full);
    target.layout = layout;
    target.state = uint8_t((state & ~ZRItemState::hovered) | (target.state & ZRItemState::hovered));
    target.key = key;
    target.groupid = groupid;
    target.drag_drop = drag_drop;
    target.active = active;
    target.data_required = data_required;
    target.calc_width = calc_width;
    target.calc_height = calc_height;
    target.copy_options = copy_options;
    target.animation = animation;
    target.framedelay = framedelay;
    target.hwnd = target.m_borrowedWindow = hwnd;
    target.customdata = customdata;
    target.hover_target = hover_target;
    target.data = data ? data.Clone() : nullptr;
}

void ZRItem::copy_control_to(const ItemPtr& target) const
{
    const ControlPtr control = hosted::clone(*window_control);
    target->window_control = control;
    hosted::set_items(*control, target->children);
    hosted::set_host_item(*control, target);
    if (target->is_attached())
        zri::signals::replace_object_signals(window_control.get(), control.get());
}

void ZRItem::detach_signal_owner(bool recursive)
{
    m_signalGuard.detach();
    for (const ItemPtr& stateItem : {hover_item, disabled_item, pressed_item, onload_item})
        if (stateItem)
            stateItem->detach_signal_owner(recursive);
    if (recursive)
        for_each_child(*this, [](const ItemPtr& child) { child->detach_signal_owner(true); });
}

ItemPtr clone_item(const ItemPtr& source)
{
    if (!source)
        return nullptr;
    ItemPtr copy = ZRItem::make_named();
    source->copy_to(copy);
    return copy;
}

const ItemPtr& ensure_state_item(ItemPtr& slot)
{
    if (!slot)
        slot = ZRItem::make_named();
    return slot;
}

} // namespace ZRILibrary
