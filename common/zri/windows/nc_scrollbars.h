#pragma once
// The scroll bars of a window. They are items of the control's scroll-bar layer and lie in the window's non-client
// area, so that they stay in place while the content scrolls. A window has no other frame.
//
//     handlers.Chain([&] { return process_nc_scrollbar_message(*this, window, message, wParam, lParam, result); });

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

namespace ZRILibrary {

// WM_NCCALCSIZE, WM_NCHITTEST, WM_NCPAINT, WM_NCMOUSELEAVE and the non-client mouse messages. Returns whether the
// message is handled; the mouse messages never are.
bool process_nc_scrollbar_message(ZriControlBase& control, HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                  LRESULT& result);

// Lays the bars and the items out for the window's present size.
void update_nc_scrollbars(ZriControlBase& control);

} // namespace ZRILibrary
