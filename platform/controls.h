#pragma once
// The built-in controls: "STATIC", "EDIT", "RICHEDIT50W", "SysDateTimePick32" and "tooltips_class32".
//
// They are ordinary window classes: create them with CreateWindowExW, or superclass them with GetClassInfoExW. All
// operations are messages and are complete when SendMessageW returns. A control notifies its parent by WM_COMMAND and
// WM_NOTIFY, and also paints into the device context of WM_PRINTCLIENT. It requests its colours from the parent
// (WM_CTLCOLOREDIT, WM_CTLCOLORSTATIC; 0 selects the default colours).
//
// Positions in a text count characters. A line end counts as two (CR LF) in "EDIT" and as one (CR) in "RICHEDIT50W".

#include "platform/gdi.h"
#include "platform/window.h"

// --- "EDIT"

constexpr DWORD ES_LEFT = 0x0000;
constexpr DWORD ES_CENTER = 0x0001;
constexpr DWORD ES_RIGHT = 0x0002;
constexpr DWORD ES_MULTILINE = 0x0004;
constexpr DWORD ES_UPPERCASE = 0x0008;
constexpr DWORD ES_LOWERCASE = 0x0010;
constexpr DWORD ES_PASSWORD = 0x0020; // shows a dot for each character and disables copying
constexpr DWORD ES_AUTOVSCROLL = 0x0040;
constexpr DWORD ES_AUTOHSCROLL = 0x0080; // without it a multi-line text wraps
constexpr DWORD ES_NOHIDESEL = 0x0100;
constexpr DWORD ES_OEMCONVERT = 0x0400;
constexpr DWORD ES_READONLY = 0x0800;
constexpr DWORD ES_WANTRETURN = 0x1000;
constexpr DWORD ES_NUMBER = 0x2000; // digits only, when typed

constexpr UINT EM_GETSEL = 0x00B0; // wParam, lParam: DWORD* for start and end, or null
constexpr UINT EM_SETSEL = 0x00B1; // wParam: start, lParam: end; (0, -1) is everything
constexpr UINT EM_GETRECT = 0x00B2;
constexpr UINT EM_SETRECT = 0x00B3;
constexpr UINT EM_LINESCROLL = 0x00B6; // wParam: characters, lParam: lines; relative
constexpr UINT EM_SCROLLCARET = 0x00B7;
constexpr UINT EM_GETLINECOUNT = 0x00BA;
constexpr UINT EM_LINEINDEX = 0x00BB;  // wParam: line, -1 for the caret's; returns the position of its first character
constexpr UINT EM_LINELENGTH = 0x00C1; // wParam: a position in the line
constexpr UINT EM_LIMITTEXT = 0x00C5;  // limits typing and pasting, not text that is set
constexpr UINT EM_CANUNDO = 0x00C6;
constexpr UINT EM_UNDO = 0x00C7;
constexpr UINT EM_REDO = WM_USER + 84;
constexpr UINT EM_GETFIRSTVISIBLELINE = 0x00CE;
constexpr UINT EM_SETMARGINS = 0x00D3; // wParam: EC_*; lParam: left in the low, right in the high word
constexpr UINT EM_GETMARGINS = 0x00D4;
constexpr UINT EM_POSFROMCHAR = 0x00D6; // wParam: position; returns the client point
constexpr UINT EM_SHOWBALLOONTIP = 0x1503;

// Sent to the window with the focus while the user composes characters with an input method. Finished ones arrive as
// WM_CHAR.
constexpr UINT WM_IME_ENDCOMPOSITION = 0x010E; // finish the text as it stands: a click or a change of focus follows
constexpr UINT WM_IME_COMPOSITION = 0x010F;    // lParam: const ComposedText*

struct CHARRANGE {
    LONG cpMin;
    LONG cpMax; // -1: to the end
};

// An input method counts in UTF-16 units.
struct ComposedText {
    std::u16string text = {}; // all that is composed so far
    LONG caret = 0;           // in `text`
    CHARRANGE converted = {}; // the part of `text` that the user is choosing characters for
    // The window's text to delete first: cpMin counts from the start of the selection, cpMax from its end.
    CHARRANGE deleted = {};
};

