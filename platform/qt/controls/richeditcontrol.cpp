// "RICHEDIT50W": a box for text with formats and links.

#include "platform/messages.h"
#include "platform/qt/controls/rtfreader.h"
#include "platform/qt/controls/textcontrol.h"

#include <QMargins>

#include <algorithm>

namespace QtLayer {

namespace {

class RichEditControl final : public TextControl {
public:
    explicit RichEditControl(HWND window) : TextControl(window, L"\r")
    {
        View().SetWrapping(IsMultiLine() && !HasStyle(ES_AUTOHSCROLL), Qt::AlignLeft);
        View().SetRoom(ClientArea());
        View().SetPlainText(QString::fromStdWString(FirstText()));
    }

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    QColor PaintBehind(HDC context) override;
    void TextChanged() override;
    void Scrolled(bool across, bool down) override;
    void FontChanged() override;

    void SetText(std::string_view text);
    LRESULT CopyText(wchar_t* buffer, size_t size, int from, int to) const;
    void SetMargins(const QRect& room);
    void SetRoom(const QRect& room);
    void RequestSize();
    void PublishScrollValues();
    void LayoutChanged();
    bool PointsToLink() const;
    LRESULT ReleaseMouse(WPARAM wParam, LPARAM lParam);

    DWORD m_events = 0;
    QMargins m_margins; // between the window's edges and the text
    COLORREF m_background = GetSysColor(COLOR_WINDOW);
    int m_requestedHeight = 0;
    bool m_pressed = false; // tracked separately: a superclass may release the capture first
};

LRESULT RichEditControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_SIZE:
        SetRoom(ClientArea().marginsRemoved(m_margins));
        return 0;
    case WM_SETTEXT: {
        const auto* const text = reinterpret_cast<const wchar_t*>(lParam);
        SetText(QString::fromStdWString(text ? text : L"").toStdString());
        return TRUE;
    }
    case EM_SETTEXTEX:
        SetText(lParam ? reinterpret_cast<const char*>(lParam) : "");
        return 1;
    case EM_GETTEXTEX:
        return CopyText(reinterpret_cast<wchar_t*>(lParam),
                        reinterpret_cast<const GETTEXTEX*>(wParam)->cb / sizeof(wchar_t), 0, View().Length());
    case EM_GETTEXTRANGE: {
        const auto& range = *reinterpret_cast<const TEXTRANGEW*>(lParam);
        const int to = range.chrg.cpMax < 0 ? View().Length() : View().FromCaller(range.chrg.cpMax);
        return CopyText(range.lpstrText, SIZE_MAX, View().FromCaller(range.chrg.cpMin), to);
    }
    case EM_EXGETSEL: {
        const QTextCursor& cursor = View().Cursor();
        *reinterpret_cast<CHARRANGE*>(lParam) = {View().ToCaller(cursor.selectionStart()),
                                                 View().ToCaller(cursor.selectionEnd())};
        return 0;
    }
    case EM_EXSETSEL: {
        const auto& range = *reinterpret_cast<const CHARRANGE*>(lParam);
        return Handle(EM_SETSEL, WPARAM(range.cpMin), range.cpMax);
    }
    case EM_SELECTIONTYPE:
        return View().Cursor().hasSelection() ? SEL_TEXT : SEL_EMPTY;
    case EM_CANPASTE:
        return !HasStyle(ES_READONLY) && ClipboardHasText();
    case EM_SETRECT:
        SetMargins(lParam ? ToQRect(*reinterpret_cast<const RECT*>(lParam)) : ClientArea());
        return 0;
    case EM_GETRECT:
        *reinterpret_cast<RECT*>(lParam) = FromQRect(View().Room());
        return 0;
    case EM_GETSCROLLPOS:
        *reinterpret_cast<POINT*>(lParam) = {View().Scrolled().x(), View().Scrolled().y()};
        return TRUE;
    case EM_SETSCROLLPOS: {
        const auto& position = *reinterpret_cast<const POINT*>(lParam);
        ScrollBy([&] { View().ScrollTo({position.x, position.y}); });
        return TRUE;
    }
    case EM_SETEVENTMASK:
        return LRESULT(std::exchange(m_events, DWORD(lParam)));
    case EM_AUTOURLDETECT:
        View().SetLinkKinds(wParam);
        Repaint();
        return 0;
    case EM_SETBKGNDCOLOR:
        Repaint();
        return LRESULT(std::exchange(m_background, wParam ? GetSysColor(COLOR_WINDOW) : COLORREF(lParam)));
    case EM_SETDEFAULTTABSTOP:
        View().SetTabStop(double(std::clamp<LPARAM>(lParam, TwipsPerPixel, INT16_MAX)) / TwipsPerPixel);
        LayoutChanged();
        return TRUE;
    case EM_SETWORDBREAKPROC:
        View().SetWordBreak(reinterpret_cast<EDITWORDBREAKPROC>(lParam));
        LayoutChanged();
        return 0;
    case WM_SETCURSOR:
        if (!PointsToLink())
            return TextControl::Handle(message, wParam, lParam);
        SetCursor(LoadCursorW(nullptr, IDC_HAND));
        return TRUE;
    case WM_LBUTTONDOWN:
        m_pressed = true;
        return TextControl::Handle(message, wParam, lParam);
    case WM_LBUTTONUP:
        return ReleaseMouse(wParam, lParam);
    default:
        return TextControl::Handle(message, wParam, lParam);
    }
}

