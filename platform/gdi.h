#pragma once
// Drawing: device contexts, the objects selected into them, text, bitmaps and buffered painting.
//
// Coordinates are pixels, offset by the viewport origin; there are no mapping modes. Right and bottom edges are
// exclusive. On a high-DPI screen coordinates are logical pixels, while windows and bitmaps are drawn at full
// resolution. Use a context only on the thread that owns the window or created the context. Null and stale handles are
// allowed: the call returns FALSE, 0 or null and draws nothing. Measuring and drawing use the same font engine, so a
// text fits the rectangle that was measured for it.

#include "platform/errors.h"
#include "platform/windowtypes.h"

// ---- Device contexts

// A context for the client area, or for the whole window with its bars. With a null window it can only measure.
HDC GetDC(HWND window);
HDC GetWindowDC(HWND window);
int ReleaseDC(HWND window, HDC context);

struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase; // the background still needs erasing
    RECT rcPaint;
};

// Call in WM_PAINT. Returns a context clipped to the update region, and validates that region.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// A memory context draws on the bitmap that is selected into it.
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);

// Saves origin, clip region, colours and selected objects. RestoreDC takes a number that SaveDC returned, or a negative
// number that counts back from the last saved state; later states are discarded.
int SaveDC(HDC context);
BOOL RestoreDC(HDC context, int saved);

BOOL GetViewportOrgEx(HDC context, POINT* origin);
BOOL SetViewportOrgEx(HDC context, int x, int y, POINT* previous);
BOOL OffsetViewportOrgEx(HDC context, int x, int y, POINT* previous);

// Returns number * numerator / denominator, rounded to nearest; -1 on 32-bit overflow or division by zero.
constexpr int MulDiv(int number, int numerator, int denominator)
{
    if (denominator == 0)
        return -1;
    const int64_t product = int64_t(number) * numerator * (denominator < 0 ? -1 : 1);
    const int64_t divisor = denominator < 0 ? -int64_t(denominator) : denominator;
    const int64_t result = (product + (product < 0 ? -divisor : divisor) / 2) / divisor;
    return result == int32_t(result) ? int(result) : -1;
}

// ---- Clipping

constexpr int RGN_AND = 1;
constexpr int RGN_OR = 2;
constexpr int RGN_XOR = 3;
constexpr int RGN_DIFF = 4;
constexpr int RGN_COPY = 5;

// Return values of the region functions.
constexpr int REGION_ERROR = 0;
constexpr int NULLREGION = 1;
constexpr int SIMPLEREGION = 2;
constexpr int COMPLEXREGION = 3;

HRGN CreateRectRgn(int left, int top, int right, int bottom);
HRGN CreateEllipticRgn(int left, int top, int right, int bottom);

int IntersectClipRect(HDC context, int left, int top, int right, int bottom);
// The region is copied. It is in device coordinates, so the viewport origin does not apply. A null region with RGN_COPY
// removes the clip region; drawing stays limited to the context's own area.
int ExtSelectClipRgn(HDC context, HRGN region, int mode);
int GetClipBox(HDC context, RECT* box); // in logical coordinates (the viewport origin applies)

// ---- Objects

// Returns the previously selected object. Pens, brushes, fonts and bitmaps may be deleted while selected: the context
// keeps them alive until they are deselected.
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);
BOOL DeleteObject(HGDIOBJ object); // stock objects are never deleted

constexpr int WHITE_BRUSH = 0;
constexpr int BLACK_BRUSH = 4;
constexpr int NULL_BRUSH = 5;
constexpr int BLACK_PEN = 7;
constexpr int NULL_PEN = 8;
constexpr int DEFAULT_GUI_FONT = 17;
HGDIOBJ GetStockObject(int index);

constexpr int PS_SOLID = 0;
HPEN CreatePen(int style, int width, COLORREF color);
HBRUSH CreateSolidBrush(COLORREF color);

