// A page for each kind of layout.

#include "tests/gallery/gallery.h"

namespace {

// A tile shows its "value"; a panel is a container.
constexpr char Templates[] = R"(
<tile template="\text" class="frame,text" color="#095A96" font_name="Segoe UI" font_size="9"
      text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER,DT_END_ELLIPSIS"/>
<panel class="shape" color="#EEF3F7"/>)";

std::string Tiles(int count, const char* size)
{
    std::string tiles;
    for (int number = 1; number <= count; ++number) {
        const std::string text = std::to_string(number);
        tiles += "<tile" + text + R"( template="\tile" size=")" + size + R"(" value=")" + text + R"("/>)";
    }
    return tiles;
}

const GalleryPage resize{L"Layout: resize rules", R"(
<first template="\caption" value="As designed"/>
<designed template="\panel" size="330,140" items="\rules"/>
<second template="\caption" value="The same items in a container that has grown"/>
<grown template="\panel" size="-1,-1" items="\rules"/>)",
                         Templates + std::string(R"(
<rules background_rect="0,0,330,140">
    <a template="\tile" rect="8,8,228,28" resizedata="SizeX" value="SizeX"/>
    <b template="\tile" rect="244,8,78,28" resizedata="MoveX" value="MoveX"/>
    <c template="\tile" rect="8,44,314,52" resizedata="SizeX,SizeY" value="SizeX, SizeY"/>
    <d template="\tile" rect="90,104,150,28" resizedata="MoveX%50,MoveY" value="MoveX%50, MoveY"/>
</rules>)")};

const GalleryPage align{L"Layout: align", R"(
<panel template="\panel" size="-1,-1" layout.margins="8,8,8,8">
    <a template="\tile" size="120,40" alignment="left,top" value="left, top"/>
    <b template="\tile" size="120,40" alignment="hcenter,top" value="hcenter, top"/>
    <c template="\tile" size="120,40" alignment="right,top" value="right, top"/>
    <d template="\tile" size="120,40" alignment="left,vcenter" value="left, vcenter"/>
    <e template="\tile" size="120,40" alignment="center" value="center"/>
    <f template="\tile" size="120,40" alignment="right,vcenter" value="right, vcenter"/>
    <g template="\tile" size="-1,40" alignment="bottom" margins="40,0,40,0" value="bottom, no width, margins of 40"/>
</panel>)",
                        Templates};

const GalleryPage rows{L"Layout: row, column", R"(
<first template="\caption" value="A row: items without a width share the rest"/>
<shared template="\panel" size="-1,56" layout.type="row" layout.margins="8,8,8,8">
    <a template="\tile" size="100,-1" value="100"/>
    <b template="\tile" size="-1,-1" value="stretch 1"/>
    <c template="\tile" size="-1,-1" layout.item.hstretch="2" value="stretch 2"/>
    <d template="\tile" size="-1,-1" max_width="90" value="at most 90"/>
</shared>
<second template="\caption" value="A column: wrapped text takes the height that it needs"/>
<wrapped template="\panel" size="330,-1" layout.type="column" layout.margins="8,8,8,8">
    <a template="\tile" size="-1,32" value="32"/>
    <b template="\text" size="-1,0" calc_height="1" text_options="DT_WORDBREAK"
       value="The column is sized first. Then this text is broken into lines of that width, and its row becomes as high as the lines."/>
    <c template="\tile" size="-1,-1" value="the rest"/>
    <d template="\tile" size="120,32" alignment="right" value="right"/>
</wrapped>)",
                       Templates};

const GalleryPage grid{L"Layout: grid", R"(
<panel template="\panel" size="-1,-1" layout.type="grid" layout.cols="3" layout.col_stretch="1,2,1"
       layout.margins="8,8,8,8">
    <a template="\tile" size="-1,40" layout.item.col_span="3" value="three columns"/>
    <b template="\tile" size="-1,-1" layout.item.row_span="2" value="two rows"/>
    <c template="\tile" size="-1,-1" value="stretch 2"/>
    <d template="\tile" size="-1,-1" value="stretch 1"/>
    <e template="\tile" size="-1,-1" layout.item.col_span="2" value="two columns"/>
    <f template="\tile" size="-1,40" value="40 high"/>
    <g template="\tile" size="-1,24" alignment="vcenter" value="vcenter"/>
    <h template="\tile" size="-1,24" alignment="bottom" value="bottom"/>
</panel>)",
                       Templates};

const GalleryPage dock{L"Layout: dock", R"(
<panel size="-1,-1" layout.type="dock">
    <a template="\tile" size="-1,48" alignment="top" value="1: top"/>
    <b template="\tile" size="-1,32" alignment="bottom" value="2: bottom"/>
    <c template="\tile" size="140,-1" alignment="left" value="3: left"/>
    <d template="\tile" size="100,-1" alignment="right" value="4: right"/>
    <e template="\tile" size="-1,-1" value="5: what is left"/>
</panel>)",
                       Templates};

const GalleryPage flow{L"Layout: flow",
                       R"(
<first template="\caption" value="Left to right"/>
<sideways template="\panel" size="-1,152" layout.type="flow" layout.direction="left_to_right" layout.margins="8,8,8,8">)" +
                           Tiles(14, "100,40") + R"(</sideways>
<second template="\caption" value="Top to bottom"/>
<down template="\panel" size="-1,248" layout.type="flow" layout.margins="8,8,8,8">)" +
                           Tiles(14, "100,40") + "</down>",
                       Templates};

} // namespace
