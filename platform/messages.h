#pragma once
// Window and thread messages, and timers, which are delivered as messages.
//
// Every thread has its own queue, created on first use. Messages are retrieved in this order: sent by other threads,
// posted (first in, first out across all posting threads), WM_QUIT, input, WM_PAINT, WM_TIMER. Loops may nest to any
// depth. An exception that escapes a window or timer procedure is caught and passed to the exception hook; the call
// returns 0 and the loop continues.

#include "platform/errors.h"
#include "platform/windowtypes.h"

constexpr UINT WM_NULL = 0x0000;
constexpr UINT WM_CREATE = 0x0001; // lParam: CREATESTRUCTW*; return -1 to fail the creation
constexpr UINT WM_DESTROY = 0x0002;
constexpr UINT WM_MOVE = 0x0003; // lParam: position of the client area, in parent client or screen coordinates
constexpr UINT WM_SIZE = 0x0005; // wParam: SIZE_*; lParam: size of the client area
constexpr UINT WM_ACTIVATE = 0x0006;
constexpr UINT WM_SETFOCUS = 0x0007;  // wParam: the window that lost the focus
constexpr UINT WM_KILLFOCUS = 0x0008; // wParam: the window that receives the focus
constexpr UINT WM_ENABLE = 0x000A;
constexpr UINT WM_SETTEXT = 0x000C;
constexpr UINT WM_GETTEXT = 0x000D;
constexpr UINT WM_GETTEXTLENGTH = 0x000E;
constexpr UINT WM_PAINT = 0x000F;
constexpr UINT WM_CLOSE = 0x0010;
constexpr UINT WM_QUIT = 0x0012; // ends a loop; wParam: exit code
constexpr UINT WM_ERASEBKGND = 0x0014;
constexpr UINT WM_SHOWWINDOW = 0x0018;
constexpr UINT WM_SETCURSOR = 0x0020; // wParam: window under the pointer; lParam: hit code, message
constexpr UINT WM_VKEYTOITEM = 0x002E;
constexpr UINT WM_CHARTOITEM = 0x002F;
constexpr UINT WM_SETFONT = 0x0030;
constexpr UINT WM_GETFONT = 0x0031;
constexpr UINT WM_WINDOWPOSCHANGED = 0x0047; // lParam: WINDOWPOS*
constexpr UINT WM_NOTIFY = 0x004E;           // lParam: NMHDR*
constexpr UINT WM_CONTEXTMENU = 0x007B;      // lParam: screen point, (-1, -1) from the keyboard
constexpr UINT WM_NCCREATE = 0x0081;
constexpr UINT WM_NCDESTROY = 0x0082; // the last message of a window
constexpr UINT WM_NCCALCSIZE = 0x0083;
constexpr UINT WM_NCHITTEST = 0x0084;
constexpr UINT WM_NCPAINT = 0x0085; // wParam 1: the whole frame
constexpr UINT WM_NCMOUSEMOVE = 0x00A0;
constexpr UINT WM_NCLBUTTONDOWN = 0x00A1;
constexpr UINT WM_NCLBUTTONUP = 0x00A2;
constexpr UINT WM_NCXBUTTONDBLCLK = 0x00AD; // the last of the non-client mouse messages
constexpr UINT WM_KEYFIRST = 0x0100;
constexpr UINT WM_KEYDOWN = 0x0100;
constexpr UINT WM_KEYUP = 0x0101;
constexpr UINT WM_CHAR = 0x0102;
constexpr UINT WM_SYSKEYDOWN = 0x0104; // keys pressed while Alt is held, and F10
constexpr UINT WM_SYSKEYUP = 0x0105;
constexpr UINT WM_KEYLAST = 0x0109;
constexpr UINT WM_COMMAND = 0x0111;
constexpr UINT WM_TIMER = 0x0113;
constexpr UINT WM_HSCROLL = 0x0114;
constexpr UINT WM_VSCROLL = 0x0115;
constexpr UINT WM_CTLCOLORMSGBOX = 0x0132;
constexpr UINT WM_CTLCOLOREDIT = 0x0133;
constexpr UINT WM_CTLCOLORSTATIC = 0x0138;
constexpr UINT WM_MOUSEFIRST = 0x0200;
constexpr UINT WM_MOUSEMOVE = 0x0200; // lParam of mouse messages: client point; non-client ones and the wheel: screen
constexpr UINT WM_LBUTTONDOWN = 0x0201;
constexpr UINT WM_LBUTTONUP = 0x0202;
constexpr UINT WM_LBUTTONDBLCLK = 0x0203; // replaces the second press; only for classes with CS_DBLCLKS
constexpr UINT WM_RBUTTONDOWN = 0x0204;
constexpr UINT WM_RBUTTONUP = 0x0205;
constexpr UINT WM_RBUTTONDBLCLK = 0x0206;
constexpr UINT WM_MBUTTONDOWN = 0x0207;
constexpr UINT WM_MBUTTONDBLCLK = 0x0209;
constexpr UINT WM_MOUSEWHEEL = 0x020A; // high word of wParam: 120 for each notch, away from the user is positive
constexpr UINT WM_XBUTTONDOWN = 0x020B;
constexpr UINT WM_MOUSEHWHEEL = 0x020E; // to the right is positive
constexpr UINT WM_MOUSELAST = 0x020E;
constexpr UINT WM_PARENTNOTIFY = 0x0210;
constexpr UINT WM_CAPTURECHANGED = 0x0215; // lParam: the window that receives the capture
constexpr UINT WM_DROPFILES = 0x0233;
constexpr UINT WM_NCMOUSELEAVE = 0x02A2;
constexpr UINT WM_MOUSELEAVE = 0x02A3;
constexpr UINT WM_CUT = 0x0300;
constexpr UINT WM_COPY = 0x0301;
constexpr UINT WM_PASTE = 0x0302;
constexpr UINT WM_CLEAR = 0x0303;
constexpr UINT WM_UNDO = 0x0304;
constexpr UINT WM_PRINT = 0x0317; // wParam: HDC; lParam: PRF_*
constexpr UINT WM_PRINTCLIENT = 0x0318;
constexpr UINT WM_USER = 0x0400; // first of the messages private to a window class

constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;

// Posts to the thread that owns the window; a null window posts to the calling thread. May be called from any thread.
// Returns FALSE if the window no longer exists; the caller then still owns the message's payload.
BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Posts a message without a window: the thread's message filters see it, and DispatchMessageW ignores it. Returns FALSE
// if this process has no such thread.
BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);

// Calls the window procedure and returns its result. On the window's own thread the call is direct. From another thread
// it blocks until the window's thread processes the message (in GetMessageW, PeekMessageW or its own blocked send), and
// meanwhile processes messages sent to the caller's windows. Returns 0 with ERROR_INVALID_WINDOW_HANDLE if the window
// is destroyed before it receives the message.
LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Like SendMessageW, for messages that own a payload. Returns FALSE if no window procedure received the message; the
// caller then still owns the payload.
BOOL TrySendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result);

// Waits for a message and removes it from the queue. Returns 0 for WM_QUIT, -1 for an invalid window, otherwise 1.
// `window` restricts the messages to that window and its children, `first` and `last` (unless both are 0) to a range of
// message numbers. WM_QUIT is never filtered out.
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last);
// Checks the queue without waiting. Processes messages sent by other threads even if it removes nothing.
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
// Generates the WM_CHAR for a WM_KEYDOWN as the next input message. It is discarded if its window is destroyed.
BOOL TranslateMessage(const MSG* message);
LRESULT DispatchMessageW(const MSG* message);
// Makes this thread's loop exit once no posted message is left. A nested loop that receives WM_QUIT must repost it for
// the outer loop.
void PostQuitMessage(int exitCode);

// Starts or restarts a timer. Returns the id that its WM_TIMER will carry, or 0 on failure. At most one WM_TIMER is
// pending for each timer. Without a window (or with the id 0) the timer gets a new id that is unique in the process,
// and fires on the calling thread.
UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure);
// No WM_TIMER of this timer is delivered afterwards. Returns FALSE if there is no such timer.
BOOL KillTimer(HWND window, UINT_PTR id);

// Releases the payload of a posted message that cannot be delivered, because it has no window or its window or thread
// no longer exists. Called on the thread that detects this, with no lock held.
using UndeliveredMessageHook = void (*)(const MSG& message);
void SetUndeliveredMessageHook(UINT message, UndeliveredMessageHook hook);

// Called inside the catch block for an exception that escaped a procedure, so `throw;` rethrows it. `where` names the
// kind of procedure. Without a hook the exception is reported on standard error.
using ProcedureExceptionHook = void (*)(const wchar_t* where, UINT message);
void SetProcedureExceptionHook(ProcedureExceptionHook hook);
