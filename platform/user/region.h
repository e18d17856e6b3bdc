#pragma once
// A set of pixels, stored as non-overlapping rectangles. It is meant for update regions, which have few rectangles; a
// region with too many is replaced by its bounding box.

#include "platform/windowtypes.h"

#include <vector>

class Region {
public:
    Region() = default;
    explicit Region(const RECT& rect) { Add(rect); }

    void Add(const RECT& rect);
    void Subtract(const RECT& rect);
    void Intersect(const RECT& rect);
    void Clear() { m_rects.clear(); }

    bool IsEmpty() const { return m_rects.empty(); }
    RECT Bounds() const;
    const std::vector<RECT>& Rects() const { return m_rects; }

private:
    std::vector<RECT> m_rects;
};
