#pragma once
// Arithmetic on rectangles. In a layout, a width or height of -1 means "not set": the layout decides it.

#include "platform/windowtypes.h"

#include <algorithm>

namespace ZRILibrary {

constexpr LONG unset_size = -1;

// No layout places an edge further from the origin, so a few coordinates can be added without overflow.
constexpr LONG coordinate_limit = 1 << 28;

constexpr LONG limit_coordinate(int64_t value)
{
    return LONG(std::clamp<int64_t>(value, -coordinate_limit, coordinate_limit));
}

// Rounds towards zero.
constexpr LONG truncate_coordinate(double value)
{
    return LONG(std::clamp<double>(value, -coordinate_limit, coordinate_limit));
}

constexpr LONG rect_width(const RECT& rect)
{
    return rect.right - rect.left;
}

constexpr LONG rect_height(const RECT& rect)
{
    return rect.bottom - rect.top;
}

constexpr SIZE rect_size(const RECT& rect)
{
    return {rect_width(rect), rect_height(rect)};
}

constexpr RECT rect_at(POINT corner, SIZE size)
{
    return {limit_coordinate(corner.x), limit_coordinate(corner.y), limit_coordinate(int64_t(corner.x) + size.cx),
            limit_coordinate(int64_t(corner.y) + size.cy)};
}

constexpr RECT resized_rect(const RECT& rect, SIZE size)
{
    return rect_at({rect.left, rect.top}, size);
}

constexpr RECT shifted_rect(const RECT& rect, int64_t dx, int64_t dy)
{
    return {limit_coordinate(rect.left + dx), limit_coordinate(rect.top + dy), limit_coordinate(rect.right + dx),
            limit_coordinate(rect.bottom + dy)};
}

// `margins` holds the distance for each of the four sides.
constexpr RECT inflated_rect(const RECT& rect, const RECT& margins)
{
    return {rect.left - margins.left, rect.top - margins.top, rect.right + margins.right, rect.bottom + margins.bottom};
}

constexpr RECT deflated_rect(const RECT& rect, const RECT& margins)
{
    return {rect.left + margins.left, rect.top + margins.top, rect.right - margins.right, rect.bottom - margins.bottom};
}

constexpr bool is_valid_layout_size(LONG size)
{
    return size > 0;
}

// A negative width or height becomes 0.
constexpr RECT normalize_layout_rect(const RECT& rect)
{
    return {rect.left, rect.top, std::max(rect.left, rect.right), std::max(rect.top, rect.bottom)};
}

// The smallest rectangle around both. An `extent` of all zeros holds nothing yet; an unset size counts as 0.
constexpr RECT union_layout_rect(const RECT& extent, RECT rect)
{
    if (rect_width(rect) == unset_size)
        rect.right = rect.left;
    if (rect_height(rect) == unset_size)
        rect.bottom = rect.top;
    if (!(extent.left | extent.top | extent.right | extent.bottom))
        return rect;
    return {std::min(extent.left, rect.left), std::min(extent.top, rect.top), std::max(extent.right, rect.right),
            std::max(extent.bottom, rect.bottom)};
}

// A limit of 0 is no limit, and the maximum wins over the minimum. An unset size stays unset.
constexpr RECT clamp_layout_size(const RECT& rect, SIZE min, SIZE max)
{
    const auto clamp = [](LONG size, LONG least, LONG most) {
        if (size == unset_size)
            return size;
        if (least > 0)
            size = std::max(size, least);
        return most > 0 ? std::min(size, most) : size;
    };
    return resized_rect(rect, {clamp(rect_width(rect), min.cx, max.cx), clamp(rect_height(rect), min.cy, max.cy)});
}

} // namespace ZRILibrary