constexpr WPARAM EC_LEFTMARGIN = 0x0001;
constexpr WPARAM EC_RIGHTMARGIN = 0x0002;
constexpr WPARAM EC_USEFONTINFO = 0xFFFF; // sets both margins to the given values

constexpr int TTI_NONE = 0;
constexpr int TTI_INFO = 1;
constexpr int TTI_WARNING = 2;
constexpr int TTI_ERROR = 3;

// The balloon points at the caret and stays open when code sets or selects text. It closes on the next key press, on
// loss of focus, or after a few seconds.
struct EDITBALLOONTIP {
    DWORD cbStruct;
    const wchar_t* pszTitle;
    const wchar_t* pszText;
    int ttiIcon;
};

// High word of wParam of WM_COMMAND. Every change of the text, by the user or by code, sends EN_UPDATE (before it is
// painted) and EN_CHANGE.
constexpr UINT EN_SETFOCUS = 0x0100;
constexpr UINT EN_KILLFOCUS = 0x0200;
constexpr UINT EN_CHANGE = 0x0300;
constexpr UINT EN_UPDATE = 0x0400;
constexpr UINT EN_HSCROLL = 0x0601;
constexpr UINT EN_VSCROLL = 0x0602;

// --- "RICHEDIT50W". It also accepts the messages above, except those for lines, margins and balloons.

struct TEXTRANGEW {
    CHARRANGE chrg;
    wchar_t* lpstrText; // buffer for the range and a terminating null
};
struct SETTEXTEX {
    DWORD flags;
    UINT codepage;
};
struct GETTEXTEX {
    DWORD cb; // buffer size in bytes
    DWORD flags;
    UINT codepage;
};
constexpr DWORD ST_DEFAULT = 0;
constexpr DWORD GT_NOHIDDENTEXT = 8;
constexpr UINT CP_UTF8 = 65001;
constexpr UINT CP_UTF16 = 1200; // wide characters

// Finds word boundaries. `action` is one of WB_*; WB_CLASSIFY returns a class and WBF_* flags.
using EDITWORDBREAKPROC = int (*)(const wchar_t* text, int index, int count, int action);
constexpr int WB_LEFT = 0;
constexpr int WB_RIGHT = 1;
constexpr int WB_ISDELIMITER = 2;
constexpr int WB_CLASSIFY = 3;
constexpr int WB_MOVEWORDLEFT = 4;
constexpr int WB_MOVEWORDRIGHT = 5;
constexpr int WB_LEFTBREAK = 6;
constexpr int WB_RIGHTBREAK = 7;
constexpr int WBF_CLASS = 0x0F;
constexpr int WBF_ISWHITE = 0x10;
constexpr int WBF_BREAKLINE = 0x20;
constexpr int WBF_BREAKAFTER = 0x40;

// lParam: EDITWORDBREAKPROC. Decides where lines wrap, and what the word keys and a double click take for a word.
constexpr UINT EM_SETWORDBREAKPROC = 0x00D0;
constexpr UINT EM_CANPASTE = WM_USER + 50;
constexpr UINT EM_EXGETSEL = WM_USER + 52; // lParam: CHARRANGE*
constexpr UINT EM_EXSETSEL = WM_USER + 55;
constexpr UINT EM_SELECTIONTYPE = WM_USER + 66; // SEL_*
constexpr UINT EM_SETBKGNDCOLOR = WM_USER + 67;
constexpr UINT EM_SETEVENTMASK = WM_USER + 69; // lParam: ENM_*; only these notifications are sent
constexpr UINT EM_GETTEXTRANGE = WM_USER + 75; // lParam: TEXTRANGEW*; returns the number of characters copied
constexpr UINT EM_AUTOURLDETECT = WM_USER + 91;
constexpr UINT EM_GETTEXTEX = WM_USER + 94; // wParam: GETTEXTEX*; lParam: the buffer
// wParam: SETTEXTEX*; lParam: UTF-8 bytes. Replaces all text. Text that begins with {\rtf or {\urtf is rich text.
constexpr UINT EM_SETTEXTEX = WM_USER + 97;
constexpr UINT EM_GETSCROLLPOS = WM_USER + 221; // lParam: POINT*, pixels
constexpr UINT EM_SETSCROLLPOS = WM_USER + 222;
constexpr UINT EM_SETDEFAULTTABSTOP = WM_USER + 400; // lParam: twips, 1440 to the inch

