#include "common/zri/layouts/flow_layout.h"

#include "common/zri/layouts/layout_axis.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {
namespace {

constexpr uint16_t flows_sideways_by_default = 0x2; // a bit of "layout.flags"

constexpr FlagName direction_names[] = {{L"top_to_bottom", FlowLayout::top_to_bottom},
                                        {L"left_to_right", FlowLayout::left_to_right}};
constexpr FlagName option_names[] = {{L"wrap_items", FlowLayout::wrap_items}};

bool is_unset(const LayoutItem& item, const LayoutAxis& axis)
{
    return axis.length(item.rect) == unset_size;
}

bool is_stretchable(const LayoutItem& item, const LayoutAxis& axis)
{
    return is_unset(item, axis) || (!item.has_any(axis.fixed_flag) && item.has_all(axis.both_sides()));
}

void take_natural_size(LayoutItem& item)
{
    item.rect = resized_rect(item.rect, item.natural_size(item.rect));
}

// Where the next item goes. Items follow each other `along` a line, and lines follow each other `across`.
class FlowCursor {
public:
    FlowCursor(const RECT& area, const LayoutAxis& along, const LayoutAxis& across, uint16_t spacing)
        : m_area(area)
        , m_along(along)
        , m_across(across)
        , m_spacing(spacing)
    {
    }

    void wrap_if_full(const LayoutItem& item)
    {
        LONG& position = m_offset.*m_along.coordinate;
        const LONG room = m_along.length(m_area);
        const LONG needed = std::max(item.block->min.*m_along.size, m_along.length(item.rect));
        if (room <= 0 || position + needed <= room)
            return;
        if (position > 0)
            advance(m_across, m_lineThickness);
        position = 0;
        m_lineThickness = 0;
    }

    // Only the last item of the list may take the rest of its line.
    void place(LayoutItem& item, bool isLast)
    {
        item.rect = shifted_rect(item.rect, m_offset.x, m_offset.y);
        if (is_stretchable(item, m_across)) {
            item.rect.*m_across.end = m_area.*m_across.end;
            take_natural_size(item);
        }
        if (isLast && is_stretchable(item, m_along))
            item.rect.*m_along.end = m_area.*m_along.end;
        take_natural_size(item);

        advance(m_along, m_along.length(item.rect));
        m_lineThickness = std::max(m_lineThickness, m_across.length(item.rect));
    }

private:
    void advance(const LayoutAxis& axis, LONG length)
    {
        LONG& position = m_offset.*axis.coordinate;
        position = limit_coordinate(int64_t(position) + length + m_spacing);
    }

    const RECT m_area;
    const LayoutAxis& m_along;
    const LayoutAxis& m_across;
    const uint16_t m_spacing;
    POINT m_offset{};
    LONG m_lineThickness = 0;
};

} // namespace

void FlowLayout::read(const HVNodePtr& node)
{
    Layout::read(node);
    m_spacing = uint16_t(get_int_attribute(node, L"layout.spacing", m_spacing));
    uint32_t direction = flags() & flows_sideways_by_default ? left_to_right : top_to_bottom;
    read_flags_attribute(node, L"layout.direction", direction_names, direction);
    m_direction = uint8_t(direction);
    read_flags_attribute(node, L"layout.flow.options", option_names, m_options);
}

void FlowLayout::write(HVNodePtr& node) const
{
    Layout::write(node);
    if (m_spacing != default_spacing)
        set_int_attribute_text(node, L"layout.spacing", m_spacing);
    if (m_direction != top_to_bottom)
        node.SetStringAttribute(L"layout.direction", flags_to_text(m_direction, direction_names));
    if (m_options != wrap_items)
        node.SetStringAttribute(L"layout.flow.options", flags_to_text(m_options, option_names));
}

RECT FlowLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    const bool sideways = m_direction == left_to_right;
    FlowCursor cursor(container.rect, sideways ? horizontal_axis : vertical_axis,
                      sideways ? vertical_axis : horizontal_axis, m_spacing);
    RECT extent{};
    for (LayoutItem& item : items) {
        if (is_skipped(type(), item))
            continue;
        if (sideways || m_direction == top_to_bottom) {
            if (m_options & wrap_items)
                cursor.wrap_if_full(item);
            cursor.place(item, &item == &items.back());
        } else {
            take_natural_size(item);
        }
        item.rect = clamp_layout_size(item.rect, item.block->min, item.block->max);
        extent = union_layout_rect(extent, item.rect);
    }
    return extent;
}

} // namespace ZRILibrary
