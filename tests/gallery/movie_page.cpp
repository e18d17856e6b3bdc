#include "tests/gallery/gallery.h"

namespace {

std::string Button(const std::string& slot)
{
    return "<" + slot + R"( template="\button" value=")" + slot + R"("><onclick action=")" + slot +
           R"(" target="movie"/></)" + slot + ">";
}

const GalleryPage page{L"Movie", R"(
    <title template="\caption" value="A movie and its slots"/>
    <movie control.type="movie" size="64,16">
        <left class="shape" ellipse="1" color="#0C70B8" rect="0,0,16,16"/>
        <middle class="shape" ellipse="1" color="#0C70B8" rect="24,0,16,16" framedelay="300"/>
        <right class="shape" ellipse="1" color="#0C70B8" rect="48,0,16,16" framedelay="300"/>
    </movie>
    <buttons size="-1,32" layout.type="row">)" +
                                     Button("Start") + Button("Pause") + Button("Continue") + Button("Stop") +
                                     "</buttons>"};

} // namespace
