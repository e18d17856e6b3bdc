// Drawings (EMF and WMF) at several sizes. They are sharp at each.

#include "tests/gallery/gallery.h"

namespace {

const GalleryPage page{L"Pictures", R"(
<first template="\caption" value="At their own size, and stretched to their item"/>
<natural size="-1,220" layout.type="row" layout.spacing="12">
    <drawing template="\drawing" size="320,220"/>
    <stretched template="\drawing" size="100,220" scale="1"/>
    <small template="\drawing" size="64,44" scale="1"/>
</natural>
<second template="\caption" value="Translucent, cut at the item, and a WMF picture"/>
<others size="-1,180" layout.type="row" layout.spacing="12">
    <faded template="\drawing" size="260,180" scale="1" transparency="110"/>
    <cut template="\drawing" size="120,120" clip="1"/>
    <other template="\drawing" size="160,110" image="drawing.wmf" scale="1"/>
</others>)",
                       R"(
<drawing class="picture" image="drawing.emf"/>)"};

} // namespace
