#include "tests/gallery/gallery.h"

namespace {

const GalleryPage page{L"Splitter and item view", R"(
<first template="\caption" value="Drag a handle; a pane without a minimum can be closed and opened again"/>
<outer control.type="splitter" size="-1,320" layout.type="row" layout.spacing="0">
    <side template="\pane" size="180,-1" splitter.item.min_size="140" onload.label.value="At least 140 wide"/>
    <splitter_handle template="\handle" size="6,-1"/>
    <inner control.type="splitter" layout.type="column" layout.spacing="0">
        <control.props orientation="vertical"/>
        <upper template="\pane" onload.label.value="Upper pane"/>
        <splitter_handle template="\handle" size="-1,6"/>
        <middle template="\pane" splitter.item.min_size="40" onload.label.value="At least 40 high"/>
        <splitter_handle_2 template="\handle" size="-1,6"/>
        <lower template="\pane" size="-1,110" onload.label.value="Lower pane"/>
    </inner>
</outer>
<second template="\caption" value="A single item view"/>
<view control.type="single_item_view" size="-1,70" layout.type="row">
    <control.props state="1"/>
    <first_item template="\pane" onload.label.value="The first item"/>
    <second_item template="\pane" color="#DEF1FF" onload.label.value="The second item"/>
</view>
<choices size="-1,32" layout.type="row">
    <one template="\button" value="First"><onclick action="set_state" target="view">
        <params t="int,int" value="1,0"/></onclick></one>
    <two template="\button" value="Second"><onclick action="set_state" target="view">
        <params t="int,int" value="2,0"/></onclick></two>
    <both template="\button" value="Both"><onclick action="set_state" target="view">
        <params t="int,int" value="3,0"/></onclick></both>
</choices>)",
                       R"(
<handle class="shape" color="#C3DBEA" onhover.color="#0C70B8"/>
<pane class="shape" color="#EEF3F7" clip="1">
    <label template="\text" size="-1,-1" text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER,DT_END_ELLIPSIS"/>
</pane>)"};

} // namespace
