// Colours and metrics. They are fixed: layouts are designed in pixels for these values, and the program looks the same
// on every desktop.

#include "platform/qt/fonts.h"

using namespace QtLayer;

COLORREF GetSysColor(int index)
{
    switch (index) {
    case COLOR_WINDOW:
    case COLOR_HIGHLIGHTTEXT:
        return RGB(255, 255, 255);
    case COLOR_WINDOWFRAME:
        return RGB(123, 148, 168);
    case COLOR_HIGHLIGHT:
        return RGB(0, 120, 215);
    case COLOR_BTNFACE:
        return RGB(240, 240, 240);
    case COLOR_GRAYTEXT:
        return RGB(109, 109, 109);
    case COLOR_INFOBK:
        return RGB(255, 255, 225);
    case COLOR_HOTLIGHT:
        return RGB(0, 102, 204);
    default:
        return RGB(0, 0, 0);
    }
}

BOOL SystemParametersInfoW(UINT action, UINT, void* data, UINT)
{
    if (action != SPI_GETNONCLIENTMETRICS || !data)
        return FailWith(ERROR_INVALID_PARAMETER);
    static_cast<NONCLIENTMETRICSW*>(data)->lfMessageFont = MessageFont();
    return TRUE;
}
