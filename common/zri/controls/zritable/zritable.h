#pragma once
// The tags "virtual_list", "tableview" and "table". Each shows, lays out and scrolls the items of its layout, as a
// "zri_control" does, and the two tables supply the controls for their parts.
//
// None of them takes data, makes rows, selects or sorts. For rows over data nodes use the list view.

#include "common/zri/controls/member_control.h"

namespace ZRILibrary {

class CZriVirtualList : public ZriControl {
public:
    ControlPtr clone() override { return clone_as<CZriVirtualList>(); }

private:
    SignalObject m_signalObject{this, L"CZriVirtualList"};
};

// Its parts are the items of the types "tableheader" and "virtual_list".
class CZriTableView : public ZriControl {
public:
    // Slot. Gives the stretch factors to the columns of the header and of each row that the list has at present. It
    // acts on row and grid layouts, as the attribute "layout.col_stretch" does.
    void SetColumnsStretch(const std::vector<int32_t>& factors);
    // Slots without effect: the view has no data to sort, and no current row to give the focus to.
    void OnHeaderCellClicked(const ItemPtr&) {}
    void FocusSetByTab() {}

    ZriControl& header() const { return m_header.get(); }
    CZriVirtualList& list() const { return m_list.get(); }

    ControlPtr clone() override { return clone_as<CZriTableView>(); }
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

private:
    MemberControl<ZriControl> m_header;
    MemberControl<CZriVirtualList> m_list;
    SignalObject m_signalObject{this, L"CZriTableView"};
};

// Its parts are the item of the type "tableheader", and the item named "table_body", whatever its control type.
class CZriTable : public ZriControl {
public:
    ZriControl& header() const { return m_header.get(); }
    ZriControl& body() const { return m_body.get(); }

    ControlPtr clone() override { return clone_as<CZriTable>(); }
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

private:
    MemberControl<ZriControl> m_header;
    MemberControl<ZriControl> m_body;
    SignalObject m_signalObject{this, L"CZriTable"};
};

} // namespace ZRILibrary
