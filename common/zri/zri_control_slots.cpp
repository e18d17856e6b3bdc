#include "common/zri/zri_control_slots.h"

#include "common/errorhandling/log.h"
#include "common/zri/graphics/fonts.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

#include <limits>

namespace ZRILibrary {

namespace {

using Path = const std::wstring&;
using Text = const std::wstring&;

// The slots that check a state accept "visible" alone, or any combination of the other bits.
constexpr uint32_t highest_state = ZRItemState::visible;

// Animates the changes to the control's items, if their layout asks for that.
LayoutUpdateScope animate_changes(const ZriControlBase& control)
{
    const ZRItemList& items = *control.get_items_ptr();
    const LayoutList& layout = *items.get_layout();
    const bool animated = layout.animation_trigger() & animate_on_change;
    return {items, uint16_t(animated ? layout.animation_type() : 0), layout.animation_recursive()};
}

// Applies a change to the item, if there is one, and shows the result.
template <class Change>
void change_item(ZriControlBase& control, const ItemPtr& item, const Change& change)
{
    if (!item)
        return;
    change(item);
    control.layout_items();
    control.invalidate();
}

std::wstring unsigned_text(int32_t value)
{
    return std::to_wstring(uint64_t(int64_t(value)));
}

void set_font_height(ZriControlBase& control, const ItemPtr& item, int height)
{
    change_item(control, item, [&](const ItemPtr&) {
        FontDescription font = get_item_font(item);
        font.height = clamp_coordinate(height);
        item->set_font(ThreadCacheScope().get_font(font));
        control.fit_item_to_content(item, true);
    });
}

void add_child_copy(ZriControlBase& control, const ItemPtr& parent, const ItemPtr& item)
{
    const LayoutUpdateScope animation = animate_changes(control);
    change_item(control, parent, [&](const ItemPtr&) {
        parent->ensure_children();
        append_passive_copy(*parent->children, item);
    });
}

// --- Items by path

void item_set_state(ZriControlBase* control, Path path, const ItemPtr& stateTemplate)
{
    change_item(*control, control->find_item_by_path(path), [&](const ItemPtr& item) {
        const int32_t oldFlags = item->get_flags();
        const uint8_t oldState = item->state;
        apply_item_template(stateTemplate, item);
        if (const uint8_t newState = item->state; newState != oldState) {
            // The pressed look is exchanged, not derived from the bit, so the setter must make that change itself.
            if (item->pressed_item)
                item->set_raw_state(ZRItemState::pressed, oldState & ZRItemState::pressed);
            apply_item_state_deep(item, true);
            control->set_item_state(item, oldState & ~newState, false);
            control->set_item_state(item, newState & ~oldState, true);
        }
        if (item->get_flags() != oldFlags)
            control->fire_onflagschange(item, oldFlags);
    });
}

void item_set_int_state(ZriControlBase* control, Path path, int32_t state)
{
    change_item(*control, control->find_item_by_path(path),
                [&](const ItemPtr& item) { control->set_item_state(item, uint8_t(state), true); });
}

void update_view_around(ZriControlBase& control, const ItemPtr& item)
{
    const ControlPtr enclosing = control.get_items()->find_enclosing_control(item);
    (enclosing ? *enclosing : control).update_scroll_view(false);
}

void item_set_string_state(ZriControlBase* control, Path path, Text stateNames, bool on)
{
    uint32_t state = 0;
    if (!parse_item_state_names(stateNames, state) || state > highest_state)
        return;
    const ItemPtr item = control->find_item_by_path(path);
    if (!item)
        return;
    const bool changesLayout = state == ZRItemState::visible;
    if (changesLayout)
        update_view_around(*control, item); // the animation starts from the current layout
    const LayoutUpdateScope animation = animate_changes(*control);
    control->set_item_state(item, uint8_t(state), on);
    if (changesLayout)
        update_view_around(*control, item);
}

void item_set_focus(ZriControlBase* control, Path path, bool byTab)
{
    if (const ItemPtr item = control->find_item_by_path(path))
        control->change_kbd_focus(item, byTab);
}

void item_show_popup(ZriControlBase* control, Path path, const ItemPtr& popup)
{
    control->hide_popup_item();
    if (const ItemPtr target = control->find_item_by_path(path)) {
        control->set_popup_target_item(target);
        control->show_item_popup(popup, nullptr);
    }
    control->invalidate();
}

void item_clear_sub_items(ZriControlBase* control, Path path)
{
    change_item(*control, control->find_item_by_path(path), [](const ItemPtr& item) {
        if (const ItemListPtr children = item->children)
            children->clear();
    });
}

void item_hide_sub_items(ZriControlBase* control, Path path)
{
    item_show_sub_item_and_hide_others(control, path, {});
}

void item_add_sub_item(ZriControlBase* control, Path path, const ItemPtr& item)
{
    add_child_copy(*control, control->find_item_by_path(path), item);
}

// These two take the name of one of the control's own items, not a path.
void item_show_item(ZriControlBase* control, Text name, bool hideOthers)
{
    show_items_where(control->get_items().get(), has_name(name), hideOthers, control);
}

void item_show_item_and_hide_others(ZriControlBase* control, Text name)
{
    item_show_item(control, name, true);
}

void item_set_string_value(ZriControlBase* control, Path path, Text text)
{
    change_item(*control, control->find_item_by_path(path),
                [&](const ItemPtr& item) { control->set_item_text(item, text); });
}

void item_set_value(ZriControlBase* control, Path path, int32_t value)
{
    item_set_string_value(control, path, unsigned_text(value));
}

void item_set_item_font_size(ZriControlBase* control, Path path, int32_t height)
{
    set_font_height(*control, control->find_item_by_path(path), height);
}

// --- The slot target item

void target_item_add_sub_item(ZriControl* control, const ItemPtr& item)
{
    add_child_copy(*control, control->slot_target_item(), item);
}

void target_item_set_state(ZriControl* control, int32_t state)
{
    if (uint8_t(state) <= highest_state)
        control->set_item_state(control->slot_target_item(), uint8_t(state), true);
}

// As change_item, for changes after which the control may need other scroll bars.
template <class Change>
void change_target(ZriControl& control, const Change& change)
{
    const ItemPtr target = control.slot_target_item();
    if (!target)
        return;
    change(target);
    control.update_layout(true);
    control.invalidate();
}

void target_item_set_string_value(ZriControl* control, Text text)
{
    change_target(*control, [&](const ItemPtr& target) { control->set_item_text(target, text); });
}

void target_item_set_value(ZriControl* control, int32_t value)
{
    target_item_set_string_value(control, unsigned_text(value));
}

void target_item_set_int_value(ZriControl* control, int32_t value)
{
    target_item_set_string_value(control, std::to_wstring(value));
}

void target_item_set_font_size(ZriControl* control, int32_t points)
{
    set_font_height(*control, control->slot_target_item(), font_height_from_points(clamp_coordinate(points)));
}

template <class Value>
void raise_from_target_control(ZriControl& control, const wchar_t* signal, const Value& value)
{
    change_target(control, [&](const ItemPtr& target) {
        if (const ControlPtr hosted = target->window_control)
            zri::signals::emit_signal<Value>(hosted.get(), signal, value);
    });
}

void target_item_control_set_int_value(ZriControl* control, int32_t value)
{
    raise_from_target_control(*control, L"SetIntValue", value);
}

void target_item_control_set_string_value(ZriControl* control, Text text)
{
    raise_from_target_control(*control, L"SetStringValue", text);
}

// The node names the signal in its attribute "action" and may have a child "params".
void target_item_control_invoke_signal(ZriControl* control, const HVNodePtr& description)
{
    const ItemPtr target = control->slot_target_item();
    const ControlPtr hosted = target ? target->window_control : nullptr;
    std::wstring action;
    if (!hosted || !description || !description.TryGetStringAttribute(L"action", action))
        return;
    SignalBatch batch(hosted.get(), action);
    if (const HVNodePtr params = description.GetChild(L"params"))
        control->make_loader()->add_signal_params(batch, params);
    batch.send();
}

// --- The control itself

void set_item_kbd_focus(ZriControlBase* control, const ItemPtr& item, bool byTab)
{
    control->change_kbd_focus(item, byTab);
}

void update_scroll_view(ZriControlBase* control)
{
    control->update_scroll_view(false);
}

void update_layout(ZriControlBase* control)
{
    control->update_layout(true);
}

void set_scroll_pos(ZriControlBase* control, int32_t bar, int32_t position)
{
    control->SetScrollPos(bar, position, true);
}

void scroll_to_end(ZriControlBase* control, int32_t bar)
{
    set_scroll_pos(control, bar, std::numeric_limits<int32_t>::max());
}

void dump_item(ZriControlBase*, const ItemPtr& item)
{
    if (item)
        LOG(DBG, L"ZRI: item: " << item->name);
}

// Slots of the same name differ in their argument types. Those of the base have a table of their own, because the log
// names a slot's class. Both tables take the same address: a ZriControl begins with its ZriControlBase.
const ClassSlots<ZriControlBase> baseSlots{
    L"ZriControl",
    make_slot<&ZriControlBase::show_popup>(L"show_popup"),
    make_slot<&ZriControlBase::show_dialog>(L"show_dialog"),
    make_slot<&ZriControlBase::close_popup>(L"close_popup"),
    make_slot<&ZriControlBase::accept_popup>(L"accept_popup"),
    make_slot<&ZriControlBase::reject_popup>(L"reject_popup"),
    make_slot<&ZriControlBase::move_popup>(L"move_popup"),
    make_slot<&ZriControlBase::set_popup_pos>(L"set_popup_pos"),
    make_slot<&ZriControlBase::clear_focus>(L"clear_focus"),
    make_slot<&ZriControlBase::set_kbd_focus_by_path>(L"set_kbd_focus"),
    make_slot<&set_item_kbd_focus>(L"set_item_kbd_focus"),
    make_slot<&ZriControlBase::mouse_leave_all_hovered>(L"mouse_leave_all_hovered"),
    make_slot<&ZriControlBase::load_items>(L"load_items"),
    make_slot<&ZriControlBase::show_context_menu>(L"show_context_menu"),
    make_slot<&ZriControlBase::set_popup_target_item>(L"set_popup_target_item"),
    make_slot<&ZriControlBase::add_sub_item>(L"add_sub_item"),
    make_slot<&ZriControlBase::clear_sub_items>(L"clear_sub_items"),
    make_slot<&ZriControlBase::SetIntValue>(L"SetIntValue"),
    make_slot<&ZriControlBase::SetStringValue>(L"SetStringValue"),
    make_slot<&ZriControlBase::SetNodeValue>(L"SetNodeValue"),
    make_slot<&ZriControlBase::link_item_clicked>(L"link_item_clicked"),
    make_slot<&ZriControlBase::link_clicked>(L"link_clicked"),
    make_slot<&ZriControlBase::link_shell_exec>(L"link_shell_exec"),
    make_slot<&ZriControlBase::link_shell_explore>(L"link_shell_explore"),
    make_slot<&ZriControlBase::link_shell_open>(L"link_shell_open"),
    make_slot<&ZriControlBase::SetScrollPos_slot>(L"SetScrollPos_slot"),
    make_slot<&ZriControlBase::show_dialog_from_node>(L"show_dialog"),
    make_slot<&ZriControlBase::show_context_menu_from_node>(L"show_context_menu"),
    make_slot<&ZriControlBase::show_message_box>(L"show_message_box"),
    make_slot<&ZriControlBase::show_message_box_from_node>(L"show_message_box"),
    make_slot<&ZriControlBase::show_error_message_box>(L"show_error_message_box"),
};

const ClassSlots<ZriControl> slots{
    L"ZriControl",
    make_slot<&item_set_state>(L"item_set_state"),
    make_slot<&item_set_int_state>(L"item_set_int_state"),
    make_slot<&item_set_string_state>(L"item_set_string_state"),
    make_slot<&item_set_focus>(L"item_set_focus"),
    make_slot<&item_show_popup>(L"item_show_popup"),
    make_slot<&item_clear_sub_items>(L"item_clear_sub_items"),
    make_slot<&item_hide_sub_items>(L"item_hide_sub_items"),
    make_slot<&item_add_sub_item>(L"item_add_sub_item"),
    make_slot<&item_show_sub_item>(L"item_show_sub_item"),
    make_slot<&item_show_sub_item_and_hide_others>(L"item_show_sub_item_and_hide_others"),
    make_slot<&item_show_item>(L"item_show_item"),
    make_slot<&item_show_item_and_hide_others>(L"item_show_item_and_hide_others"),
    make_slot<&item_set_value>(L"item_set_value"),
    make_slot<&item_set_item_font_size>(L"item_set_item_font_size"),
    make_slot<&item_set_string_value>(L"item_set_string_value"),

    make_slot<&ZriControl::set_slot_target_item>(L"set_slot_target_item"),
    make_slot<&target_item_add_sub_item>(L"target_item_add_sub_item"),
    make_slot<&target_item_set_state>(L"target_item_set_state"),
    make_slot<&target_item_set_value>(L"target_item_set_value"),
    make_slot<&target_item_set_int_value>(L"target_item_set_int_value"),
    make_slot<&target_item_set_string_value>(L"target_item_set_string_value"),
    make_slot<&target_item_set_font_size>(L"target_item_set_font_size"),
    make_slot<&target_item_control_set_int_value>(L"target_item_control_set_int_value"),
    make_slot<&target_item_control_set_string_value>(L"target_item_control_set_string_value"),
    make_slot<&target_item_control_invoke_signal>(L"target_item_control_invoke_signal"),

    make_slot<&update_scroll_view>(L"update_scroll_view"),
    make_slot<&update_layout>(L"update_layout"),
    make_slot<&ZriControl::update_scrollbars>(L"update_scrollbars"),
    make_slot<&set_scroll_pos>(L"set_scroll_pos"),
    make_slot<&scroll_to_end>(L"scroll_to_end"),
    make_slot<&dump_item>(L"dump_item"),
};

// A copied item names its source's window, but has a new control. Laying it out would move the source's window, without
// end when the copy stands inside that window.
void forget_control_windows(ZRItem& copy)
{
    if (copy.window_control)
        copy.hwnd = nullptr;
    if (copy.children)
        copy.children->for_each([](const ItemPtr& child) { forget_control_windows(*child); });
}

} // namespace

void item_show_sub_item(ZriControlBase* control, Path path, Text child, bool hideOthers)
{
    const ItemPtr parent = control->find_item_by_path(path);
    if (!path.empty() && !(parent && parent->has_children()))
        return;
    const ControlPtr held = control->weak_from_this().lock();
    const LayoutUpdateScope animation = animate_changes(*control);
    if (parent)
        show_sub_item(parent, child, hideOthers, control);
    else
        show_item_in_list(control->get_items().get(), child, hideOthers);
    emit_item_signal(control, L"sub_items_visibility_changed", parent);
    control->update_layout(true);
    if (!parent || parent->has_descendant(control->get_focus_item()))
        control->clear_focus(false);
    control->invalidate();
}

void item_show_sub_item_and_hide_others(ZriControlBase* control, Path path, Text child)
{
    item_show_sub_item(control, path, child, true);
}

bool parse_item_state_names(std::wstring_view text, uint32_t& state)
{
    static constexpr FlagName names[] = {
        {L"pressed", ZRItemState::pressed},
        {L"disable", ZRItemState::disable},
        {L"hovered", ZRItemState::hovered},
        {L"visible", ZRItemState::visible},
    };
    return ParseFlagSet(text, names, &state);
}

void append_passive_copy(ZRItemList& list, const ItemPtr& item)
{
    if (!item)
        return;
    const ItemPtr copy = list.insert_clone(item);
    copy->active = false;
    forget_control_windows(*copy);
    zri::signals::forget_object(copy.get());
}

} // namespace ZRILibrary
