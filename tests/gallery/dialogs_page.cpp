// Dialogs with and without the modal backdrop, and one stacked on another.

#include "tests/gallery/gallery.h"

namespace {

constexpr char Items[] = R"(
<modal template="\button" size="260,32" value="Modal dialog">
    <onclick action="show_dialog"><params t="item" template="\dialog" control.type="zri_modal_dialog">
        <onload><message value="Drag this dialog by its edge. Esc closes it."/></onload>
    </params></onclick>
</modal>
<modeless template="\button" size="260,32" value="Dialog that is not modal">
    <onclick action="show_dialog"><params t="item" template="\dialog" control.type="zri_dialog">
        <onload><message value="A click anywhere else closes this dialog."/></onload>
    </params></onclick>
</modeless>
<stacked template="\button" size="260,32" value="Dialog on a dialog">
    <onclick action="show_dialog"><params t="item" control.type="zri_modal_dialog" size="600,340">
        <border class="frame" color="#0C70B8" size="-1,-1" layout.type="row" layout.margins="28,18,28,18">
            <spacer size="-1,-1"/>
            <more template="\button" alignment="bottom" value="One more">
                <onclick action="show_dialog"><params t="item" template="\dialog" control.type="zri_modal_dialog">
                    <onload><message value="This dialog belongs to the one behind it."/></onload>
                </params></onclick>
            </more>
            <close template="\button" alignment="bottom" value="Close"><onclick action="popup_close"/></close>
        </border>
    </params></onclick>
</stacked>)";

constexpr char Dialog[] = R"(
<dialog size="440,160">
    <border class="frame" color="#0C70B8" size="-1,-1" layout.type="column" layout.margins="28,18,28,18">
        <message template="\text" size="-1,-1"/>
        <buttons size="-1,32" layout.type="row" arrow_keys_container="1">
            <spacer size="-1,-1"/>
            <accept template="\button" size="112,32" value="OK"><onclick action="popup_accept"/></accept>
            <cancel template="\button" size="112,32" value="Cancel"><onclick action="popup_close"/></cancel>
        </buttons>
    </border>
</dialog>)";

const GalleryPage page{L"Dialogs", Items, Dialog};

} // namespace
