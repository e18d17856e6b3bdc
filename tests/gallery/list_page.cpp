// Flat and grouped lists. Delete removes the current row; the right button on a caption opens the header's menu.

#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/controls/zrilistview/zrilistview.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/text.h"
#include "tests/gallery/gallery.h"

namespace {

using namespace ZRILibrary;

struct Package {
    std::string name;
    std::string size;
    std::string summary;
};

const Package Packages[] = {
    {"Virtual Appliance", "4.2 GB", "Ready to import into a hypervisor"},
    {"On-Premises Deployment", "6.8 GB", "Installs on your own servers"},
    {"Monitoring Agent", "0.3 GB", "Reports the health of each host"},
    {"Backup Gateway", "1.1 GB", "Copies snapshots to a second site"},
    {"Management Console", "0.9 GB", "Administers all sites from one place"},
    {"Language Pack", "0.1 GB", "Translations for the console"},
    {"Recovery Image", "2.5 GB", "Starts a host whose system disk has failed"},
};

std::string PackageRow(size_t number)
{
    const Package& package = Packages[number % std::size(Packages)];
    const size_t age = number / std::size(Packages);
    const bool failed = number % 9 == 4;
    const std::string status = failed            ? "status='Failed' status_imgname='error.png'"
                               : number % 3 == 0 ? "status='Downloaded' status_imgname='done.png'"
                                                 : "status='Available'";
    const std::string released =
        Utf8FromWide(FormatText(L"%d-%02d-%02d", int(2026 - age / 4), int(11 - age % 4 * 3), int(1 + number * 5 % 28)));
    return "<package" + std::to_string(number) + " name='" + package.name + "' version='" +
           std::to_string(9 - age / 4) + "." + std::to_string(3 - age % 4) + "' size='" + package.size +
           "' released='" + released + "' summary='" + package.summary + "' " + status + "/>";
}

std::string PackageRows(size_t first, size_t count)
{
    std::string rows;
    for (size_t number = first; number < first + count; ++number)
        rows += PackageRow(number);
    return rows;
}

std::string View(const std::string& name, const std::string& type, const std::string& properties,
                 const std::string& secondLine, const std::string& rows)
{
    return "<" + name + R"(_frame class="frame" color="#7B94A8" size="-1,-1" layout.margins="1,1,1,1">
        <)" +
           name + R"( size="-1,-1" active="1" control.type=")" + type + R"(">
            <control.props )" +
           properties + R"(>
                <rows><first cell_sizex="46,8,8,17,21"/>)" +
           secondLine + R"(</rows>
                <headers showinrow.attrname="title">
                    <Package attrname="name"/><Version attrname="version"/><Size attrname="size"/>
                    <Released attrname="released"/><Status attrname="status" showimg="1"/>
                    <Summary attrname="summary" hidden=")" +
           (secondLine.empty() ? "1" : "0") + R"("/>
                </headers>
                <data_root>)" +
           rows + R"(</data_root>
            </control.props>
            <header_show_context_menu action="show_menu_headers"/>
            <list_item_delete action="DeleteItem"/>
        </)" +
           name + "></" + name + "_frame>";
}

// What an expanded row shows is up to the owner of the list.
void DescribeExpandedRow(ZriControlBase* window)
{
    const auto& view = dynamic_cast<CZriListViewBase&>(*window->get_item_control(L"expanding"));
    CZriListCtrl& list = view.ListControl();
    if (const ItemPtr row = list.ExpandedRowItem()) {
        const HVNodePtr node = view.DataProvider().GetDataNodeByRowIndex(list.ExpandedIndex());
        list.set_item_text(row->find_child(L"detailstext"),
                           node.GetStringAttribute(L"name") + L" " + node.GetStringAttribute(L"version") +
                               L" was released on " + node.GetStringAttribute(L"released") + L".\nThe download needs " +
                               node.GetStringAttribute(L"size") + L" of free space, and can be paused at any time.");
        list.invalidate();
    }
}

const ClassSlots<GalleryWindow> slots{L"GalleryWindow", make_slot<&DescribeExpandedRow>(L"DescribeExpandedRow")};

std::string Group(const std::string& name, const std::string& title, const std::string& rows)
{
    return "<" + name + " showinrow='1' title='" + title + "'>" + rows + "</" + name + ">";
}

const GalleryPage flatPage{L"List",
                           View("packages", "listview",
                                R"(styles="NOEXPAND" multiselect="1" sort.attrname="released" sort.descending="1")", "",
                                PackageRows(0, 200))};

const GalleryPage expandingPage{
    L"List, expanding",
    View("expanding", "listview", R"(styles="NOSTATUSBAR")", "<second cell_count='1'/>", PackageRows(0, 21)), "",
    [](ZriRootWindowBaseImpl& window) {
        connect_signal(window.get_item_control(L"expanding").get(), L"list_item_selection_changed", &window,
                       L"DescribeExpandedRow");
    }};

// The library's templates with wider cells.
const LayoutFile& WideTemplates()
{
    static const LayoutFile file(ExpandShortLayout(R"(
<templates>
    <setTemplate_Header template="file://listview.xml/templates/setTemplate_Header"/>
    <setTemplate_Row1Line template="file://listview.xml/templates/setTemplate_Row1Line"/>
    <setTemplate_Row1CellItem rect="0,0,220,25">
        <icon class="picture" image="empty.png" rect="3,10,8,8" scale="1"/>
        <celltext template="file://listview.xml/cell_text" rect="18,6,198,18"/>
    </setTemplate_Row1CellItem>
</templates>)"));
    return file;
}

const GalleryPage widePage{L"List, wide", View("wide", "listview",
                                               "styles='NOEXPAND' xml='" + Utf8FromWide(WideTemplates().Path()) + "'",
                                               "", PackageRows(0, 60))};

const GalleryPage groupedPage{L"List, grouped", View("groups", "grouplistview", R"(styles="NOEXPAND")", "",
                                                     Group("current", "Current release", PackageRows(0, 7)) +
                                                         Group("previous", "Previous release", PackageRows(7, 5)) +
                                                         Group("older", "Older releases", PackageRows(14, 14)))};

} // namespace
