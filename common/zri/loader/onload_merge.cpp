#include "common/zri/loader/onload_merge.h"

#include "common/zri/items/hosted_control.h"
#include "common/zri/loader/load_limits.h"
#include "common/zri/zri_signals_impl.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

using zri::signals::copy_object_signals;

bool both_have_children(const ItemPtr& first, const ItemPtr& second)
{
    return first && second && first->has_children() && second->has_children();
}

size_t height_of(const ItemListPtr& list)
{
    size_t height = 0;
    if (list)
        list->for_each([&](const ItemPtr& item) { height = std::max(height, 1 + height_of(item->children)); });
    return height;
}

// The target keeps its layout, and its background if that is a canvas.
void replace_children(ZRItem& target, const ItemListPtr& children)
{
    if (const ItemListPtr& old = target.children) {
        children->set_layout(old->get_layout());
        if (const RECT& canvas = old->get_background().rect; rect_width(canvas) > 0 && rect_height(canvas) > 0)
            children->set_background(old->get_background());
    }
    target.set_children(children);
}

// The change is destroyed after the merge, so a control that the target has taken from it must not refer to it.
void hand_over_control(ZRItem& change, const ItemPtr& target)
{
    change.window_control.reset();
    hosted::set_host_item(*target->window_control, target);
    target->share_children_with_control();
}

void merge_children(const ItemPtr& changes, const ItemPtr& root)
{
    if (!both_have_children(changes, root))
        return;
    changes->children->for_each([&](const ItemPtr& change) {
        const ItemPtr target = root->find_child(change->name);
        if (!target)
            return;
        apply_item_template(change, target);
        if (change->window_control && change->window_control == target->window_control)
            hand_over_control(*change, target);
        if (change->has_children()) {
            const size_t targetDepth = root->children->ancestors(target).size();
            limit_item_depth(targetDepth + height_of(change->children), target->name);
            replace_children(*target, change->children);
        }
        merge_children(change->onload_item, target);
        // The originals go when the onload item is destroyed.
        copy_object_signals(change.get(), target.get());
        if (change->window_control && target->window_control)
            copy_object_signals(change->window_control.get(), target->window_control.get());
    });
}

} // namespace

void merge_onload_item(const ItemPtr& item)
{
    if (!both_have_children(item, item->onload_item))
        return;
    const ItemPtr onload = std::move(item->onload_item);
    merge_children(onload, item);
    for (const auto stateItem : {&ZRItem::pressed_item, &ZRItem::hover_item, &ZRItem::disabled_item})
        merge_children((*onload).*stateItem, (*item).*stateItem);
    copy_object_signals(onload.get(), item.get());
}

} // namespace ZRILibrary
