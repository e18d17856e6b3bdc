#include "common/zri/controls/zritable/zritable.h"

#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

namespace {

constexpr const wchar_t* HeaderType = L"tableheader";

const ClassSlots<CZriTableView> slots{
    L"CZriTableView",
    make_slot<&CZriTableView::SetColumnsStretch>(L"SetColumnsStretch"),
    make_slot<&CZriTableView::OnHeaderCellClicked>(L"OnHeaderCellClicked"),
    make_slot<&CZriTableView::FocusSetByTab>(L"FocusSetByTab"),
};

} // namespace

void CZriTableView::SetColumnsStretch(const std::vector<int32_t>& factors)
{
    header().get_items()->get_layout()->set_col_stretch(factors);
    for (const ItemPtr& row : *list().get_items()) {
        if (row->children)
            row->children->get_layout()->set_col_stretch(factors);
    }
    header().update_layout(true);
    list().update_layout(true);
    invalidate();
}

ControlPtr CZriTableView::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    ControlPtr member;
    if (dotted_name_contains(type, L"virtual_list"))
        member = m_list.supply(type);
    else if (dotted_name_contains(type, HeaderType))
        member = m_header.supply(type);
    return member ? member : ZriControl::create_child_control(type, node);
}

ControlPtr CZriTable::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    ControlPtr member;
    if (dotted_name_contains(type, HeaderType))
        member = m_header.supply(type);
    else if (node.GetName() == L"table_body")
        member = m_body.supply(type);
    return member ? member : ZriControl::create_child_control(type, node);
}

} // namespace ZRILibrary
