#pragma once
// "tooltips_class32": a small popup with a text. It appears when the pointer rests on its tool, or immediately on
// request (balloons).

#include "platform/qt/controls/systemcontrol.h"
#include "platform/qt/textlayout.h"

namespace QtLayer {

class TooltipControl final : public SystemControl {
public:
    struct Tip {
        std::wstring title;
        std::wstring text;
        int icon = TTI_NONE;
    };

    explicit TooltipControl(HWND window);

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

    // Shows the tip for a few seconds below the area (screen coordinates), or above it at the bottom of the screen.
    void ShowAt(const QRect& area, Tip tip);
    void HideTip();

    void ToolMessage(UINT message); // a message that the tool's window received

private:
    struct Layout {
        TextBlock title;
        TextBlock text;
        QSize size;
    };

    void AddTool(const TOOLINFOW& tool);
    void Paint(HDC context) override;
    Layout LayOut() const;
    QPoint TextCorner() const;

    HWND m_tool = nullptr;
    Tip m_tip;
    int m_largestWidth = 0; // no limit
    bool m_active = true;
};

} // namespace QtLayer
