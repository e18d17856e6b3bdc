#pragma once
// One direction of the plane, so that a rule is written once for both.
//
//     for (const LayoutAxis& axis : {horizontal_axis, vertical_axis})
//         axis.move_to(rect, area.*axis.end - axis.length(rect)); // into the bottom right corner

#include "common/zri/layouts/layout_item.h"

namespace ZRILibrary {

struct LayoutAxis {
    LONG RECT::*start;
    LONG RECT::*end;
    LONG SIZE::*size;
    LONG POINT::*coordinate;
    bool LayoutItem::*calculated;
    uint16_t ZRItemLayout::*stretch;
    uint16_t start_flag;
    uint16_t end_flag;
    uint16_t center_flag;
    uint16_t fixed_flag;

    constexpr uint16_t both_sides() const { return start_flag | end_flag; }
    constexpr LONG length(const RECT& rect) const { return rect.*end - rect.*start; }
    constexpr void move_to(RECT& rect, LONG position) const
    {
        rect.*end = limit_coordinate(int64_t(position) + length(rect));
        rect.*start = limit_coordinate(position);
    }
};

inline constexpr LayoutAxis horizontal_axis{
    .start = &RECT::left,
    .end = &RECT::right,
    .size = &SIZE::cx,
    .coordinate = &POINT::x,
    .calculated = &LayoutItem::calc_width,
    .stretch = &ZRItemLayout::hstretch,
    .start_flag = layout_flag::left,
    .end_flag = layout_flag::right,
    .center_flag = layout_flag::hcenter,
    .fixed_flag = layout_flag::fixed_width,
};

inline constexpr LayoutAxis vertical_axis{
    .start = &RECT::top,
    .end = &RECT::bottom,
    .size = &SIZE::cy,
    .coordinate = &POINT::y,
    .calculated = &LayoutItem::calc_height,
    .stretch = &ZRItemLayout::vstretch,
    .start_flag = layout_flag::top,
    .end_flag = layout_flag::bottom,
    .center_flag = layout_flag::vcenter,
    .fixed_flag = layout_flag::fixed_height,
};

} // namespace ZRILibrary
