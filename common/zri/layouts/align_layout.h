#pragma once
// Pins each item to sides of the container, centres it or stretches it, as its alignment says. Items do not affect each
// other. Hidden items are placed too.

#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

class AlignLayout final : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::align; }
    LayoutPtr clone() const override { return std::make_shared<AlignLayout>(*this); }
    void prepare_items(LayoutItems items) const override { stretch_unsized_items(items); }
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
};

// Aligns one record in an area; a grid does so in each cell.
void align_item(LayoutItem& item, const RECT& area);

} // namespace ZRILibrary
