#include "common/zri/controls/zritreeview/zritreeview.h"
#include "common/zri/zritem.h"
#include "platform/text.h"
#include "tests/gallery/gallery.h"

namespace {

using namespace ZRILibrary;

// The library's row, made draggable and editable.
const LayoutFile& Templates()
{
    static const LayoutFile file(ExpandShortLayout(R"(
<templates>
    <setTemplate_Row template="file://treeview.xml/templates/setTemplate_Row" drag="move" drop="add"/>
    <setTemplate_FolderRow template="\templates\setTemplate_Row" onload.celltext.font_name="Segoe UI Semibold"
                           onload.celltext.font_size="10"/>
    <celledit class="shape" color="#FFFFFF" layout.type="row" layout.margins="0,0,0,0">
        <edit template="file://edit_box.xml" focus_margin="3,4,3,4"/>
    </celledit>
</templates>)"));
    return file;
}

std::string Folder(const std::string& name, const std::string& children)
{
    return "<node t='folder' n='" + name + "' imgname='folder.png'>" + children + "</node>";
}

std::string File(const std::string& name, const std::string& picture = "done.png")
{
    return "<node n='" + name + "' imgname='" + picture + "'/>";
}

std::string Release(const std::string& version, const std::string& diskPicture = "done.png")
{
    return Folder("Version " + version, File("appliance-" + version + ".ovf") + File("system-disk.vmdk", diskPicture) +
                                            File("Release notes", "info.png"));
}

HVNodePtr Packages()
{
    std::string nightly;
    for (int build = 2140; build > 2000; --build)
        nightly += File("Build " + std::to_string(build), build % 7 ? "done.png" : "error.png");
    return ParseShortNode(
        Folder("Packages",
               Folder("Virtual appliance", Release("9.2", "warning.png") + Release("9.1") + Release("8.4")) +
                   Folder("On-premises deployment", File("server-setup.iso") + File("agent-setup.iso", "error.png")) +
                   Folder("Nightly builds", nightly) + Folder("Archive", {})));
}

std::string Tree(const std::string& name, const std::string& caption, const std::string& properties)
{
    return "<column n='" + name + R"(_column' size="-1,-1" layout.type="column" layout.spacing="8">
        <title template="\caption" value=")" +
           caption + R"("/>
        <border class="frame" color="#7B94A8" size="-1,-1" layout.type="row" layout.margins="1,1,1,1">
            <tree n=")" +
           name + R"(" control.type="treeview" size="-1,-1" active="1" focus_margin="3"><control.props )" + properties +
           "/></tree></border></column>";
}

void Prepare(ZriRootWindowBaseImpl& window)
{
    window.update_layout(true);
    const std::pair<const wchar_t*, const wchar_t*> selections[] = {
        {L"editable", L"Virtual appliance\\Version 9.2\\system-disk.vmdk"}, {L"plain", L"Nightly builds"}};
    for (const auto& [name, path] : selections) {
        const ControlPtr tree = window.get_item_control(name);
        tree->SetNodeValue(Packages());
        tree->SetStringValue(path);
    }
}

const GalleryPage page{L"Tree view",
                       R"(<trees size="-1,-1" layout.type="row" layout.spacing="16">)" +
                           Tree("editable", "Drag moves, Ctrl copies, F2 renames",
                                "styles='NOSTATUSBAR' xml='" + Utf8FromWide(Templates().Path()) + "'") +
                           Tree("plain", "With its root; one click expands", "styles='EXPANDONCLICK' show_root='1'") +
                           "</trees>",
                       {},
                       Prepare};

} // namespace
