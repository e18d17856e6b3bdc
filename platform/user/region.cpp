#include "platform/user/region.h"

#include "platform/window.h"

#include <algorithm>

namespace {

constexpr size_t mostRects = 32;

void AddUnlessEmpty(std::vector<RECT>& rects, RECT rect)
{
    if (!IsRectEmpty(&rect))
        rects.push_back(rect);
}

} // namespace

void Region::Add(const RECT& rect)
{
    if (IsRectEmpty(&rect))
        return;
    Subtract(rect);
    m_rects.push_back(rect);
    if (m_rects.size() > mostRects)
        m_rects = {Bounds()};
}

// Each rectangle falls apart into what lies above, below, left and right of the hole.
void Region::Subtract(const RECT& hole)
{
    std::vector<RECT> rest;
    for (const RECT& rect : m_rects) {
        RECT common;
        if (!IntersectRect(&common, &rect, &hole)) {
            rest.push_back(rect);
            continue;
        }
        AddUnlessEmpty(rest, {rect.left, rect.top, rect.right, common.top});
        AddUnlessEmpty(rest, {rect.left, common.bottom, rect.right, rect.bottom});
        AddUnlessEmpty(rest, {rect.left, common.top, common.left, common.bottom});
        AddUnlessEmpty(rest, {common.right, common.top, rect.right, common.bottom});
    }
    m_rects = std::move(rest);
}

void Region::Intersect(const RECT& limit)
{
    std::erase_if(m_rects, [&limit](RECT& rect) {
        const RECT whole = rect;
        return !IntersectRect(&rect, &whole, &limit);
    });
}

RECT Region::Bounds() const
{
    RECT bounds{};
    for (const RECT& rect : m_rects) {
        const RECT before = bounds;
        UnionRect(&bounds, &before, &rect);
    }
    return bounds;
}
