#pragma once
// Questions to windows, and searches among their parents and children. All functions accept null and destroyed windows.
//
//     const HWND dialog = find_window(window, is_modal_dialog_window, FindSelf | FindParents);

#include "platform/windowtypes.h"

#include <functional>
#include <string>
#include <vector>

namespace ZRILibrary {

// --- Queries to a window

bool is_zri_window(HWND window);
bool is_root_window(HWND window);
bool is_popup_window(HWND window); // dialogs too
bool is_modal_dialog_window(HWND window);
bool is_modal_popup_window(HWND window);
bool is_message_box_window(HWND window);
bool is_owner_window(HWND window);
HWND get_popup_window(HWND window); // of the popup that the window shows
bool window_takes_key(HWND window, const MSG& keyMessage);
std::wstring read_window_text(HWND window);

// --- Searches: the window itself first, then its parents, then its children

constexpr unsigned FindSelf = 0x01;
constexpr unsigned FindChildren = 0x02; // depth first
constexpr unsigned FindParents = 0x04;
constexpr unsigned FindShallow = 0x08;  // only the first parent and the direct children
constexpr unsigned FindBottomUp = 0x10; // children from the bottom of the z-order

using WindowTest = std::function<bool(HWND)>;

HWND find_window(HWND window, const WindowTest& test, unsigned flags);
std::vector<HWND> find_windows(HWND window, const WindowTest& test, unsigned flags);
HWND find_child_window(HWND window, const WindowTest& test);
HWND find_root_window(HWND window); // the nearest one, which may be the window itself
HWND find_owner_window(HWND window);
bool has_modal_dialog_ancestor(HWND window); // or is such a dialog
HWND find_modal_dialog_of_root(HWND root);   // a visible one that belongs to no root window below
// The topmost visible root window of the UI thread, the parent of message boxes; a popup only when there is no other.
HWND top_visible_root_window();

// --- Relations

HWND first_child_window(HWND window);
HWND last_child_window(HWND window);
HWND root_window_of(HWND window); // the popup or top-level window, of any class
HWND root_owner_of(HWND window);
bool windows_share_root(HWND first, HWND second);
bool windows_share_root_owner(HWND first, HWND second);
bool is_same_or_child(HWND parent, HWND window);
bool has_popup_window_style(HWND window); // any bit of WS_POPUPWINDOW
bool is_window_of_thread(HWND window, DWORD thread);
bool is_window_of_current_thread(HWND window);

// --- The frame, where the scroll bars lie

void repaint_frame(HWND window);
void recalculate_frame(HWND window); // a window of the library lays out its items meanwhile

// --- The screen

RECT window_rect_in(HWND window, HWND other); // in the client coordinates of `other`; on the screen for null
HWND desktop_window(); // null: no window stands for the desktop, and as a drawing target null means the screen
RECT get_monitor_rect(HWND window, bool workArea);
POINT get_cursor_pos(HWND window); // in its client coordinates; on the screen for null

} // namespace ZRILibrary
