#pragma once
// Lines items up one after another, and starts a new column or row when the container is full.

#include "common/zri/layouts/layout.h"

namespace ZRILibrary {

class FlowLayout final : public Layout {
public:
    static constexpr uint8_t top_to_bottom = 1;
    static constexpr uint8_t left_to_right = 2;
    static constexpr uint32_t wrap_items = 4;

    LayoutKind type() const override { return LayoutKind::flow; }
    LayoutPtr clone() const override { return std::make_shared<FlowLayout>(*this); }
    void read(const HVNodePtr& node) override;
    void write(HVNodePtr& node) const override;
    RECT arrange(LayoutItems items, const LayoutArea& container) const override;
    void set_spacing(uint16_t spacing) override { m_spacing = spacing; }

private:
    uint8_t m_direction = top_to_bottom; // any third value leaves all items in the container's corner
    uint16_t m_spacing = default_spacing;
    uint32_t m_options = wrap_items;
};

} // namespace ZRILibrary