QColor RichEditControl::PaintBehind(HDC context)
{
    const RECT client = FromQRect(ClientArea());
    const HBRUSH brush = CreateSolidBrush(m_background);
    FillRect(context, &client, brush);
    DeleteObject(brush);
    return ToQColor(GetSysColor(IsWindowEnabled(Window()) ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT));
}

void RichEditControl::TextChanged()
{
    PublishScrollValues();
    RequestSize();
}

void RichEditControl::Scrolled(bool across, bool down)
{
    PublishScrollValues();
    const HWND window = Window();
    if (!(m_events & ENM_SCROLL))
        return;
    if (across)
        SendCommand(EN_HSCROLL);
    if (down && IsWindow(window))
        SendCommand(EN_VSCROLL);
}

void RichEditControl::FontChanged()
{
    TextControl::FontChanged();
    TextChanged();
}

void RichEditControl::SetText(std::string_view text)
{
    ChangeText([&] {
        QTextDocument& document = View().Document();
        if (IsRtf(text))
            ReadRtf(text, document);
        else
            document.setPlainText(QString::fromUtf8(text.data(), qsizetype(text.size())).replace("\r\n", "\n"));
        document.clearUndoRedoStacks();
        View().Cursor().setPosition(0);
    });
}

LRESULT RichEditControl::CopyText(wchar_t* buffer, size_t size, int from, int to) const
{
    if (!buffer || size == 0)
        return 0;
    const std::wstring text = View().GetText(from, to).substr(0, size - 1);
    std::wmemcpy(buffer, text.c_str(), text.size() + 1);
    return LRESULT(text.size());
}

// The formatting rectangle keeps its distance from the edges when the window is resized.
void RichEditControl::SetMargins(const QRect& room)
{
    const QRect client = ClientArea();
    m_margins = {room.left(), room.top(), client.right() - room.right(), client.bottom() - room.bottom()};
    SetRoom(room);
}

void RichEditControl::SetRoom(const QRect& room)
{
    if (View().Room() == room)
        return;
    View().SetRoom(room);
    LayoutChanged();
}

void RichEditControl::LayoutChanged()
{
    Repaint();
    TextChanged();
}

// The parent may resize the control in response, which re-enters this function. The recursion ends because the required
// height depends only on the width.
void RichEditControl::RequestSize()
{
    const QRect client = ClientArea();
    const int height = View().TextSize().height() + m_margins.top() + m_margins.bottom();
    if (!(m_events & ENM_REQUESTRESIZE) || View().Room().width() <= 0 || height == m_requestedHeight)
        return;
    m_requestedHeight = height;
    REQRESIZE request{{}, {0, 0, client.width(), height}};
    SendNotification(request.nmhdr, EN_REQUESTRESIZE);
}

void RichEditControl::PublishScrollValues()
{
    const QSize size = View().TextSize();
    const QRect& room = View().Room();
    const auto publish = [this](int bar, int length, int page, int position) {
        const SCROLLINFO info{sizeof(SCROLLINFO),
                              SIF_RANGE | SIF_PAGE | SIF_POS,
                              0,
                              std::max(length - 1, 0),
                              UINT(std::max(page, 0)),
                              position,
                              0};
        SetScrollInfo(Window(), bar, &info, FALSE);
    };
    publish(SB_VERT, size.height(), room.height(), View().Scrolled().y());
    publish(SB_HORZ, size.width(), room.width(), View().Scrolled().x());
}

bool RichEditControl::PointsToLink() const
{
    POINT pointer{};
    GetCursorPos(&pointer);
    ScreenToClient(Window(), &pointer);
    return View().LinkAt({pointer.x, pointer.y}).has_value();
}

LRESULT RichEditControl::ReleaseMouse(WPARAM wParam, LPARAM lParam)
{
    const HWND window = Window();
    const QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    // A drag that selects text does not open the link at its end.
    const bool click = std::exchange(m_pressed, false) && !View().Cursor().hasSelection();
    if (const auto range = View().LinkAt(point); range && click && m_events & ENM_LINK) {
        const std::wstring address = View().AddressOf(*range);
        ENLINK link{{},
                    WM_LBUTTONUP,
                    wParam,
                    lParam,
                    {View().ToCaller(range->start), View().ToCaller(range->end)},
                    address.c_str()};
        if (SendNotification(link.nmhdr, EN_LINK) != 0 || !IsWindow(window))
            return 0;
    }
    return TextControl::Handle(WM_LBUTTONUP, wParam, lParam);
}

const bool registered = SystemControls::Register<RichEditControl>(L"RICHEDIT50W", CS_DBLCLKS, IDC_IBEAM);

} // namespace

} // namespace QtLayer
