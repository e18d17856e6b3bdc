#include "tests/gallery/gallery.h"

namespace {

const GalleryPage sliders{L"Sliders and progress", R"(
<first template="\caption" value="A slider that drives a progress bar"/>
<volume control.type="slider" size="-1,26" active="1" focus_margin="2">
    <control.props orientation="horizontal" show_dial="0" max_value="100"/>
</volume>
<status size="-1,22" layout.type="row" layout.margins="3,0,3,0">
    <progress control.type="progressbar" size="-1,10" alignment="vcenter"><control.props max_value="100"/></progress>
    <percent template="\text" size="48,22" text_options="DT_SINGLELINE,DT_VCENTER,DT_RIGHT"/>
</status>
<second template="\caption" value="With notches and buttons, and disabled"/>
<notched control.type="slider" size="-1,42" active="1" focus_margin="2">
    <control.props orientation="horizontal" show_buttons="1" max_value="100" notch_step="10" value="70"/>
</notched>
<disabled control.type="slider" size="-1,42" disable="1">
    <control.props orientation="horizontal" min_value="3" max_value="22" notch_step="5" value="10"/>
</disabled>
<third template="\caption" value="Vertical"/>
<upright size="-1,220" layout.type="row" layout.spacing="40">
    <plain control.type="slider" size="26,-1" active="1"><control.props show_dial="0" value="40"/></plain>
    <full control.type="slider" size="42,-1" active="1"><control.props show_buttons="1" max_value="8" value="5"/></full>
    <rest/>
</upright>)",
                          R"(<connections>
    <int_value_changed source="volume" target="progress" action="SetValue"/>
    <string_value_changed source="progress" target="main_window" action="target_item_set_string_value"/>
</connections>)",
                          [](ZRILibrary::ZriRootWindowBaseImpl& window) {
                              window.set_slot_target_item(L"percent");
                              window.get_item_control(L"volume")->SetIntValue(35);
                          }};

std::string Field(const std::string& name, const std::string& label, const std::string& control)
{
    return "<" + name + R"( size="-1,30" layout.type="row"><label template="\text" size="160,-1" value=")" + label +
           R"("/>)" + control + "<rest/></" + name + ">";
}

std::string Spin(const std::string& properties)
{
    return R"(<box class="frame" color="#7B94A8" size="130,30" layout.margins="2,3,2,3">
                  <spin control.type="spin_edit"><control.props )" +
           properties + "/></spin></box>";
}

std::string Picker(const std::string& properties)
{
    return R"(<picker control.type="datetime_picker" size="260,30" active="1"><control.props )" + properties +
           "/></picker>";
}

const GalleryPage fields{
    L"Numbers and dates",
    R"(<first template="\caption" value="Spin edits"/>)" + Field("count", "Steps of 1", Spin(R"(value="41")")) +
        Field("size", "Steps of 10, up to 100", Spin(R"(step="10" min_value="0" max_value="100")")) +
        R"(<second template="\caption" value="Date and time pickers"/>)" +
        Field("date", "Date", Picker(R"(style_flags="DTS_LONGDATEFORMAT")")) +
        Field("time", "Time", Picker(R"(style_flags="DTS_TIMEFORMAT")")) +
        Field("optional", "Optional", Picker(R"(style_flags="DTS_SHOWNONE" format="yyyy-MM-dd")")) + "<rest/>"};

} // namespace