constexpr int COLOR_WINDOW = 5;
constexpr int COLOR_WINDOWFRAME = 6;
constexpr int COLOR_WINDOWTEXT = 8;
constexpr int COLOR_HIGHLIGHT = 13;
constexpr int COLOR_HIGHLIGHTTEXT = 14;
constexpr int COLOR_BTNFACE = 15;
constexpr int COLOR_GRAYTEXT = 17;
constexpr int COLOR_INFOTEXT = 23;
constexpr int COLOR_INFOBK = 24;
constexpr int COLOR_HOTLIGHT = 26;
COLORREF GetSysColor(int index);

// A system colour can be used wherever a brush is expected, including window classes.
inline HBRUSH SystemColorBrush(int index)
{
    return reinterpret_cast<HBRUSH>(uintptr_t(index) + 1);
}

constexpr int LF_FACESIZE = 32;
constexpr int FW_LIGHT = 300;
constexpr int FW_NORMAL = 400;
constexpr int FW_SEMIBOLD = 600;
constexpr int FW_BOLD = 700;

struct LOGFONTW {
    LONG lfHeight; // negative: character height; positive: line height; 0: default
    LONG lfWidth;
    LONG lfEscapement; // tenths of a degree, counter-clockwise
    LONG lfOrientation;
    LONG lfWeight;
    BYTE lfItalic;
    BYTE lfUnderline;
    BYTE lfStrikeOut;
    BYTE lfCharSet;
    BYTE lfOutPrecision;
    BYTE lfClipPrecision;
    BYTE lfQuality;
    BYTE lfPitchAndFamily;
    wchar_t lfFaceName[LF_FACESIZE];
};

// A face that is not installed is no error: a face with similar widths and the same weight is substituted.
HFONT CreateFontIndirectW(const LOGFONTW* description);

struct BITMAP {
    LONG bmWidth;
    LONG bmHeight;
    WORD bmBitsPixel;
};

// Fills a LOGFONTW (exactly as passed at creation) or a BITMAP. Returns the number of bytes written, or 0 if the object
// has another type or the size is wrong.
int GetObjectW(HGDIOBJ object, int size, void* description);

struct NONCLIENTMETRICSW {
    UINT cbSize;
    LOGFONTW lfMessageFont;
};
constexpr UINT SPI_GETNONCLIENTMETRICS = 0x29;
BOOL SystemParametersInfoW(UINT action, UINT size, void* data, UINT flags);

// ---- Shapes

int FillRect(HDC context, const RECT* rectangle, HBRUSH brush);
// These use the selected pen and brush. A pen wider than 1 is centred on the edge.
BOOL Rectangle(HDC context, int left, int top, int right, int bottom);

struct TRIVERTEX {
    LONG x;
    LONG y;
    WORD Red; // 16 bits; 0xFF00 is full intensity
    WORD Green;
    WORD Blue;
    WORD Alpha;
};
struct GRADIENT_RECT {
    ULONG UpperLeft; // index of a vertex
    ULONG LowerRight;
};
constexpr ULONG GRADIENT_FILL_RECT_H = 0;
constexpr ULONG GRADIENT_FILL_RECT_V = 1;
BOOL GradientFill(HDC context, const TRIVERTEX* vertices, ULONG vertexCount, const GRADIENT_RECT* mesh, ULONG meshCount,
                  ULONG mode);

// ---- Text

constexpr int TRANSPARENT = 1;
constexpr int OPAQUE = 2;
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF; // drawn as black when used as a text colour

COLORREF SetTextColor(HDC context, COLORREF color);
COLORREF GetTextColor(HDC context);
COLORREF SetBkColor(HDC context, COLORREF color);
int SetBkMode(HDC context, int mode);

constexpr UINT ETO_OPAQUE = 0x2;
constexpr UINT ETO_CLIPPED = 0x4;
// Draws one line with its top left corner at (x, y). ETO_OPAQUE first fills the rectangle with the background colour;
// the text may be empty.
BOOL ExtTextOutW(HDC context, int x, int y, UINT options, const RECT* rectangle, const wchar_t* text, UINT length);
BOOL GetTextExtentPoint32W(HDC context, const wchar_t* text, int length, SIZE* size);

