// Popups below an item, and a context menu. Each entry writes its label into the page and closes its popup.

#include "tests/gallery/gallery.h"

namespace {

std::string Entry(const std::string& label)
{
    return "<entry n='" + label + R"(' template='\menu_entry' onload.label.value=')" + label +
           "'><onclick t='action'>" + "<choose n='choose_" + label +
           "' action='item_set_string_value' target='parent'>" +
           "<params t='string,string' value='[choice|Chosen: " + label + "]'/></choose>" +
           "<popup_accept t='action'/></onclick></entry>";
}

std::string Menu()
{
    return R"(<menu control.type="zri_popup_window" size="180,92">
                  <border class="frame" color="#7B94A8" size="-1,-1" layout.type="column" layout.spacing="0"
                          layout.margins="1,4,1,4" arrow_keys_container="1">)" +
           Entry("Open") + Entry("Rename") + Entry("Remove") + R"(</border></menu>
           <menu_entry size="-1,28" active="1">
               <label template="\text" size="-1,-1" margins="12,0,0,0"/>
               <onhover class="shape" color="#DEF1FF"/>
           </menu_entry>)";
}

std::string PopupButton(const std::string& name, const std::string& label, const std::string& popupAttributes)
{
    return "<" + name + R"( template="\button" size="260,32" value=")" + label + R"(">
            <onclick action="item_show_popup"><params t="string,item" value=")" +
           name + R"("><item template="\menu" )" + popupAttributes + "/></params></onclick></" + name + ">";
}

const GalleryPage page{L"Popups",
                       R"(<below template="\caption" value="Below an item"/>)" +
                           PopupButton("left", "At its left edge", "") +
                           PopupButton("right", "At its right edge", R"(alignment="right")") +
                           PopupButton("wide", "With its width", R"(alignment="left,right")") +
                           R"(<context template="\caption" value="Context menu"/>
           <area template="\text" class="frame,text" size="-1,140" color="#7B94A8" active="1"
                 text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER" value="Click with the right button">
               <oncontextmenu action="show_context_menu"><params t="item" template="\menu"/></oncontextmenu>
           </area>
           <choice template="\text" value="Nothing chosen"/>)",
                       Menu()};

} // namespace
