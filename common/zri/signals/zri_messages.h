#pragma once
// The messages that the library's windows send each other.

#include "platform/messages.h"

constexpr UINT WM_ZRI_SIGNAL = WM_USER + 500; // lParam: a signal batch, owned by the receiver; returns its result
// Queries to a window; a non-zero result means yes.
constexpr UINT WM_ZRI_QUERY_MESSAGE_WINDOW = WM_USER + 501;
constexpr UINT WM_ZRI_QUERY_POPUP = WM_USER + 502;
constexpr UINT WM_ZRI_QUERY_MODAL_DIALOG = WM_USER + 503;
constexpr UINT WM_ZRI_QUERY_ROOT_WINDOW = WM_USER + 504;
constexpr UINT WM_ZRI_QUERY_OWNER = WM_USER + 505;
constexpr UINT WM_ZRI_QUERY_WINDOW = WM_USER + 506;
constexpr UINT WM_ZRI_QUERY_MESSAGE_BOX = WM_USER + 507;
constexpr UINT WM_ZRI_GET_POPUP_WINDOW = WM_USER + 508;
constexpr UINT WM_ZRI_GET_MAIN_WINDOW = WM_USER + 509;
constexpr UINT WM_ZRI_QUERY_KEY = WM_USER + 510;
constexpr UINT WM_ZRI_FOCUS_CHANGED = WM_USER + 511; // wParam: the focused window
constexpr UINT WM_ZRI_UPDATE_POPUP = WM_USER + 512;
constexpr UINT WM_ZRI_FRAME_CHANGED = WM_USER + 513;
constexpr UINT WM_ZRI_HOVER_CHECK = WM_USER + 514;
constexpr UINT WM_ZRI_POST_QUIT = WM_USER + 516; // wParam: the exit code
constexpr UINT WM_ZRI_MESSAGE = WM_USER + 517;   // lParam: one of the ZRM_* codes

// Codes for message windows and message loops.
constexpr LPARAM ZRM_WAKE = 0;              // to a thread: its loop rechecks its exit condition
constexpr LPARAM ZRM_BACKGROUND_WINDOW = 1; // wParam: the background thread's message window
constexpr LPARAM ZRM_WORKER_FINISHED = 4;
constexpr LPARAM ZRM_QUIT = 6; // ends the background thread; wParam: the exit code

// Codes for the windows of controls.
constexpr LPARAM ZRM_RESTORE_FOCUS = 2; // to a root window: returns 1 when its focus item has a window to focus
// To a root window: unless wParam is its focus item's window or its child. Returns 1 when a slot has put the focus on
// another item meanwhile.
constexpr LPARAM ZRM_CLEAR_FOCUS = 3;
constexpr LPARAM ZRM_PAINTS_CHILDREN = 5;   // not 0: animations must not redraw the window's children
constexpr LPARAM ZRM_GET_SCROLL_OFFSET = 7; // wParam: a POINT; returns 1 when it was filled
constexpr LPARAM ZRM_GET_CONTROL = 8;       // returns the ZriControlBase* of the window
