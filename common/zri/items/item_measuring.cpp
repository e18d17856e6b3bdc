#include "common/zri/items/item_measuring.h"

#include "common/zri/zri_utils.h"
#include "platform/controls.h"
#include "platform/window.h"

#include <utility>

namespace ZRILibrary {
namespace {

// A layout may measure an item more than once, and each time the item's children are measured too, so the work can
// double with every level. Each outermost measurement therefore has a budget, of which deep items and items with many
// children take more. Past it, items keep their size. It allows 100,000 measurements of small items on the third level,
// and 10,000 on the tenth.
class NestedMeasuring {
public:
    explicit NestedMeasuring(const ZRItem& item)
    {
        if (++t_depth == 1)
            t_spent = 0;
        t_spent += t_depth * t_depth * int64_t(1 + item.child_count() / children_per_unit);
    }
    ~NestedMeasuring() { --t_depth; }
    NestedMeasuring(const NestedMeasuring&) = delete;
    NestedMeasuring& operator=(const NestedMeasuring&) = delete;

    bool is_over_budget() const { return t_spent > budget; }

private:
    static constexpr int64_t budget = 1'000'000;
    static constexpr size_t children_per_unit = 16;

    static inline thread_local int64_t t_depth = 0;
    static inline thread_local int64_t t_spent = 0;
};

// For the helpers that take a shared pointer. The item's list keeps it alive during the pass.
ItemPtr borrowed(ZRItem& item)
{
    return ItemPtr(ItemPtr(), &item);
}

SIZE natural_text_size(const RECT& rect, const ZRItem& item)
{
    const HWND window = item.has_window() ? item.hwnd : nullptr;
    const SIZE text = calc_text_size(rect, item.props.font, item.props.text_options, item.props.text, window);
    SIZE size{item.calc_width ? text.cx : rect_width(rect), item.calc_height ? text.cy : rect_height(rect)};
    if (window) {
        const auto margins = uintptr_t(SendMessageW(window, EM_GETMARGINS, 0, 0));
        size.cx += LOWORD(margins) + HIWORD(margins);
    }
    return size;
}

SIZE calc_natural_size(const RECT& rect, ZRItem& item)
{
    const NestedMeasuring nesting(item);
    if (nesting.is_over_budget())
        return rect_size(rect);
    if (item.has_class(ItemClass::text))
        return natural_text_size(rect, item);

    // Only a text is measured along a side that is left to the layout.
    const bool takesWidth = item.calc_width && item.get_layout_width() != unset_size;
    const bool takesHeight = item.calc_height && item.get_layout_height() != unset_size;
    if (!takesWidth && !takesHeight)
        return rect_size(rect);
    const SIZE content = item.has_children() ? rect_size(item.children->measure(rect, item.layout))
                                             : measure_item(borrowed(item), nullptr);
    return {takesWidth ? content.cx : rect_width(rect), takesHeight ? content.cy : rect_height(rect)};
}

class ItemMeasurer final : public IContentMeasurer {
public:
    SIZE natural_size(const LayoutItem& record, const RECT& rect) const override
    {
        return calc_natural_size(rect, *record.item);
    }

    LONG height_for_width(const LayoutItem& record, LONG width) const override
    {
        ZRItem& item = *record.item;
        const NestedMeasuring nesting(item);
        if (nesting.is_over_budget())
            return item.get_height();
        // Measuring must leave the item where it is.
        const LONG right = std::exchange(item.props.rect.right, item.props.rect.left + width);
        const LONG height = measure_item(borrowed(item), nullptr).cy;
        item.props.rect.right = right;
        return height;
    }
};

constexpr ItemMeasurer item_measurer;

} // namespace

LayoutItem make_layout_item(ZRItem& item)
{
    LayoutItem record(item.layout);
    record.visible = item.is_visible();
    record.calc_width = item.calc_width;
    record.calc_height = item.calc_height;
    record.measurer = &item_measurer;
    record.item = &item;
    return record;
}

} // namespace ZRILibrary
