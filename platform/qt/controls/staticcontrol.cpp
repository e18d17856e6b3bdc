// "STATIC": a passive text label. Mouse input passes through to its parent.

#include "platform/messages.h"
#include "platform/qt/controls/systemcontrol.h"
#include "platform/qt/textlayout.h"

namespace QtLayer {

namespace {

class StaticControl final : public SystemControl {
public:
    using SystemControl::SystemControl;

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override
    {
        const LRESULT result = message == WM_NCHITTEST ? HTTRANSPARENT : SystemControl::Handle(message, wParam, lParam);
        if (message == WM_SETTEXT || message == WM_ENABLE)
            Repaint();
        return result;
    }

private:
    void Paint(HDC context) override
    {
        const QColor color = PaintBackground(context, WM_CTLCOLORSTATIC);
        std::wstring text(size_t(GetWindowTextLengthW(Window())) + 1, L'\0');
        GetWindowTextW(Window(), text.data(), int(text.size()));
        const int saved = SaveDC(context);
        if (const DrawingContextPtr drawing = FindContext(context))
            drawing->ChangeState().font = Font();
        SetTextColor(context, FromQColor(color));
        SetBkMode(context, TRANSPARENT);
        RECT area = FromQRect(ClientArea());
        DrawTextExW(context, text.c_str(), -1, &area, DT_WORDBREAK | DT_EXPANDTABS | DT_NOPREFIX);
        RestoreDC(context, saved);
    }
};

const bool registered = SystemControls::Register<StaticControl>(L"STATIC", 0, IDC_ARROW);

} // namespace

} // namespace QtLayer
