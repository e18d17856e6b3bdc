#pragma once
// A window that one list view fills, and what its user sees and clicks.

#include "common/zri/controls/rowview/statusbar.h"
#include "common/zri/controls/zrilistview/lvheaderctrl.h"
#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/controls/zrilistview/zrilistview.h"
#include "tests/zri/support/layoutfixture.h"

class ListFixture : public LayoutFixture {
protected:
    static constexpr const char* Headers = R"(<headers showinrow.attrname="name">
        <Name attrname="name"/><Kind attrname="kind"/><Secret attrname="secret" hidden="1"/><Note attrname="note"/>
    </headers>)";

    // The window is 450 x 320: with header and status bar it shows ten rows of one line.
    void LoadList(const std::string& properties, const std::string& nodes, const std::string& type = "listview")
    {
        Load(R"(<layout background_rect="0,0,450,320"><view rect="0,0,450,320" active="1" control.type=")" + type +
             R"("><control.props )" + properties + ">" + nodes + R"(</control.props>
                 <header_show_context_menu action="show_menu_headers"/>
                 <list_item_delete action="DeleteItem"/>
             </view></layout>)");
    }

    // Row n is named 1000 + n; its kind is "b" and "a" in turn.
    static std::string Rows(int count)
    {
        std::string rows;
        for (int row = 0; row < count; ++row)
            rows += "<r" + std::to_string(row) + " name='" + std::to_string(1000 + row) + "' kind='" + "ba"[row % 2] +
                    "'/>";
        return Headers + ("<data_root>" + rows + "</data_root>");
    }

    ZRILibrary::CZriListViewBase& View() const { return ControlAt<ZRILibrary::CZriListViewBase>(L"view"); }
    ZRILibrary::CZriListCtrl& List() const { return View().ListControl(); }

    // Unlike RowItem, this finds only what the list has made by itself.
    ZRILibrary::ItemPtr ShownRow(int row) const
    {
        return List().get_items()->find_by_name(row == List().ExpandedIndex() ? L"expanded_row"
                                                                              : L"row" + std::to_wstring(row));
    }
    std::wstring Text(int row, int column = 0) const
    {
        const ZRILibrary::ItemPtr item = ShownRow(row);
        if (!item)
            return L"(no item)";
        const ZRILibrary::ItemPtr group = item->find_child(L"rowitems");
        const std::wstring path =
            group && group->is_visible() ? L"rowtext" : L"cell" + std::to_wstring(column) + L"/celltext";
        return item->children->find_by_path(path)->props.text;
    }
    std::wstring ItemCount() const { return View().StatusBar().find_item_by_path(L"itemcount")->props.text; }

    POINT MiddleIn(const ZRILibrary::ZriControlBase& control, const RECT& rect) const
    {
        return FromClient(control.get_hwnd(),
                          {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2 - control.get_scroll_offset().y});
    }
    POINT OnRow(int row) const { return MiddleIn(List(), ZRILibrary::resized_rect(List().RowRect(row), {10, 10})); }
    POINT InRow(int row, const std::wstring& name) const
    {
        return MiddleIn(List(), ShownRow(row)->find_child(name)->rect());
    }
    ZRILibrary::ItemPtr HeaderItem(int column, const std::wstring& name) const
    {
        return View().HeaderControl().find_item_by_path(L"header" + std::to_wstring(column) + L"/" + name, false);
    }
    POINT InHeader(int column, const std::wstring& name = L"caption") const
    {
        return MiddleIn(View().HeaderControl(), HeaderItem(column, name)->rect());
    }
    void ChooseFromMenu(int column, const std::wstring& entry)
    {
        Click(InHeader(column), Button::Right);
        Click(entry);
    }
};
