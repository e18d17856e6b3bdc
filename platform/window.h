#pragma once
// Windows: classes, creation, hierarchy, geometry, focus, input and invalidation.
//
// Only top-level windows and popups are native windows; child windows exist only in this layer. A handle is a small
// number (it fits into 32 bits) and is never reused. Null and stale handles are allowed everywhere: the call returns 0
// or FALSE with ERROR_INVALID_WINDOW_HANDLE. A window may be destroyed inside any of its own handlers.
//
// A window belongs to the thread that created it. All displayable windows belong to one thread, the first that creates
// one. Other threads may use only the calls marked "any thread" and those of messages.h; calls that change a window
// fail with ERROR_ACCESS_DENIED.

#include "platform/messages.h"

struct Module;

// --- Rectangles. The right and bottom edges are exclusive.

constexpr BOOL IsRectEmpty(const RECT* rect)
{
    return rect->right <= rect->left || rect->bottom <= rect->top;
}

constexpr BOOL PtInRect(const RECT* rect, POINT point)
{
    return point.x >= rect->left && point.x < rect->right && point.y >= rect->top && point.y < rect->bottom;
}

constexpr BOOL EqualRect(const RECT* left, const RECT* right)
{
    return left->left == right->left && left->top == right->top && left->right == right->right &&
           left->bottom == right->bottom;
}

BOOL SetRect(RECT* rect, int left, int top, int right, int bottom);
BOOL OffsetRect(RECT* rect, int dx, int dy);
BOOL InflateRect(RECT* rect, int dx, int dy);
// Returns FALSE and an empty result if the rectangles do not intersect.
BOOL IntersectRect(RECT* result, const RECT* left, const RECT* right);
// Computes the smallest rectangle that contains both; empty rectangles are ignored.
BOOL UnionRect(RECT* result, const RECT* left, const RECT* right);

// --- Cursors. They are shared and stay loaded; destroying one is harmless.

enum class StandardCursor { Arrow, IBeam, Hand, No, SizeAll, SizeWE, SizeNS, Wait };
constexpr StandardCursor IDC_ARROW = StandardCursor::Arrow;
constexpr StandardCursor IDC_IBEAM = StandardCursor::IBeam;
constexpr StandardCursor IDC_HAND = StandardCursor::Hand;
constexpr StandardCursor IDC_NO = StandardCursor::No;
constexpr StandardCursor IDC_SIZEALL = StandardCursor::SizeAll;
constexpr StandardCursor IDC_SIZEWE = StandardCursor::SizeWE;
constexpr StandardCursor IDC_SIZENS = StandardCursor::SizeNS;
constexpr StandardCursor IDC_WAIT = StandardCursor::Wait;

HCURSOR LoadCursorW(Module* module, StandardCursor cursor);
// Loads the resource "<name>.png" of type "CURSOR", with the hot spot at its centre. Returns null if it is missing.
HCURSOR LoadCursorW(Module* module, const wchar_t* name);
HCURSOR SetCursor(HCURSOR cursor); // returns the previous cursor; null hides the pointer

// --- Classes

constexpr UINT CS_VREDRAW = 0x0001;
constexpr UINT CS_HREDRAW = 0x0002;
constexpr UINT CS_DBLCLKS = 0x0008;

struct WNDCLASSEXW {
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    int cbWndExtra = 0; // extra bytes per window, accessed by GetWindowLongPtrW at 0, 8, 16 ...
    Module* hInstance = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr; // a brush, a system colour + 1, or null: not erased
    const wchar_t* lpszClassName = nullptr;
};

// Class names are case-insensitive. Any thread. Returns 0 with ERROR_CLASS_ALREADY_EXISTS if the name is in use.
ATOM RegisterClassExW(const WNDCLASSEXW* windowClass);
// Used for superclassing: the new class forwards the messages that it does not handle to the procedure returned here.
BOOL GetClassInfoExW(Module* module, const wchar_t* name, WNDCLASSEXW* windowClass);

// --- Creation

constexpr DWORD WS_OVERLAPPED = 0x00000000;
constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_CHILD = 0x40000000;
constexpr DWORD WS_MINIMIZE = 0x20000000;
constexpr DWORD WS_VISIBLE = 0x10000000;
constexpr DWORD WS_DISABLED = 0x08000000;
constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;
constexpr DWORD WS_CLIPCHILDREN = 0x02000000;
constexpr DWORD WS_MAXIMIZE = 0x01000000;
constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_BORDER = 0x00800000;
constexpr DWORD WS_DLGFRAME = 0x00400000;
constexpr DWORD WS_VSCROLL = 0x00200000;
constexpr DWORD WS_HSCROLL = 0x00100000;
constexpr DWORD WS_SYSMENU = 0x00080000;
constexpr DWORD WS_THICKFRAME = 0x00040000;
constexpr DWORD WS_GROUP = 0x00020000;
constexpr DWORD WS_TABSTOP = 0x00010000;
constexpr DWORD WS_MINIMIZEBOX = 0x00020000;
constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
constexpr DWORD WS_POPUPWINDOW = WS_POPUP | WS_BORDER | WS_SYSMENU;

