#include "platform/qt/controls/tooltipcontrol.h"

#include "platform/gdiplus.h"
#include "platform/messages.h"
#include "platform/qt/controls/balloon.h"
#include "platform/qt/controls/toolwatch.h"

#include <algorithm>

namespace QtLayer {

namespace {

constexpr UINT_PTR ShowTimer = 1;
constexpr UINT_PTR HideTimer = 2;
constexpr UINT RestingTime = 500;
constexpr UINT ShownTime = 8000;

constexpr int PaddingX = 7;
constexpr int PaddingY = 4;
constexpr int IconSize = 16;
constexpr int PointerHeight = 20; // the pointer must not cover the text
constexpr int BalloonWidth = 320;

TextBlock LayOutWords(const FontObject& font, const std::wstring& text, int width)
{
    return LayOutText(font.GetFace(), QString::fromStdWString(text), {width, 0}, DT_WORDBREAK);
}

void DrawLines(QPainter& painter, const FontObject& font, QPoint corner, const TextBlock& block)
{
    for (const TextLine& line : block.lines) {
        DrawLine(painter, font, corner, line);
        corner.ry() += block.lineHeight;
    }
}

void DrawIcon(HDC context, int icon)
{
    using namespace Gdiplus;
    const COLORREF color = icon == TTI_ERROR     ? RGB(196, 43, 28)
                           : icon == TTI_WARNING ? RGB(214, 137, 16)
                                                 : RGB(0, 102, 204);
    Graphics graphics(context);
    graphics.SetSmoothingMode(SmoothingModeAntiAlias);
    graphics.FillEllipse(SolidBrush(Color::FromCOLORREF(color)), {PaddingX, PaddingY, IconSize, IconSize});
    const int saved = SaveDC(context);
    SelectObject(context, GetStockObject(DEFAULT_GUI_FONT));
    SetTextColor(context, RGB(255, 255, 255));
    SetBkMode(context, TRANSPARENT);
    RECT area{PaddingX, PaddingY, PaddingX + IconSize, PaddingY + IconSize};
    DrawTextExW(context, icon == TTI_INFO ? L"i" : L"!", -1, &area, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
    RestoreDC(context, saved);
}

} // namespace

TooltipControl::TooltipControl(HWND window) : SystemControl(window)
{
    SetWindowLongW(window, GWL_STYLE, LONG(Style() | WS_POPUP));
    constexpr DWORD extendedStyle =
        WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_LAYERED | WS_EX_TRANSPARENT;
    SetWindowLongW(window, GWL_EXSTYLE, LONG(DWORD(GetWindowLongW(window, GWL_EXSTYLE)) | extendedStyle));
}

LRESULT TooltipControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case TTM_ADDTOOLW:
        AddTool(*reinterpret_cast<const TOOLINFOW*>(lParam));
        return TRUE;
    case TTM_SETMAXTIPWIDTH:
        return std::exchange(m_largestWidth, int(lParam));
    case TTM_ACTIVATE:
        m_active = wParam != 0;
        if (!m_active)
            HideTip();
        return 0;
    case WM_TIMER:
        KillTimer(Window(), wParam);
        if (wParam == ShowTimer && GetActiveWindow()) { // no tooltip while another program is active
            POINT pointer{};
            GetCursorPos(&pointer);
            ShowAt(QRect(pointer.x, pointer.y, 1, PointerHeight), m_tip);
        } else {
            HideTip();
        }
        return 0;
    case WM_NCHITTEST:
        return HTTRANSPARENT;
    case WM_DESTROY:
        UnwatchTool(m_tool, Window());
        return 0;
    default:
        return SystemControl::Handle(message, wParam, lParam);
    }
}

void TooltipControl::AddTool(const TOOLINFOW& tool)
{
    m_tip = {{}, tool.lpszText ? tool.lpszText : L"", TTI_NONE};
    if (tool.uFlags & TTF_IDISHWND && tool.uFlags & TTF_SUBCLASS) {
        UnwatchTool(m_tool, Window());
        m_tool = reinterpret_cast<HWND>(tool.uId);
        WatchTool(m_tool, Window());
    }
}

