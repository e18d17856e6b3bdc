#include "common/zri/controls/video/zrivideo.h"
#include "common/zri/zri_signals_batch.h"
#include "tests/gallery/gallery.h"

namespace {

std::string Line(const std::string& name, const std::string& style, const std::string& left, const std::string& right)
{
    return "<" + name + R"( size="-1,24" layout.type="row" layout.margins="8,0,8,0"><left template=")" + style +
           R"(" value=")" + left + R"("/><right template=")" + style + R"(" size="90,22" value=")" + right +
           R"("/></)" + name + ">";
}

std::string Table(const std::string& type, const std::string& bodyType)
{
    std::string lines;
    for (int number = 1; number <= 12; ++number) {
        const std::string text = std::to_string(number);
        lines += Line("line" + text, "\\text", "Fragment " + text, std::to_string(40 + number * 7) + " MB");
    }
    return "<" + type +
           R"( template="\box"><host size="-1,-1" layout.type="column" layout.spacing="0" control.type=")" + type +
           R"("><header control.type="tableheader" class="shape" color="#D6E5F0" size="-1,24"
                layout.type="row" layout.margins="0,0,12,0">)" +
           Line("titles", "\\caption", "Name", "Size") +
           R"(</header><table_body size="-1,-1" clip="1" layout.type="column" layout.spacing="0" control.type=")" +
           bodyType + R"("><control.props scrollbars="1"/>)" + lines + "</table_body></host></" + type + ">";
}

void ConnectFullScreen(ZRILibrary::ZriRootWindowBaseImpl& window)
{
    auto& player = dynamic_cast<ZRILibrary::CZriVideoPlayer&>(*window.get_item_control(L"player"));
    const ZRILibrary::ItemPtr button = window.find_item_by_path(L"full_screen");
    ZRILibrary::connect_signal(button.get(), L"onclick", &player.full_screen(), L"Show");
}

const GalleryPage page{L"Tables, web, video",
                       R"(
<first template="\caption" value="A table view and a table show the items of their layouts"/>
<tables size="-1,-1" layout.type="row" layout.spacing="16">)" +
                           Table("tableview", "virtual_list") + Table("table", "zri_control") + R"(</tables>
<second template="\caption" value="So do the web view and the video player"/>
<media size="-1,-1" layout.type="row" layout.spacing="16">
    <web template="\box">
        <view control.type="web_view" size="-1,-1"><note template="\note" value="There is no browser engine"/></view>
    </web>
    <film template="\box">
        <player control.type="videoplayer" size="-1,-1" layout.type="column" layout.spacing="0">
            <picture control.type="video" class="shape" color="#1B2733" size="-1,-1">
                <note template="\note" color="#FFFFFF" value="There is no video decoder"/>
            </picture>
            <seek control.type="slider" size="-1,28" margins="8,0,8,0">
                <control.props orientation="horizontal" show_buttons="0" show_dial="0" max_value="100" value="30"/>
            </seek>
        </player>
    </film>
</media>
<full_screen template="\button" value="Full screen"/>)",
                       R"(
<box class="frame" color="#7B94A8" size="-1,-1" layout.type="row" layout.margins="1,1,1,1"/>
<note template="\text" size="-1,-1" text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER"/>)",
                       ConnectFullScreen};

} // namespace
