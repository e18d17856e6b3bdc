#include "tests/gallery/gallery.h"

namespace {

// A framed control of 200 lines and an edit.
std::string View(const std::string& name, const std::string& type, const std::string& lineWidth)
{
    std::string view = "<" + name + R"( class="frame" color="#7B94A8" size="-1,-1" layout.margins="1,1,1,1">
        <view size="-1,-1" clip="1" layout.type="column" layout.spacing="0" control.type=")" +
                       type + R"("><control.props scrollbars="1" window_style_flags="WS_CHILD,WS_VISIBLE"/>)";
    view += R"(<edit control.type="edit" active="1" margins="8,0,8,0" size="-1,32">
                   <control.props placeholder_text="An edit scrolls too"/></edit>)";
    for (int number = 1; number <= 200; ++number) {
        const std::string text = std::to_string(number);
        view += "<line" + text + R"( template="\text" margins="8,0,0,0" size=")" + lineWidth + R"(,22" value="Line )" +
                text + R"( of a list that is longer than its view"/>)";
    }
    return view + "</view></" + name + ">";
}

std::string Views(const std::string& type)
{
    return "<" + type + R"( size="-1,-1" layout.type="row">)" + View("tall", type, "-1") + View("wide", type, "600") +
           "</" + type + ">";
}

const GalleryPage page{L"Scrolling",
                       R"(<first template="\caption" value="Windowless controls"/>)" + Views("zri_control") +
                           R"(<second template="\caption" value="Child windows"/>)" + Views("zri_child_window") + R"(
<third template="\caption" value="A scroll bar on its own"/>
<bar control.type="scrollbar" size="-1,12">
    <control.props orientation="horizontal" content_size="1000" page_size="200" scroll_pos="300"/>
</bar>)"};

} // namespace
