#include "common/zri/graphics/gdi_scopes.h"

#include <utility>

namespace ZRILibrary {

namespace {

// An elliptic region costs time and memory for each row. One that is higher than any screen is taken as its rectangle.
constexpr LONG HighestEllipse = 16384;

} // namespace

ClientDc::~ClientDc()
{
    if (m_dc)
        ReleaseDC(m_window, m_dc);
}

SelectedObject::~SelectedObject()
{
    if (m_previous)
        SelectObject(m_dc, m_previous);
}

SavedDcState::SavedDcState(SavedDcState&& other) noexcept : m_dc(other.m_dc), m_index(std::exchange(other.m_index, 0))
{
}

SavedDcState::~SavedDcState()
{
    if (m_index != 0)
        RestoreDC(m_dc, m_index);
}

void select_ellipse_clip(HDC dc, const RECT& rect, int mode)
{
    POINT origin{}; // regions are in device coordinates
    GetViewportOrgEx(dc, &origin);
    const auto create = rect.bottom - rect.top > HighestEllipse ? CreateRectRgn : CreateEllipticRgn;
    const GdiObjectPtr region(
        create(rect.left + origin.x, rect.top + origin.y, rect.right + origin.x, rect.bottom + origin.y));
    ExtSelectClipRgn(dc, region.get(), mode);
}

ClipScope::ClipScope(HDC dc, const RECT& rect, bool ellipse) : m_saved(dc)
{
    if (ellipse)
        select_ellipse_clip(dc, rect, RGN_AND);
    else
        IntersectClipRect(dc, rect.left, rect.top, rect.right, rect.bottom);
}

} // namespace ZRILibrary