constexpr DWORD WS_EX_DLGMODALFRAME = 0x00000001;
constexpr DWORD WS_EX_NOPARENTNOTIFY = 0x00000004;
constexpr DWORD WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_ACCEPTFILES = 0x00000010; // files dropped on the window arrive as WM_DROPFILES
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020; // with WS_EX_LAYERED, the mouse reaches the window below
constexpr DWORD WS_EX_MDICHILD = 0x00000040;
constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
constexpr DWORD WS_EX_WINDOWEDGE = 0x00000100;
constexpr DWORD WS_EX_CLIENTEDGE = 0x00000200;
constexpr DWORD WS_EX_CONTEXTHELP = 0x00000400;
constexpr DWORD WS_EX_LEFT = 0x00000000;
constexpr DWORD WS_EX_RIGHT = 0x00001000;
constexpr DWORD WS_EX_LTRREADING = 0x00000000;
constexpr DWORD WS_EX_RTLREADING = 0x00002000;
constexpr DWORD WS_EX_RIGHTSCROLLBAR = 0x00000000;
constexpr DWORD WS_EX_LEFTSCROLLBAR = 0x00004000;
constexpr DWORD WS_EX_CONTROLPARENT = 0x00010000;
constexpr DWORD WS_EX_STATICEDGE = 0x00020000;
constexpr DWORD WS_EX_APPWINDOW = 0x00040000;
constexpr DWORD WS_EX_OVERLAPPEDWINDOW = WS_EX_WINDOWEDGE | WS_EX_CLIENTEDGE;
constexpr DWORD WS_EX_PALETTEWINDOW = WS_EX_WINDOWEDGE | WS_EX_TOOLWINDOW | WS_EX_TOPMOST;
constexpr DWORD WS_EX_LAYERED = 0x00080000;
constexpr DWORD WS_EX_NOINHERITLAYOUT = 0x00100000;
constexpr DWORD WS_EX_LAYOUTRTL = 0x00400000;
constexpr DWORD WS_EX_COMPOSITED = 0x02000000;
constexpr DWORD WS_EX_NOACTIVATE = 0x08000000;

constexpr int CW_USEDEFAULT = int(0x80000000);
// Pass as the parent to create a message-only window. It is never shown or enumerated and needs no display.
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(intptr_t(-3));

struct CREATESTRUCTW {
    void* lpCreateParams;
    HMENU hMenu;
    HWND hwndParent;
    int cy;
    int cx;
    int y;
    int x;
    DWORD style;
    DWORD dwExStyle;
    const wchar_t* lpszName;
    const wchar_t* lpszClass;
};

// The window receives WM_NCCREATE, WM_NCCALCSIZE, WM_CREATE, WM_SIZE and WM_MOVE before the call returns. A child needs
// a parent and is placed below its older siblings; its default rectangle is empty, at (0, 0). For any other window the
// parent becomes the owner. An owned window stays above its owner and is shown only while this program is active.
// Returns null and sets the last error if the class is unknown, the window rejects its creation, or there is no
// display.
HWND CreateWindowExW(DWORD extendedStyle, const wchar_t* className, const wchar_t* title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU id, Module* module, void* parameter);
// Destroys owned windows first. Sends WM_DESTROY to the window before its children, and WM_NCDESTROY after them.
BOOL DestroyWindow(HWND window);

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

constexpr int GWLP_WNDPROC = -4;
constexpr int GWLP_ID = -12;
constexpr int GWL_STYLE = -16; // stored as set; ShowWindow and EnableWindow update WS_VISIBLE and WS_DISABLED
constexpr int GWL_EXSTYLE = -20;
constexpr int GWLP_USERDATA = -21;

LONG_PTR GetWindowLongPtrW(HWND window, int index); // any thread
LONG_PTR SetWindowLongPtrW(HWND window, int index, LONG_PTR value);
LONG GetWindowLongW(HWND window, int index); // any thread
LONG SetWindowLongW(HWND window, int index, LONG value);

// --- Hierarchy

