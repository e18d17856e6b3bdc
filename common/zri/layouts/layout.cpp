#include "common/zri/layouts/layout.h"

#include "common/helpers/strings.h"
#include "common/zri/layouts/align_layout.h"
#include "common/zri/layouts/dock_layout.h"
#include "common/zri/layouts/flow_layout.h"
#include "common/zri/layouts/grid_layout.h"
#include "common/zri/layouts/resize_layouts.h"
#include "common/zri/markup/attributes.h"
#include "platform/text.h"

namespace ZRILibrary {

void Layout::read(const HVNodePtr& node)
{
    m_flags = uint16_t(get_int_attribute(node, L"layout.flags", m_flags));
}

void Layout::write(HVNodePtr& node) const
{
    if (m_flags)
        node.SetStringAttribute(L"layout.flags", FormatText(L"0x%x", unsigned(m_flags)));
}

void Layout::prepare_items(LayoutItems items) const
{
    for (LayoutItem& item : items) {
        if (!item.has_any(layout_flag::size_x) && is_valid_layout_size(rect_width(item.block->rect)))
            item.flags |= layout_flag::fixed_width;
        if (!item.has_any(layout_flag::size_y) && is_valid_layout_size(rect_height(item.block->rect)))
            item.flags |= layout_flag::fixed_height;
    }
}

void Layout::stretch_unsized_items(LayoutItems items)
{
    for (LayoutItem& item : items) {
        if (item.has_any(layout_flag::resize_rules))
            continue;
        if (!is_valid_layout_size(rect_width(item.block->rect))) {
            item.flags |= layout_flag::left | layout_flag::right;
            item.hstretch = std::max<uint16_t>(item.hstretch, 1);
        }
        if (!is_valid_layout_size(rect_height(item.block->rect))) {
            item.flags |= layout_flag::top | layout_flag::bottom;
            item.vstretch = std::max<uint16_t>(item.vstretch, 1);
        }
    }
}

LayoutKind layout_type_from_name(std::wstring_view name)
{
    static constexpr std::pair<std::wstring_view, LayoutKind> kinds[] = {
        {L"absolute", LayoutKind::absolute}, {L"size", LayoutKind::size},     {L"move", LayoutKind::move},
        {L"flow", LayoutKind::flow},         {L"dock", LayoutKind::dock},     {L"grid", LayoutKind::grid},
        {L"row", LayoutKind::row},           {L"column", LayoutKind::column}, {L"align", LayoutKind::align},
    };
    for (const auto& [kindName, kind] : kinds) {
        if (kindName == name)
            return kind;
    }
    return LayoutKind::none;
}

LayoutPtr create_layout(LayoutKind kind)
{
    switch (kind) {
    case LayoutKind::absolute:
        return std::make_shared<AbsoluteLayout>();
    case LayoutKind::size:
        return std::make_shared<SizeLayout>();
    case LayoutKind::move:
        return std::make_shared<MoveLayout>();
    case LayoutKind::dock:
        return std::make_shared<DockLayout>();
    case LayoutKind::flow:
        return std::make_shared<FlowLayout>();
    case LayoutKind::grid:
        return std::make_shared<GridLayout>();
    case LayoutKind::row:
        return std::make_shared<RowLayout>();
    case LayoutKind::column:
        return std::make_shared<ColumnLayout>();
    case LayoutKind::align:
        return std::make_shared<AlignLayout>();
    default:
        return nullptr;
    }
}

LayoutListPtr create_default_layout()
{
    auto list = std::make_shared<LayoutList>();
    for (const LayoutKind kind : {LayoutKind::absolute, LayoutKind::size, LayoutKind::move})
        list->add(create_layout(kind));
    return list;
}

LayoutListPtr create_initial_layout()
{
    LayoutListPtr list = create_default_layout();
    list->add(create_layout(LayoutKind::align));
    return list;
}

LayoutListPtr load_layout_list(const HVNodePtr& node, LayoutListPtr current)
{
    if (node && node.HasAttribute(L"layout.type")) {
        current = create_default_layout();
        for (const std::wstring& name : SplitString(get_string_attribute(node, L"layout.type"), L",")) {
            if (LayoutPtr layout = create_layout(layout_type_from_name(name))) {
                layout->read(node);
                current->add(std::move(layout));
            }
        }
    }
    current->read(node);
    return current;
}

} // namespace ZRILibrary
