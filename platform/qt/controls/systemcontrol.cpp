#include "platform/qt/controls/systemcontrol.h"

#include "platform/messages.h"

#include <algorithm>

namespace QtLayer {

namespace {

QRect WorkArea(QPoint point)
{
    MONITORINFO monitor{};
    monitor.cbSize = sizeof monitor;
    GetMonitorInfoW(MonitorFromPoint({point.x(), point.y()}, MONITOR_DEFAULTTONEAREST), &monitor);
    return ToQRect(monitor.rcWork);
}

} // namespace

QPoint PlaceBeside(const QRect& area, QSize size)
{
    const QRect screen = WorkArea(area.center());
    const int below = area.bottom() + 1;
    const bool fits = below + size.height() <= screen.bottom() + 1;
    const int rightmost = std::max(screen.right() + 1 - size.width(), screen.left());
    return {std::clamp(area.left(), screen.left(), rightmost), fits ? below : area.top() - size.height()};
}

std::shared_ptr<const FontObject> BoldFont(const FontObject& font)
{
    LOGFONTW description = font.Description();
    description.lfWeight = FW_SEMIBOLD;
    return std::make_shared<FontObject>(description);
}

void DrawMark(QPainter& painter, const QPolygonF& points, const QColor& color)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(points);
    painter.restore();
}

LRESULT SystemControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        if (const HDC context = BeginPaint(m_window, &paint)) {
            Paint(context);
            EndPaint(m_window, &paint);
        }
        return 0;
    }
    case WM_PRINTCLIENT:
        Paint(reinterpret_cast<HDC>(wParam));
        return 0;
    case WM_ERASEBKGND:
        return 1; // painting covers everything
    case WM_SETFONT:
        m_fontHandle = reinterpret_cast<HFONT>(wParam);
        m_font = FindObjectOf<FontObject>(m_fontHandle);
        if (!m_font)
            m_font = FindObjectOf<FontObject>(GetStockObject(DEFAULT_GUI_FONT));
        FontChanged();
        Repaint();
        return 0;
    case WM_GETFONT:
        return reinterpret_cast<LRESULT>(m_fontHandle);
    default:
        return DefWindowProcW(m_window, message, wParam, lParam);
    }
}

std::wstring SystemControl::FirstText() const
{
    std::wstring text(size_t(DefWindowProcW(m_window, WM_GETTEXTLENGTH, 0, 0)), L'\0');
    DefWindowProcW(m_window, WM_GETTEXT, text.size() + 1, reinterpret_cast<LPARAM>(text.data()));
    return text;
}

QRect SystemControl::ClientArea() const
{
    RECT client{};
    GetClientRect(m_window, &client);
    return ToQRect(client);
}

QColor SystemControl::PaintBackground(HDC context, UINT message)
{
    const int saved = SaveDC(context);
    SetTextColor(context, GetSysColor(IsWindowEnabled(m_window) ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT));
    const LRESULT result = SendMessageW(GetParent(m_window), message, reinterpret_cast<WPARAM>(context),
                                        reinterpret_cast<LPARAM>(m_window));
    const HBRUSH brush = result ? reinterpret_cast<HBRUSH>(result) : SystemColorBrush(COLOR_WINDOW);
    const QColor textColor = ToQColor(GetTextColor(context));
    RestoreDC(context, saved);
    const RECT client = FromQRect(ClientArea());
    FillRect(context, &client, brush);
    return textColor;
}

void SystemControl::SendCommand(UINT code)
{
    SendMessageW(GetParent(m_window), WM_COMMAND, MAKEWPARAM(uintptr_t(GetDlgCtrlID(m_window)), code),
                 reinterpret_cast<LPARAM>(m_window));
}

LRESULT SystemControl::SendNotification(NMHDR& header, int code)
{
    header = {m_window, UINT_PTR(GetDlgCtrlID(m_window)), code};
    return SendMessageW(GetParent(m_window), WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header));
}

namespace SystemControls {

namespace {

using Holder = std::shared_ptr<SystemControl>;

constexpr int HolderIndex = 0; // in the extra bytes of the class

} // namespace

std::shared_ptr<SystemControl> Find(HWND window)
{
    const auto* const holder = reinterpret_cast<const Holder*>(GetWindowLongPtrW(window, HolderIndex));
    return holder ? *holder : nullptr;
}

LRESULT Dispatch(Factory factory, HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    auto* holder = reinterpret_cast<Holder*>(GetWindowLongPtrW(window, HolderIndex));
    if (!holder) {
        if (message == WM_NCDESTROY)
            return DefWindowProcW(window, message, wParam, lParam);
        holder = new Holder(factory(window));
        SetWindowLongPtrW(window, HolderIndex, reinterpret_cast<LONG_PTR>(holder));
    }
    const Holder control = *holder; // a handler may destroy the window
    const LRESULT result = control->Handle(message, wParam, lParam);
    if (message == WM_NCDESTROY) {
        SetWindowLongPtrW(window, HolderIndex, 0);
        delete holder;
    }
    return result;
}

bool Register(const wchar_t* name, WNDPROC procedure, UINT style, StandardCursor cursor)
{
    WNDCLASSEXW description;
    description.style = style;
    description.lpfnWndProc = procedure;
    description.cbWndExtra = sizeof(Holder*);
    description.hCursor = LoadCursorW(nullptr, cursor);
    description.lpszClassName = name;
    return RegisterClassExW(&description) != 0;
}

} // namespace SystemControls

} // namespace QtLayer
