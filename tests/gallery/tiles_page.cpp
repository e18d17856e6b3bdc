#include "tests/gallery/gallery.h"

namespace {

const GalleryPage page{L"Tile board", R"(
<hint template="\caption" value="Drag tiles onto the board, and move them there"/>
<palette size="-1,86" layout.type="row">
    <small template="\tile" size="40,40" onload.label.value="1"/>
    <wide template="\tile" size="132,40" color="#095A96" onload.label.value="3 x 1"/>
    <large template="\tile" size="86,86" color="#4A6175" onload.label.value="2 x 2"/>
    <rest/>
</palette>
<box class="frame" color="#7B94A8" size="-1,-1" layout.margins="1,1,1,1">
    <board control.type="tile_board" layout.margins="6,6,6,6">
        <control.props window_style_flags="WS_VISIBLE" window_style_flags_ex="WS_EX_ACCEPTFILES">
            <config cell_size="40,40" spacing="6" draw_grid="1" grid_color="#EEF3F7"/>
        </control.props>
    </board>
</box>)",
                       R"(
<tile class="shape" color="#0C70B8" drag="copy,move">
    <label template="\text" size="-1,-1" color="#FFFFFF" text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER"/>
</tile>)"};

} // namespace