constexpr UINT DT_TOP = 0x0;
constexpr UINT DT_LEFT = 0x0;
constexpr UINT DT_CENTER = 0x1;
constexpr UINT DT_RIGHT = 0x2;
constexpr UINT DT_VCENTER = 0x4; // like DT_BOTTOM, requires DT_SINGLELINE
constexpr UINT DT_BOTTOM = 0x8;
constexpr UINT DT_WORDBREAK = 0x10;
constexpr UINT DT_SINGLELINE = 0x20;
constexpr UINT DT_EXPANDTABS = 0x40; // tab stops every eight characters; otherwise a tab is a space
constexpr UINT DT_NOCLIP = 0x100;
constexpr UINT DT_EXTERNALLEADING = 0x200;
constexpr UINT DT_CALCRECT = 0x400;        // sets the rectangle to the size of the text and draws nothing
constexpr UINT DT_NOPREFIX = 0x800;        // always in effect: "&" is an ordinary character
constexpr UINT DT_EDITCONTROL = 0x2000;    // also breaks long words, and omits a partly visible last line
constexpr UINT DT_PATH_ELLIPSIS = 0x4000;  // shortens a path in its middle
constexpr UINT DT_END_ELLIPSIS = 0x8000;   // shortens the last line that fits
constexpr UINT DT_WORD_ELLIPSIS = 0x40000; // shortens every line
constexpr UINT DT_RTLREADING = 0x20000;
// Accepted but ignored.
constexpr UINT DT_TABSTOP = 0x80;
constexpr UINT DT_INTERNAL = 0x1000;
constexpr UINT DT_MODIFYSTRING = 0x10000;
constexpr UINT DT_NOFULLWIDTHCHARBREAK = 0x80000;
constexpr UINT DT_HIDEPREFIX = 0x100000;
constexpr UINT DT_PREFIXONLY = 0x200000;

// Lines break at CR, LF, CR LF and LF CR, and between words with DT_WORDBREAK when the rectangle has a width. A length
// of -1 means up to the null character. Returns the height of the text.
int DrawTextExW(HDC context, const wchar_t* text, int length, RECT* rectangle, UINT format);

// ---- Bitmaps

// The bitmap is initially opaque black. Use CImage (image.h) for bitmaps with alpha.
HBITMAP CreateCompatibleBitmap(HDC context, int width, int height);

constexpr DWORD SRCCOPY = 0x00CC0020;
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation);
BOOL StretchBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation);

constexpr BYTE AC_SRC_OVER = 0;
constexpr BYTE AC_SRC_ALPHA = 1;
struct BLENDFUNCTION {
    BYTE BlendOp;
    BYTE BlendFlags;
    BYTE SourceConstantAlpha; // with AC_SRC_ALPHA, multiplied by each pixel's alpha
    BYTE AlphaFormat;
};
BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend);

constexpr DWORD BI_RGB = 0;
struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth;
    LONG biHeight; // positive: the bottom row comes first
    WORD biPlanes;
    WORD biBitCount; // 32: blue, green, red, alpha
    DWORD biCompression;
    DWORD biSizeImage;
    LONG biXPelsPerMeter;
    LONG biYPelsPerMeter;
    DWORD biClrUsed;
    DWORD biClrImportant;
};

// ---- Buffered painting

using HPAINTBUFFER = struct PaintBuffer*;
enum BP_BUFFERFORMAT {
    BPBF_COMPATIBLEBITMAP = 0,
};
struct BP_PAINTPARAMS {
    DWORD cbSize;
    DWORD dwFlags;
};

// Between these two calls the thread caches its buffers, so that repainting does not allocate.
HRESULT BufferedPaintInit();
HRESULT BufferedPaintUnInit();

// The buffer's context uses the target's coordinates and starts with the target's content. Returns null if no buffer is
// available; the caller then paints directly on the target.
HPAINTBUFFER BeginBufferedPaint(HDC target, const RECT* rectangle, BP_BUFFERFORMAT format,
                                const BP_PAINTPARAMS* parameters, HDC* buffer);
HRESULT EndBufferedPaint(HPAINTBUFFER buffer, BOOL update);
