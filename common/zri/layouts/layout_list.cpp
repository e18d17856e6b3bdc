#include "common/zri/layouts/layout.h"

#include "common/zri/markup/attributes.h"
#include "common/zri/markup/copy_options.h"

namespace ZRILibrary {
namespace {

constexpr size_t usual_chain_length = 5;
constexpr FlagName trigger_names[] = {{L"resize", animate_on_resize}, {L"change", animate_on_change}};

} // namespace

void LayoutList::add(LayoutPtr layout)
{
    if (!layout)
        return;
    m_layouts.reserve(usual_chain_length);
    m_layouts.push_back(std::move(layout));
}

LayoutListPtr LayoutList::clone_list() const
{
    auto copy = std::make_shared<LayoutList>(*this);
    for (LayoutPtr& layout : copy->m_layouts)
        layout = layout->clone();
    return copy;
}

void LayoutList::read(const HVNodePtr& node)
{
    if (!node)
        return;
    if (node.HasAttribute(L"layout.margins"))
        set_margins(parse_rect(get_string_attribute(node, L"layout.margins")));
    if (uint32_t groups = 0; read_copy_options(get_string_attribute(node, L"layout.animation.type"), groups))
        m_animationType = int32_t(groups);
    if (uint32_t bits = 0; ParseFlagSet(get_string_attribute(node, L"layout.animation.trigger"), trigger_names, &bits))
        m_animationTrigger = int32_t(bits);
    m_animationRecursive = get_bool_attribute(node, L"layout.animation.recursive", m_animationRecursive);
}

RECT LayoutList::arrange(LayoutItems items, const LayoutArea& container) const
{
    for (const LayoutPtr& layout : m_layouts)
        layout->prepare_items(items);

    // The designed rectangle loses the margins too, or the resize rules would see them as shrinkage.
    const LayoutArea inner{.rect = normalize_layout_rect(deflated_rect(container.rect, margins_rect())),
                           .designed = normalize_layout_rect(deflated_rect(container.designed, margins_rect()))};
    RECT extent{};
    for (const LayoutPtr& layout : m_layouts) {
        const RECT placed = layout->arrange(items, inner);
        if (rect_width(placed) || rect_height(placed))
            extent = union_layout_rect(extent, placed);
    }
    return extent;
}

void LayoutList::set_stretch(const StretchFactors& factors)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_stretch(factors);
}

void LayoutList::set_spacing(uint16_t spacing)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_spacing(spacing);
}

void LayoutList::set_col_spacing(uint16_t spacing)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_col_spacing(spacing);
}

void LayoutList::set_row_spacing(uint16_t spacing)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_row_spacing(spacing);
}

void LayoutList::set_row_stretch(const StretchFactors& factors)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_row_stretch(factors);
}

void LayoutList::set_col_stretch(const StretchFactors& factors)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_col_stretch(factors);
}

void LayoutList::set_cols(int32_t count)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_cols(count);
}

void LayoutList::set_rows(int32_t count)
{
    for (const LayoutPtr& layout : m_layouts)
        layout->set_rows(count);
}

uint16_t LayoutList::get_spacing() const
{
    for (const LayoutPtr& layout : m_layouts) {
        if (const uint16_t spacing = layout->get_spacing())
            return spacing;
    }
    return 0;
}

} // namespace ZRILibrary
