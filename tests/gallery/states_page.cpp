// The looks of items: hovered, pressed and disabled, alone and in a radio group.

#include "tests/gallery/gallery.h"

namespace {

const GalleryPage page{L"Item states", R"(
    <toggles template="\caption" value="Toggles"/>
    <off template="\check" onload.label.value="Not pressed"/>
    <on template="\check" onload.label.value="Pressed" pressed="1"/>
    <locked template="\check" onload.label.value="Pressed and disabled" pressed="1" disable="1"/>
    <group template="\caption" value="A radio group"/>
    <first template="\radio" onload.label.value="First" pressed="1"/>
    <second template="\radio" onload.label.value="Second"/>
    <third template="\radio" onload.label.value="Third, disabled" disable="1"/>)",
                       R"(
    <check size="-1,30" layout.type="row" layout.spacing="10" layout.margins="8,0,8,0">
        <mark class="picture" image="check_off.png" size="16,16" alignment="vcenter"/>
        <label template="\label"/>
        <onhover class="shape" color="#DEF1FF"/>
        <onclick><mark image="check_on.png"/></onclick>
        <ondisable><mark transparency="110"/><label color="#65707A"/></ondisable>
    </check>
    <radio size="-1,30" groupid="1" layout.type="row" layout.spacing="10" layout.margins="8,0,8,0">
        <ring class="frame" ellipse="1" color="#7B94A8" size="16,16" alignment="vcenter">
            <dot class="set" ellipse="1" size="8,8" alignment="center"/>
        </ring>
        <label template="\label"/>
        <onhover class="shape" color="#DEF1FF"/>
        <onclick>
            <ring color="#0C70B8"><dot class="shape" color="#0C70B8" copy_options="class,color,empty"/></ring>
        </onclick>
        <ondisable><ring transparency="110"/><label color="#65707A"/></ondisable>
    </radio>
    <label class="text" size="-1,-1" color="#1B2733" font_name="Segoe UI" font_size="11"
           text_options="DT_SINGLELINE,DT_VCENTER"/>)"};

} // namespace
