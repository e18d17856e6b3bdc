#pragma once
// Puts items against the sides of the container. The sides that an item does not name come from the area that the
// items before it have left free.

#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

class DockLayout final : public Layout {
public:
    LayoutKind type() const override { return LayoutKind::dock; }
    LayoutPtr clone() const override { return std::make_shared<DockLayout>(*this); }
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
};

} // namespace ZRILibrary
