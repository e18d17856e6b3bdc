#pragma once
// A set of pixels, held as rectangles that do not overlap. Small by design: what a window has to paint again is a few
// rectangles, and a region that splinters falls back to its bounds.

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