constexpr UINT GA_PARENT = 1;
constexpr UINT GA_ROOT = 2;      // stops at the popup or top-level window
constexpr UINT GA_ROOTOWNER = 3; // continues through the owners
constexpr UINT GW_HWNDNEXT = 2;  // next below in the z-order
constexpr UINT GW_HWNDPREV = 3;
constexpr UINT GW_OWNER = 4;
constexpr UINT GW_CHILD = 5; // the topmost child

BOOL IsWindow(HWND window);                                  // any thread
BOOL IsWindowVisible(HWND window);                           // any thread; checks all ancestors too
BOOL IsWindowEnabled(HWND window);                           // any thread
BOOL IsIconic(HWND window);                                  // any thread; also for a result of FindWindowW
BOOL IsChild(HWND parent, HWND window);                      // any thread; at any depth, owners do not count
HWND GetParent(HWND window);                                 // any thread; for a popup, returns the owner
HWND GetAncestor(HWND window, UINT kind);                    // any thread
HWND GetWindow(HWND window, UINT relation);                  // any thread
HWND GetDesktopWindow();                                     // returns null, which as a drawing target means the screen
DWORD GetWindowThreadProcessId(HWND window, DWORD* process); // any thread; 0 for a destroyed window
int GetDlgCtrlID(HWND window);                               // any thread
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter); // FALSE ends the enumeration
BOOL EnumThreadWindows(DWORD thread, WNDENUMPROC, LPARAM);   // any thread; top-level windows, hidden ones too
BOOL EnumChildWindows(HWND parent, WNDENUMPROC, LPARAM parameter); // any thread; all descendants

// Finds a top-level window by class; the title may be null. Searches this process, then the user's first running
// instance that has shown such a window. Only IsWindowVisible, IsIconic, ShowWindow, SetForegroundWindow and
// PresentWindow work on a window of another process. Any thread; needs no display.
HWND FindWindowW(const wchar_t* className, const wchar_t* title);
BOOL SetForegroundWindow(HWND window); // raises and activates the window
BOOL PresentWindow(HWND window);       // the same, and shows a hidden or minimised window first

// --- Geometry. Child windows use the parent's client coordinates, all others screen coordinates. Positions and sizes
// are logical pixels; a high-DPI screen has several device pixels for each.

constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOREDRAW = 0x0008;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_FRAMECHANGED = 0x0020; // sends WM_NCCALCSIZE even if the size is unchanged
constexpr UINT SWP_SHOWWINDOW = 0x0040;
constexpr UINT SWP_HIDEWINDOW = 0x0080;

inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(intptr_t(1));

struct WINDOWPOS {
    HWND hwnd;
    HWND hwndInsertAfter;
    int x;
    int y;
    int cx;
    int cy;
    UINT flags;
};

// lParam of WM_NCCALCSIZE. Whatever wParam is, lParam starts with a RECT: the proposed window rectangle, which the
// window changes into its client rectangle. This layer never adds a frame.
struct NCCALCSIZE_PARAMS {
    RECT rgrc[3]; // proposed window rectangle, old window rectangle, old client rectangle
    WINDOWPOS* lppos;
};

constexpr WPARAM SIZE_RESTORED = 0; // wParam of WM_SIZE
constexpr WPARAM SIZE_MINIMIZED = 1;

constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5;
constexpr int SW_MINIMIZE = 6;
constexpr int SW_SHOWNA = 8;
constexpr int SW_RESTORE = 9;
constexpr int SW_SHOWDEFAULT = 10;

// These calls are synchronous: their messages have been sent when they return.
BOOL ShowWindow(HWND window, int command);   // returns whether the window was visible before
BOOL EnableWindow(HWND window, BOOL enable); // returns whether it was disabled; sends WM_ENABLE only on a change
BOOL SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
// Moves a child window into another window, at the same client position. Returns the former parent, or null on failure.
HWND SetParent(HWND child, HWND newParent);
BOOL CenterWindow(HWND window); // centres a top-level window in its monitor's work area
BOOL SetLayeredWindowAttributes(HWND window, COLORREF key, BYTE alpha, DWORD flags);
constexpr DWORD LWA_ALPHA = 2;

BOOL GetWindowRect(HWND window, RECT* rect); // screen coordinates
BOOL GetClientRect(HWND window, RECT* rect); // starts at (0, 0)
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);
// Converts points between client areas; null means the screen. Returns the offset, x in the low and y in the high word.
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);