constexpr int SEL_EMPTY = 0;
constexpr int SEL_TEXT = 1;

constexpr DWORD ENM_SCROLL = 0x00000004;
constexpr DWORD ENM_MOUSEEVENTS = 0x00020000;
constexpr DWORD ENM_REQUESTRESIZE = 0x00040000;
constexpr DWORD ENM_LINK = 0x04000000;

constexpr WPARAM AURL_ENABLEURL = 1;
constexpr WPARAM AURL_ENABLEEMAILADDR = 2;
constexpr WPARAM AURL_ENABLETELNO = 4;         // "+49 30 1234567" and "tel:..."
constexpr WPARAM AURL_ENABLEEAURLS = 8;        // addresses, which may contain East Asian characters
constexpr WPARAM AURL_ENABLEDRIVELETTERS = 16; // "C:\folder"
constexpr WPARAM AURL_DISABLEMIXEDLGC = 32;    // no names that mix Latin, Greek and Cyrillic letters

constexpr int EN_REQUESTRESIZE = 0x0701; // the height that the text needs has changed
constexpr int EN_LINK = 0x070B;          // a mouse button event on a link

struct REQRESIZE {
    NMHDR nmhdr;
    RECT rc;
};
struct ENLINK {
    NMHDR nmhdr;
    UINT msg;
    WPARAM wParam;
    LPARAM lParam;
    CHARRANGE chrg;
    const wchar_t* address; // of a hyperlink in rich text, which may show another text; otherwise the link's text
};

// --- "SysDateTimePick32"

constexpr DWORD DTS_SHORTDATEFORMAT = 0x00;
constexpr DWORD DTS_UPDOWN = 0x01;   // step buttons in place of the drop-down calendar
constexpr DWORD DTS_SHOWNONE = 0x02; // adds a check box; unchecked means no date
constexpr DWORD DTS_LONGDATEFORMAT = 0x04;
constexpr DWORD DTS_TIMEFORMAT = 0x09;
constexpr DWORD DTS_SHORTDATECENTURYFORMAT = 0x0C;
constexpr DWORD DTS_APPCANPARSE = 0x10;
constexpr DWORD DTS_RIGHTALIGN = 0x20;

constexpr WPARAM GDT_VALID = 0;
constexpr WPARAM GDT_NONE = 1;
constexpr WPARAM GDTR_MIN = 1;
constexpr WPARAM GDTR_MAX = 2;

constexpr UINT DTM_GETSYSTEMTIME = 0x1001; // lParam: SYSTEMTIME*; returns GDT_*
constexpr UINT DTM_SETSYSTEMTIME = 0x1002; // wParam: GDT_*
constexpr UINT DTM_SETRANGE = 0x1004;      // wParam: GDTR_*, lParam: SYSTEMTIME[2]; an omitted limit is unchanged
constexpr UINT DTM_SETFORMATW = 0x1032;    // yyyy, MM, dd, HH, mm, ss, tt and the like, 'quoted text'; null: default
constexpr UINT DTM_GETMONTHCAL = 0x1008;   // returns the window of the drop-down calendar while that is open

constexpr int DTN_DATETIMECHANGE = -759; // the user changed the value
struct NMDATETIMECHANGE {
    NMHDR nmhdr;
    DWORD dwFlags; // GDT_*
    SYSTEMTIME st;
};

// --- "tooltips_class32"

constexpr DWORD TTS_NOPREFIX = 0x02;
constexpr UINT TTF_IDISHWND = 0x0001; // uId is the window that the tip is for
constexpr UINT TTF_SUBCLASS = 0x0010; // the tooltip monitors that window's mouse messages itself
constexpr UINT TTM_ACTIVATE = WM_USER + 1;
constexpr UINT TTM_SETMAXTIPWIDTH = WM_USER + 24; // lParam: pixels; longer texts wrap
constexpr UINT TTM_ADDTOOLW = WM_USER + 50;

struct TOOLINFOW {
    UINT cbSize;
    UINT uFlags;
    HWND hwnd;
    UINT_PTR uId;
    RECT rect;
    const wchar_t* lpszText;
};
