#include "common/zri/windows/backing_window.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_image_utils.h"
#include "platform/windowpainting.h"

#include <utility>

namespace ZRILibrary {

namespace {

constexpr WindowClass BackingClass{L"ZRIBackWindow", ChildStyle};
constexpr COLORREF VeilColor = RGB(255, 255, 255);
constexpr BYTE VeilAlpha = 150;
constexpr LONG ShadowMargin = 30; // around the dialog

RECT whole_of(const CImage& image)
{
    return {0, 0, image.GetWidth(), image.GetHeight()};
}

bool same_size(const RECT& first, const RECT& second)
{
    return rect_width(first) == rect_width(second) && rect_height(first) == rect_height(second);
}

} // namespace

std::shared_ptr<ZriBackingWindow> ZriBackingWindow::create(HWND root, HWND dialog)
{
    auto backing = std::make_shared<ZriBackingWindow>();
    backing->m_root = root;
    backing->m_dialog = dialog;
    return backing->Create(BackingClass, root) ? backing : nullptr;
}

void ZriBackingWindow::set_dialog(HWND dialog)
{
    if (std::exchange(m_dialog, dialog) != dialog)
        m_dialogRect = {};
}

bool ZriBackingWindow::update(bool force)
{
    const std::shared_ptr<void> keepAlive = HoldObject();
    RECT dialogRect{};
    RECT rootArea{};
    RECT ownArea{};
    GetWindowRect(m_dialog, &dialogRect);
    GetClientRect(m_root, &rootArea);
    GetClientRect(get_hwnd(), &ownArea);
    const bool resized = !same_size(rootArea, ownArea);
    if (!force && !resized && EqualRect(&dialogRect, &m_dialogRect))
        return false;

    m_dialogRect = dialogRect;
    if (force || resized)
        capture_root();
    place_shadow(dialogRect);
    SetWindowPos(get_hwnd(), HWND_TOP, 0, 0, rootArea.right, rootArea.bottom, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    SetWindowPos(m_dialog, HWND_TOP, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_SHOWWINDOW);
    RedrawWindow(get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW);
    return true;
}

void ZriBackingWindow::capture_root()
{
    CImage picture = capture_window_to_cimage(m_root, [this](HWND window) {
        return IsWindowVisible(window) && window != get_hwnd() && !is_same_or_child(m_dialog, window);
    });
    if (picture.IsNull())
        return;
    fill_rect_solid_alpha(picture.GetDC(), whole_of(picture), VeilColor, VeilAlpha);
    picture.ReleaseDC();
    m_back = std::move(picture);
}

void ZriBackingWindow::place_shadow(const RECT& dialogRect)
{
    POINT corner{dialogRect.left, dialogRect.top};
    ScreenToClient(m_root, &corner);
    const SIZE size = rect_size(dialogRect);
    m_shadowRect = inflated_rect(rect_at(corner, size), {ShadowMargin, ShadowMargin, ShadowMargin, ShadowMargin});
    if (same_size(m_shadowRect, whole_of(m_shadow)))
        return;
    m_shadow.Destroy();
    if (!m_shadow.Create(rect_width(m_shadowRect), rect_height(m_shadowRect), CImage::createAlphaChannel))
        return;
    Gdiplus::Graphics graphics(m_shadow.GetDC());
    draw_shadow(graphics, rect_at({ShadowMargin, ShadowMargin}, size));
    m_shadow.ReleaseDC();
}

void ZriBackingWindow::paint(HDC context, const RECT& area)
{
    if (m_back.IsNull())
        fill_rect_solid_alpha(context, area, VeilColor);
    else
        m_back.Draw(context, whole_of(m_back), whole_of(m_back));
    m_shadow.Draw(context, m_shadowRect, whole_of(m_shadow));
}

BOOL ZriBackingWindow::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD)
{
    return PaintBuffered(window, message, wParam, result,
                         [this](HDC context, const RECT& area) { paint(context, area); });
}

} // namespace ZRILibrary