using HMONITOR = struct MonitorHandle*;
constexpr DWORD MONITOR_DEFAULTTONULL = 0;
constexpr DWORD MONITOR_DEFAULTTOPRIMARY = 1;
constexpr DWORD MONITOR_DEFAULTTONEAREST = 2;
constexpr DWORD MONITORINFOF_PRIMARY = 1;
struct MONITORINFO {
    DWORD cbSize;
    RECT rcMonitor;
    RECT rcWork; // without panels and docks
    DWORD dwFlags;
};
HMONITOR MonitorFromWindow(HWND window, DWORD flags);
HMONITOR MonitorFromPoint(POINT point, DWORD flags);
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info);

// --- Text

BOOL SetWindowTextW(HWND window, const wchar_t* text);
int GetWindowTextW(HWND window, wchar_t* buffer, int size); // returns the characters copied, without the terminator
int GetWindowTextLengthW(HWND window);

// --- Focus, capture and input

HWND GetFocus(); // null while another program is active
// Sends WM_KILLFOCUS to the old window, then WM_SETFOCUS to the new one, and returns the old window. Null clears the
// focus. Fails for a disabled window.
HWND SetFocus(HWND window);
HWND GetActiveWindow();
HWND GetCapture();
// Routes mouse input to the window while the pointer is over this program or, with a button held, anywhere on the
// screen. The window that loses the capture receives WM_CAPTURECHANGED immediately.
HWND SetCapture(HWND window);
BOOL ReleaseCapture();

constexpr DWORD TME_LEAVE = 0x00000002;
constexpr DWORD TME_NONCLIENT = 0x00000010;
constexpr DWORD TME_QUERY = 0x40000000; // fills the structure with the current tracking state
constexpr DWORD TME_CANCEL = 0x80000000;
struct TRACKMOUSEEVENT {
    DWORD cbSize;
    DWORD dwFlags;
    HWND hwndTrack;
    DWORD dwHoverTime;
};
// TME_LEAVE requests one WM_MOUSELEAVE (with TME_NONCLIENT, one WM_NCMOUSELEAVE); then tracking ends. The message is
// also generated when the window under a stationary pointer changes, with a WM_MOUSEMOVE for the new window.
BOOL TrackMouseEvent(TRACKMOUSEEVENT* track);

// Both return the state at the time of the last retrieved message, not the current state.
BOOL GetCursorPos(POINT* point);
int GetKeyState(int key); // negative while the key is held; bit 0: toggled on

constexpr WPARAM MK_LBUTTON = 0x0001; // wParam of mouse messages
constexpr WPARAM MK_RBUTTON = 0x0002;
constexpr WPARAM MK_SHIFT = 0x0004;
constexpr WPARAM MK_CONTROL = 0x0008;
constexpr WPARAM MK_MBUTTON = 0x0010;
constexpr WPARAM MK_XBUTTON1 = 0x0020;
constexpr WPARAM MK_XBUTTON2 = 0x0040;
constexpr int WHEEL_DELTA = 120;

// wParam of WM_DROPFILES. The receiver releases it with DragFinish.
using HDROP = struct DroppedFiles*;
BOOL DragQueryPoint(HDROP drop, POINT* point); // client coordinates; FALSE outside the client area
// Returns the path length without the terminator, or the file count for index 0xFFFFFFFF. The buffer may be null.
UINT DragQueryFileW(HDROP drop, UINT index, wchar_t* buffer, UINT size);
void DragFinish(HDROP drop);

constexpr int HTTRANSPARENT = -1; // WM_NCHITTEST: test the window below instead
constexpr int HTNOWHERE = 0;
constexpr int HTCLIENT = 1;
constexpr int HTCAPTION = 2; // dragging here moves the window
constexpr int HTBORDER = 18; // mouse input arrives as non-client messages

