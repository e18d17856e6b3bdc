#pragma once
// Layouts place the items of a list in a container. Every item list owns a LayoutList, a chain that begins with the
// absolute, size and move layouts and ends with the kinds that the document names in "layout.type".
//
//     const LayoutListPtr layout = create_default_layout();
//     layout->add(create_layout(LayoutKind::row));
//     std::vector<LayoutItem> records{LayoutItem(first), LayoutItem(second)};
//     const RECT extent = layout->arrange(records, {.rect = view, .designed = view});
//
// A layout holds settings only: nothing carries over from one pass to the next.

#include "common/zri/layouts/layout_item.h"

#include <span>
#include <vector>

class HVNodePtr;

namespace ZRILibrary {

// The numbers are those that documents and slots may use.
enum class LayoutKind { none, absolute, size, move, dock, flow, grid, row, column, align, list };

using LayoutItems = std::span<LayoutItem>;
using StretchFactors = std::vector<int32_t>;

class Layout {
public:
    virtual ~Layout() = default;

    virtual LayoutKind type() const = 0;
    virtual LayoutPtr clone() const = 0;

    // The "layout.*" attributes. `read` leaves absent ones alone; `write` leaves out those that have their default.
    virtual void read(const HVNodePtr& node);
    virtual void write(HVNodePtr& node) const;

    // Derives flags and stretch on the records. A LayoutList calls it for all its layouts before the first arranges.
    virtual void prepare_items(LayoutItems items) const;
    // Moves and sizes the records. Returns the extent: the union of the rectangles placed.
    virtual RECT arrange(LayoutItems items, const LayoutArea& container) const = 0;
    RECT arrange_item(LayoutItem& item, const LayoutArea& container) const { return arrange({&item, 1}, container); }

    // A kind ignores the settings that it does not have. Stretch and spacing act along the layout's own axis.
    virtual void set_stretch(const StretchFactors& /*factors*/) {}
    virtual void set_spacing(uint16_t /*spacing*/) {}
    virtual void set_col_spacing(uint16_t /*spacing*/) {}
    virtual void set_row_spacing(uint16_t /*spacing*/) {}
    virtual void set_row_stretch(const StretchFactors& /*factors*/) {}
    virtual void set_col_stretch(const StretchFactors& /*factors*/) {}
    virtual void set_cols(int32_t /*count*/) {}
    virtual void set_rows(int32_t /*count*/) {}
    virtual uint16_t get_spacing() const { return 0; }

protected:
    static constexpr uint16_t default_spacing = 8;

    uint16_t flags() const { return m_flags; }
    // The other way to prepare items: a side without a size fills its space and stretches.
    static void stretch_unsized_items(LayoutItems items);

private:
    uint16_t m_flags = 0; // "layout.flags"
};

// The bits of LayoutList::animation_trigger.
constexpr int32_t animate_on_resize = 0x1;
constexpr int32_t animate_on_change = 0x2;

// A chain of layouts, with margins that it keeps free inside the container.
class LayoutList final : public Layout {
public:
    void add(LayoutPtr layout); // ignores an empty pointer
    const std::vector<LayoutPtr>& layouts() const { return m_layouts; }

    LayoutKind type() const override { return LayoutKind::list; }
    LayoutPtr clone() const override { return clone_list(); }
    LayoutListPtr clone_list() const;
    void read(const HVNodePtr& node) override; // margins and animation; the layouts of the chain have read theirs
    // The extent does not include the margins.
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;

    RECT margins_rect() const { return m_margins.to_rect(); }
    void set_margins(const RECT& margins) { m_margins = Margins::from_rect(margins); }

    // The property groups (a copy-option mask) that change with an animation, and on which occasions.
    int32_t animation_type() const { return m_animationType; }
    void set_animation_type(int32_t groups) { m_animationType = groups; }
    int32_t animation_trigger() const { return m_animationTrigger; }
    bool animation_recursive() const { return m_animationRecursive; }

    // Forwarded to every layout of the chain.
    void set_stretch(const StretchFactors& factors) override;
    void set_spacing(uint16_t spacing) override;
    void set_col_spacing(uint16_t spacing) override;
    void set_row_spacing(uint16_t spacing) override;
    void set_row_stretch(const StretchFactors& factors) override;
    void set_col_stretch(const StretchFactors& factors) override;
    void set_cols(int32_t count) override;
    void set_rows(int32_t count) override;
    uint16_t get_spacing() const override; // the first that is not 0

private:
    std::vector<LayoutPtr> m_layouts;
    Margins m_margins;
    int32_t m_animationType = 0;
    int32_t m_animationTrigger = 0;
    bool m_animationRecursive = true;
};

LayoutKind layout_type_from_name(std::wstring_view name); // exact; `none` for any other name
LayoutPtr create_layout(LayoutKind kind);                 // empty for `none` and `list`
LayoutListPtr create_default_layout();                    // absolute, size, move
LayoutListPtr create_initial_layout();                    // the same and align: what a new item list starts with

// Returns the layout that a list has after reading `node`: a new chain if the node has "layout.type", else `current`.
LayoutListPtr load_layout_list(const HVNodePtr& node, LayoutListPtr current);

// Whether layouts of this kind leave the record alone.
inline bool is_skipped(LayoutKind kind, const LayoutItem& item)
{
    switch (kind) {
    case LayoutKind::absolute:
        return false;
    case LayoutKind::size:
        return !item.has_any(layout_flag::size_x | layout_flag::size_y);
    case LayoutKind::move:
        return !item.has_any(layout_flag::move_x | layout_flag::move_y);
    default:
        const bool hasOwnPosition = item.block->rect.left > 0 || item.block->rect.top > 0;
        return item.has_any(layout_flag::resize_rules) || hasOwnPosition ||
               (!item.visible && kind != LayoutKind::align);
    }
}

} // namespace ZRILibrary
