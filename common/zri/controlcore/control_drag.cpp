// The drag record, and what a control does with an item that is dragged out of it or dropped on it.

#include "common/zri/controlcore/drag_info.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"

namespace ZRILibrary {

namespace {

ItemPtr find_drop_target(const ZriControlBase& control, const ZriDragInfo& drag, uint8_t dropKinds)
{
    const auto isOpen = [&](const ItemPtr& item) { return item != drag.item && is_enabled_and_visible(item); };
    const auto takesDrop = [&](const ItemPtr& item) { return item->drag_drop & dropKinds; };
    const std::vector<ItemPtr> targets = items_at_point(control, drag.point, takesDrop, isOpen);
    return targets.empty() ? nullptr : targets.front();
}

bool put_dragged_item(const ZriControlBase& control, const ZriDragInfo& drag)
{
    if (const ItemPtr neighbour = find_drop_target(control, drag, DragDrop::insert | DragDrop::replace)) {
        const ItemLocation place = control.get_items_ptr()->locate(neighbour);
        if (!place)
            return false;
        if (drag.item->is_visible())
            place.list->remove(drag.item);
        return place.list->insert(drag.item, place.index) != nullptr;
    }
    const ItemPtr container = find_drop_target(control, drag, DragDrop::add);
    return container && container->ensure_children().add(drag.item);
}

void put_back(const ZriDragInfo& drag)
{
    if (!drag.list || !drag.list->insert(drag.item, drag.index))
        return;
    drag.item->set_visible(drag.item->is_visible()); // shows its windows again
    if (const ControlPtr source = drag.source_control.lock()) {
        source->update_scrollbars();
        source->invalidate();
    }
}

} // namespace

bool drag_in_progress(HWND root)
{
    return root && zri::signals::raise_at_window(root, L"DragDropInProgress") == 0;
}

void ZriDragInfo::clear_item()
{
    if (std::exchange(taken_out, false) && !(drop_result & EventDropped))
        put_back(*this);
    item.reset();
    list.reset();
    parent.reset();
    target.reset();
    index = -1;
    drop_result = 0;
}

void ZriDragInfo::reset()
{
    clear_item();
    *this = {};
}

ZriDragInfo ZriControlBase::get_drag_info() const
{
    return {};
}

bool ZriControlBase::can_drag_item(const ZriDragInfo& drag)
{
    return drag.item && (drag.item->drag_drop & (DragDrop::move | DragDrop::copy));
}

int ZriControlBase::on_drag_begin(ZriDragInfo& drag)
{
    if (!drag.item || !accepts_mouse_input())
        return 0;
    const uint8_t kinds = drag.item->drag_drop;
    if (kinds & DragDrop::copy) {
        drag.item = clone_item(drag.item);
    } else if ((kinds & DragDrop::move) && drag.list) {
        const ControlPtr owner = get_items_ptr()->find_enclosing_control(drag.item);
        drag.taken_out = SUCCEEDED(drag.list->remove(drag.item));
        if (drag.taken_out)
            drag.item->hide_windows();
        (owner ? *owner : *this).update_scrollbars();
    }
    invalidate();
    return kinds & (DragDrop::move | DragDrop::copy) ? EventDragStarted : 0;
}

bool ZriControlBase::on_drag_over(const ZriDragInfo& drag)
{
    return accepts_mouse_input() &&
           find_drop_target(*this, drag, DragDrop::insert | DragDrop::replace | DragDrop::add) != nullptr;
}

int ZriControlBase::on_drag_feedback(const ZriDragInfo& drag)
{
    if (drag.item && accepts_mouse_input())
        invalidate();
    return 0;
}

int ZriControlBase::on_drop(const ZriDragInfo& drag)
{
    if (!drag.item || !accepts_mouse_input())
        return 0;
    const bool dropped = on_drag_over(drag) && put_dragged_item(*this, drag);
    if (dropped) {
        if (drag.taken_out)
            adopt_item(drag.item);
        const POINT offset = get_scroll_offset();
        drag.item->move_to(drag.rect.left + offset.x, drag.rect.top + offset.y, true);
    }
    invalidate();
    return dropped ? EventDropped : 0;
}

} // namespace ZRILibrary