constexpr int VK_LBUTTON = 0x01;
constexpr int VK_RBUTTON = 0x02;
constexpr int VK_MBUTTON = 0x04;
constexpr int VK_BACK = 0x08;
constexpr int VK_TAB = 0x09;
constexpr int VK_RETURN = 0x0D;
constexpr int VK_SHIFT = 0x10;
constexpr int VK_CONTROL = 0x11;
constexpr int VK_MENU = 0x12; // Alt
constexpr int VK_PAUSE = 0x13;
constexpr int VK_CAPITAL = 0x14;
constexpr int VK_ESCAPE = 0x1B;
constexpr int VK_SPACE = 0x20;
constexpr int VK_PRIOR = 0x21;
constexpr int VK_NEXT = 0x22;
constexpr int VK_END = 0x23;
constexpr int VK_HOME = 0x24;
constexpr int VK_LEFT = 0x25;
constexpr int VK_UP = 0x26;
constexpr int VK_RIGHT = 0x27;
constexpr int VK_DOWN = 0x28;
constexpr int VK_SNAPSHOT = 0x2C;
constexpr int VK_INSERT = 0x2D;
constexpr int VK_DELETE = 0x2E;
// The key codes of digits and letters are their upper-case characters.
constexpr int VK_LWIN = 0x5B;
constexpr int VK_RWIN = 0x5C;
constexpr int VK_APPS = 0x5D; // the menu key
constexpr int VK_NUMPAD0 = 0x60;
constexpr int VK_MULTIPLY = 0x6A;
constexpr int VK_ADD = 0x6B;
constexpr int VK_SUBTRACT = 0x6D;
constexpr int VK_DECIMAL = 0x6E;
constexpr int VK_DIVIDE = 0x6F;
constexpr int VK_F1 = 0x70;
constexpr int VK_F2 = 0x71;
constexpr int VK_F4 = 0x73;
constexpr int VK_F10 = 0x79;
constexpr int VK_NUMLOCK = 0x90;
constexpr int VK_SCROLL = 0x91;
constexpr int VK_OEM_1 = 0xBA;
constexpr int VK_OEM_PLUS = 0xBB;
constexpr int VK_OEM_COMMA = 0xBC;
constexpr int VK_OEM_MINUS = 0xBD;
constexpr int VK_OEM_PERIOD = 0xBE;
constexpr int VK_OEM_2 = 0xBF;
constexpr int VK_OEM_3 = 0xC0;
constexpr int VK_OEM_4 = 0xDB;
constexpr int VK_OEM_5 = 0xDC;
constexpr int VK_OEM_6 = 0xDD;
constexpr int VK_OEM_7 = 0xDE;

// --- Painting. Device contexts are in gdi.h.

// Adds to the update region; WM_PAINT is generated when no other message is waiting. A null rectangle means the whole
// client area. Does nothing for a null window.
BOOL InvalidateRect(HWND window, const RECT* rect, BOOL erase);
BOOL ValidateRect(HWND window, const RECT* rect);
BOOL UpdateWindow(HWND window); // paints synchronously if anything is invalid

constexpr UINT RDW_INVALIDATE = 0x0001;
constexpr UINT RDW_ERASE = 0x0004;
constexpr UINT RDW_ALLCHILDREN = 0x0080;
constexpr UINT RDW_UPDATENOW = 0x0100; // paints synchronously
constexpr UINT RDW_ERASENOW = 0x0200;
constexpr UINT RDW_FRAME = 0x0400; // also sends WM_NCPAINT
BOOL RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);

constexpr LPARAM PRF_NONCLIENT = 0x02;
constexpr LPARAM PRF_CLIENT = 0x04;
constexpr LPARAM PRF_ERASEBKGND = 0x08;
constexpr LPARAM PRF_CHILDREN = 0x10;

// --- Scroll state. It is only stored for each window: no scroll bar is drawn and no space is reserved.

constexpr int SB_HORZ = 0;
constexpr int SB_VERT = 1;

constexpr int SB_LINEUP = 0; // low word of wParam of WM_HSCROLL and WM_VSCROLL
constexpr int SB_LINEDOWN = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_THUMBPOSITION = 4;
constexpr int SB_THUMBTRACK = 5;
constexpr int SB_TOP = 6;
constexpr int SB_BOTTOM = 7;

constexpr UINT SIF_RANGE = 0x01;
constexpr UINT SIF_PAGE = 0x02;
constexpr UINT SIF_POS = 0x04;
constexpr UINT SIF_TRACKPOS = 0x10;
struct SCROLLINFO {
    UINT cbSize;
    UINT fMask;
    int nMin;
    int nMax;
    UINT nPage;
    int nPos;
    int nTrackPos;
};
// Clamps the position to the range from nMin to nMax - nPage + 1, and returns the resulting position.
int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw);
BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
int SetScrollPos(HWND window, int bar, int position, BOOL redraw); // returns the previous position
int GetScrollPos(HWND window, int bar);

constexpr UINT SW_SCROLLCHILDREN = 0x0001;
constexpr UINT SW_INVALIDATE = 0x0002;
constexpr UINT SW_ERASE = 0x0004;
// Moves the pixels and the children, and invalidates what is uncovered. Returns 0 if there is no such window.
int ScrollWindowEx(HWND window, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                   UINT flags);

// --- Control notifications. WM_NOTIFY carries this header, followed by the control's own data.

struct NMHDR {
    HWND hwndFrom;
    UINT_PTR idFrom;
    int code;
};
