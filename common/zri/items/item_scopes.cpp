#include "common/zri/items/item_scopes.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/items/animation.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

LayoutUpdateScope::LayoutUpdateScope(const ItemPtr& item, uint16_t mask, bool recursive) : m_mask(mask)
{
    if (!mask || !item)
        return;
    m_saved.push_back({item, item->props});
    if (item->children)
        save(*item->children, recursive);
}

LayoutUpdateScope::LayoutUpdateScope(const ZRItemList& list, uint16_t mask, bool recursive) : m_mask(mask)
{
    if (mask)
        save(list, recursive);
}

LayoutUpdateScope::~LayoutUpdateScope()
{
    try {
        if (!m_saved.empty())
            animate_changes();
    } catch (...) {
        LogCurrentException(L"ZRILibrary::LayoutUpdateScope::~LayoutUpdateScope");
    }
}

void LayoutUpdateScope::save(const ZRItemList& list, bool recursive)
{
    for (const ItemPtr& item : list) {
        m_saved.push_back({item, item->props});
        if (recursive && item->children)
            save(*item->children, true);
    }
}

void LayoutUpdateScope::animate_changes() const
{
    zri::animation::storyboard_scope batch;
    for (const SavedProps& saved : m_saved)
        if (const ItemPtr item = saved.item.lock())
            zri::animation::add_item_state_animation(batch, item->props, saved.props, item->props, m_mask);
    batch.schedule();
}

AnimationSuspendScope::AnimationSuspendScope(const ItemPtr& item, uint16_t value, bool recursive)
{
    if (!item || value == keep_masks)
        return;
    override_item(item, value);
    if (item->children)
        override_list(*item->children, value, recursive);
}

AnimationSuspendScope::~AnimationSuspendScope()
{
    for (const auto& [reference, mask] : m_items)
        if (const ItemPtr item = reference.lock())
            item->animation = mask;
    for (const auto& [reference, mask] : m_layouts)
        if (const LayoutListPtr layout = reference.lock())
            layout->set_animation_type(mask);
}

// Only masks that change are saved, so the usual scope over items without animations allocates nothing.
void AnimationSuspendScope::override_item(const ItemPtr& item, uint16_t value)
{
    if (item->animation != value)
        m_items.emplace_back(item, std::exchange(item->animation, value));
}

void AnimationSuspendScope::override_list(const ZRItemList& list, uint16_t value, bool recursive)
{
    if (const LayoutListPtr& layout = list.get_layout(); layout->animation_type() != value) {
        m_layouts.emplace_back(layout, uint16_t(layout->animation_type()));
        layout->set_animation_type(value);
    }
    for (const ItemPtr& item : list) {
        override_item(item, value);
        if (recursive && item->children)
            override_list(*item->children, value, true);
    }
}

} // namespace ZRILibrary
