#include "common/zri/windows/window_styles.h"

#include "common/zri/markup/attributes.h"
#include "platform/window.h"

namespace ZRILibrary {

namespace {

constexpr FlagName StyleNames[] = {
    {L"WS_OVERLAPPED", WS_OVERLAPPED},
    {L"WS_POPUP", WS_POPUP},
    {L"WS_CHILD", WS_CHILD},
    {L"WS_MINIMIZE", WS_MINIMIZE},
    {L"WS_VISIBLE", WS_VISIBLE},
    {L"WS_DISABLED", WS_DISABLED},
    {L"WS_CLIPSIBLINGS", WS_CLIPSIBLINGS},
    {L"WS_CLIPCHILDREN", WS_CLIPCHILDREN},
    {L"WS_MAXIMIZE", WS_MAXIMIZE},
    {L"WS_CAPTION", WS_CAPTION},
    {L"WS_BORDER", WS_BORDER},
    {L"WS_DLGFRAME", WS_DLGFRAME},
    {L"WS_VSCROLL", WS_VSCROLL},
    {L"WS_HSCROLL", WS_HSCROLL},
    {L"WS_SYSMENU", WS_SYSMENU},
    {L"WS_THICKFRAME", WS_THICKFRAME},
    {L"WS_GROUP", WS_GROUP},
    {L"WS_TABSTOP", WS_TABSTOP},
    {L"WS_MINIMIZEBOX", WS_MINIMIZEBOX},
    {L"WS_MAXIMIZEBOX", WS_MAXIMIZEBOX},
};

constexpr FlagName ExtendedStyleNames[] = {
    {L"WS_EX_DLGMODALFRAME", WS_EX_DLGMODALFRAME},
    {L"WS_EX_NOPARENTNOTIFY", WS_EX_NOPARENTNOTIFY},
    {L"WS_EX_TOPMOST", WS_EX_TOPMOST},
    {L"WS_EX_ACCEPTFILES", WS_EX_ACCEPTFILES},
    {L"WS_EX_TRANSPARENT", WS_EX_TRANSPARENT},
    {L"WS_EX_MDICHILD", WS_EX_MDICHILD},
    {L"WS_EX_TOOLWINDOW", WS_EX_TOOLWINDOW},
    {L"WS_EX_WINDOWEDGE", WS_EX_WINDOWEDGE},
    {L"WS_EX_CLIENTEDGE", WS_EX_CLIENTEDGE},
    {L"WS_EX_CONTEXTHELP", WS_EX_CONTEXTHELP},
    {L"WS_EX_RIGHT", WS_EX_RIGHT},
    {L"WS_EX_LEFT", WS_EX_LEFT},
    {L"WS_EX_RTLREADING", WS_EX_RTLREADING},
    {L"WS_EX_LTRREADING", WS_EX_LTRREADING},
    {L"WS_EX_LEFTSCROLLBAR", WS_EX_LEFTSCROLLBAR},
    {L"WS_EX_RIGHTSCROLLBAR", WS_EX_RIGHTSCROLLBAR},
    {L"WS_EX_CONTROLPARENT", WS_EX_CONTROLPARENT},
    {L"WS_EX_STATICEDGE", WS_EX_STATICEDGE},
    {L"WS_EX_APPWINDOW", WS_EX_APPWINDOW},
    {L"WS_EX_OVERLAPPEDWINDOW", WS_EX_OVERLAPPEDWINDOW},
    {L"WS_EX_PALETTEWINDOW", WS_EX_PALETTEWINDOW},
    {L"WS_EX_LAYERED", WS_EX_LAYERED},
    {L"WS_EX_NOINHERITLAYOUT", WS_EX_NOINHERITLAYOUT},
    {L"WS_EX_LAYOUTRTL", WS_EX_LAYOUTRTL},
    {L"WS_EX_COMPOSITED", WS_EX_COMPOSITED},
    {L"WS_EX_NOACTIVATE", WS_EX_NOACTIVATE},
};

} // namespace

WindowStyles read_window_styles(const HVNodePtr& properties)
{
    WindowStyles styles;
    read_flags_attribute(properties, L"window_style_flags", StyleNames, styles.style);
    read_flags_attribute(properties, L"window_style_flags_ex", ExtendedStyleNames, styles.extended);
    if (get_int_attribute(properties, L"scrollbars"))
        styles.style |= WS_HSCROLL | WS_VSCROLL;
    return styles;
}

} // namespace ZRILibrary