void TooltipControl::ToolMessage(UINT message)
{
    if (message != WM_MOUSEMOVE) {
        KillTimer(Window(), ShowTimer);
        HideTip();
    } else if (m_active && !m_tip.text.empty() && !IsWindowVisible(Window())) {
        SetTimer(Window(), ShowTimer, RestingTime, nullptr); // restart: the pointer must be stationary
    }
}

void TooltipControl::ShowAt(const QRect& area, Tip tip)
{
    m_tip = std::move(tip);
    const QSize size = LayOut().size;
    const QPoint place = PlaceBeside(area, size);
    SetWindowPos(Window(), HWND_TOP, place.x(), place.y(), size.width(), size.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    Repaint();
    SetTimer(Window(), HideTimer, ShownTime, nullptr);
}

void TooltipControl::HideTip()
{
    KillTimer(Window(), HideTimer);
    ShowWindow(Window(), SW_HIDE);
}

QPoint TooltipControl::TextCorner() const
{
    return {m_tip.icon == TTI_NONE ? PaddingX : 2 * PaddingX + IconSize, PaddingY};
}

TooltipControl::Layout TooltipControl::LayOut() const
{
    Layout layout;
    layout.title = LayOutWords(*BoldFont(*Font()), m_tip.title, m_largestWidth);
    layout.text = LayOutWords(*Font(), m_tip.text, m_largestWidth);
    const QPoint corner = TextCorner();
    layout.size = {corner.x() + std::max(layout.title.width, layout.text.width) + PaddingX,
                   corner.y() + layout.title.Height() + layout.text.Height() + PaddingY};
    return layout;
}

void TooltipControl::Paint(HDC context)
{
    const RECT area = FromQRect(ClientArea());
    const HBRUSH background = SystemColorBrush(COLOR_INFOBK);
    const HPEN frame = CreatePen(PS_SOLID, 1, GetSysColor(COLOR_WINDOWFRAME));
    const int saved = SaveDC(context);
    SelectObject(context, background);
    SelectObject(context, frame);
    Rectangle(context, area.left, area.top, area.right, area.bottom);
    RestoreDC(context, saved);
    DeleteObject(frame);
    if (m_tip.icon != TTI_NONE)
        DrawIcon(context, m_tip.icon);

    const DrawingContextPtr drawing = FindContext(context);
    if (!drawing)
        return;
    const Layout layout = LayOut();
    QPainter& painter = drawing->Painter();
    painter.setPen(ToQColor(GetSysColor(COLOR_INFOTEXT)));
    DrawLines(painter, *BoldFont(*Font()), TextCorner(), layout.title);
    DrawLines(painter, *Font(), TextCorner() + QPoint(0, layout.title.Height()), layout.text);
}

void Balloon::Show(HWND owner, const QRect& area, const EDITBALLOONTIP& tip)
{
    Hide();
    m_window = CreateWindowExW(0, L"tooltips_class32", nullptr, WS_POPUP, 0, 0, 0, 0, owner, nullptr, nullptr, nullptr);
    const auto control = std::dynamic_pointer_cast<TooltipControl>(SystemControls::Find(m_window));
    if (!control)
        return;
    SendMessageW(m_window, TTM_SETMAXTIPWIDTH, 0, BalloonWidth);
    POINT corner{area.left(), area.top()};
    ClientToScreen(owner, &corner);
    control->ShowAt(QRect(QPoint(corner.x, corner.y), area.size()),
                    {tip.pszTitle ? tip.pszTitle : L"", tip.pszText ? tip.pszText : L"", tip.ttiIcon});
}

void Balloon::Hide()
{
    if (m_window)
        DestroyWindow(std::exchange(m_window, nullptr));
}

namespace {

const bool registered = SystemControls::Register<TooltipControl>(L"tooltips_class32", 0, IDC_ARROW);

} // namespace

} // namespace QtLayer
