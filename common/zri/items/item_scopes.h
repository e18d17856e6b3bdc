#pragma once
// Two scopes around changes to items: one animates them, the other keeps them from being animated.
//
//     const LayoutUpdateScope animated(item, CopyOption::pos | CopyOption::size, true);
//     item->move_to(0, 40, true);   // glides there once the scope has ended
//
// Each covers the item and its direct children, or all descendants when `recursive`. Items may die meanwhile.

#include "common/zri/items/item_props.h"

#include <vector>

namespace ZRILibrary {

// Saves the properties, and at its end starts an animation from the saved to the current values. It lays nothing out.
// Hold it in a std::optional to open it on a condition.
class LayoutUpdateScope {
public:
    static constexpr uint16_t all_groups = 0xFFFF;

    // `mask`: the CopyOption groups to animate; with 0 the scope does nothing.
    LayoutUpdateScope(const ItemPtr& item, uint16_t mask, bool recursive);
    LayoutUpdateScope(const ZRItemList& list, uint16_t mask, bool recursive);
    ~LayoutUpdateScope();
    LayoutUpdateScope(const LayoutUpdateScope&) = delete;
    LayoutUpdateScope& operator=(const LayoutUpdateScope&) = delete;

private:
    struct SavedProps {
        ItemWeakPtr item;
        ZRItemProps props;
    };

    void save(const ZRItemList& list, bool recursive);
    void animate_changes() const;

    std::vector<SavedProps> m_saved;
    uint16_t m_mask;
};

// Replaces the animation masks of the items and of their child lists' layouts by `value` while it lives.
class AnimationSuspendScope {
public:
    static constexpr uint16_t keep_masks = 0xFFFF; // as `value`: the scope does nothing

    explicit AnimationSuspendScope(const ItemPtr& item, uint16_t value = 0, bool recursive = false);
    ~AnimationSuspendScope();
    AnimationSuspendScope(const AnimationSuspendScope&) = delete;
    AnimationSuspendScope& operator=(const AnimationSuspendScope&) = delete;

private:
    void override_item(const ItemPtr& item, uint16_t value);
    void override_list(const ZRItemList& list, uint16_t value, bool recursive);

    std::vector<std::pair<ItemWeakPtr, uint16_t>> m_items;
    std::vector<std::pair<std::weak_ptr<LayoutList>, uint16_t>> m_layouts;
};

} // namespace ZRILibrary
