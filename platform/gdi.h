#pragma once
// Drawing: device contexts, the objects selected into them, text, bitmaps and buffered painting.
//
// Coordinates are pixels, moved by the viewport origin; there are no mapping modes. Right and bottom edges lie outside.
// On a fine screen they count those of an ordinary one, while windows and bitmaps are drawn with all that there are.
// Everything is used on the thread that owns the window or made the context. Null and stale handles are legal: the call
// answers FALSE, 0 or null and draws nothing. Measuring and drawing share one font engine, so a text fits the rectangle
// that was measured for it.

#include "platform/errors.h"
#include "platform/windowtypes.h"

// ---- Device contexts

// A window's client area, or the whole window with its bars. A null window gives a context for measuring only.
HDC GetDC(HWND window);
HDC GetWindowDC(HWND window);
int ReleaseDC(HWND window, HDC context);

struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase; // the background is still to be erased
    RECT rcPaint;
};

// Answers WM_PAINT: the context is clipped to what was invalid, which is valid from then on.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// A memory context draws on the bitmap that is selected into it.
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);

// Keeps origin, clip region, colours and selected objects. RestoreDC takes the number that SaveDC gave, which drops the
// later ones too, or counts back from the last with a negative one.
int SaveDC(HDC context);
BOOL RestoreDC(HDC context, int saved);

BOOL GetViewportOrgEx(HDC context, POINT* origin);
BOOL SetViewportOrgEx(HDC context, int x, int y, POINT* previous);
BOOL OffsetViewportOrgEx(HDC context, int x, int y, POINT* previous);

constexpr int LOGPIXELSX = 88;
constexpr int LOGPIXELSY = 90;
int GetDeviceCaps(HDC context, int index);

// number * numerator / denominator, rounded to the nearest; -1 when there is no such 32-bit number.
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

// What region functions answer.
constexpr int REGION_ERROR = 0;
constexpr int NULLREGION = 1;
constexpr int SIMPLEREGION = 2;
constexpr int COMPLEXREGION = 3;

HRGN CreateRectRgn(int left, int top, int right, int bottom);
HRGN CreateEllipticRgn(int left, int top, int right, int bottom);

int IntersectClipRect(HDC context, int left, int top, int right, int bottom);
// The region is in device coordinates: the viewport origin does not move it. It is copied. A null region with RGN_COPY
// takes the clip away; what the context may touch at all stays limited.
int ExtSelectClipRgn(HDC context, HRGN region, int mode);
int GetClipBox(HDC context, RECT* box); // moved by the viewport origin like everything that is drawn

// ---- Objects

// Answers the object that was selected before. Colours, fonts and bitmaps may be deleted while they are selected: the
// context keeps them until it lets go.
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);
BOOL DeleteObject(HGDIOBJ object); // stock objects stay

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

// A system colour can stand in for a brush wherever one is used, in window classes too.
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
    LONG lfHeight; // negative: size of the letters; positive: of the line; 0: the default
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

// A face that is not installed is replaced by one with close widths and the same weight; it never fails for that.
HFONT CreateFontIndirectW(const LOGFONTW* description);

struct BITMAP {
    LONG bmWidth;
    LONG bmHeight;
    WORD bmBitsPixel;
};

// Fills a LOGFONTW (exactly as the font was made from it) or a BITMAP. Answers the bytes written, 0 when the object is
// of another kind or the size does not fit.
int GetObjectW(HGDIOBJ object, int size, void* description);

struct NONCLIENTMETRICSW {
    UINT cbSize;
    LOGFONTW lfMessageFont;
};
constexpr UINT SPI_GETNONCLIENTMETRICS = 0x29;
BOOL SystemParametersInfoW(UINT action, UINT size, void* data, UINT flags);

// ---- Shapes

int FillRect(HDC context, const RECT* rectangle, HBRUSH brush);
// With the selected pen and brush. The pen runs along the edge, centred on it when it is wider than 1.
BOOL Rectangle(HDC context, int left, int top, int right, int bottom);

struct TRIVERTEX {
    LONG x;
    LONG y;
    WORD Red; // 16 bits: 0xFF00 is full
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
constexpr COLORREF CLR_INVALID = 0xFFFFFFFF; // as a text colour: black

COLORREF SetTextColor(HDC context, COLORREF color);
COLORREF GetTextColor(HDC context);
COLORREF SetBkColor(HDC context, COLORREF color);
int SetBkMode(HDC context, int mode);

constexpr UINT ETO_OPAQUE = 0x2;
constexpr UINT ETO_CLIPPED = 0x4;
// One line, its top left corner at the point. ETO_OPAQUE fills the rectangle with the background colour first; the text
// may be empty.
BOOL ExtTextOutW(HDC context, int x, int y, UINT options, const RECT* rectangle, const wchar_t* text, UINT length);
BOOL GetTextExtentPoint32W(HDC context, const wchar_t* text, int length, SIZE* size);

constexpr UINT DT_TOP = 0x0;
constexpr UINT DT_LEFT = 0x0;
constexpr UINT DT_CENTER = 0x1;
constexpr UINT DT_RIGHT = 0x2;
constexpr UINT DT_VCENTER = 0x4; // this and DT_BOTTOM only with DT_SINGLELINE
constexpr UINT DT_BOTTOM = 0x8;
constexpr UINT DT_WORDBREAK = 0x10;
constexpr UINT DT_SINGLELINE = 0x20;
constexpr UINT DT_EXPANDTABS = 0x40; // to columns of eight characters; without it a tab is a space
constexpr UINT DT_NOCLIP = 0x100;
constexpr UINT DT_EXTERNALLEADING = 0x200;
constexpr UINT DT_CALCRECT = 0x400;        // sets the rectangle to the size of the text and draws nothing
constexpr UINT DT_NOPREFIX = 0x800;        // always so: "&" is an ordinary character
constexpr UINT DT_EDITCONTROL = 0x2000;    // breaks long words too, and leaves out a last line that is partly visible
constexpr UINT DT_PATH_ELLIPSIS = 0x4000;  // shortens a path in its middle
constexpr UINT DT_END_ELLIPSIS = 0x8000;   // shortens the last line that there is room for
constexpr UINT DT_WORD_ELLIPSIS = 0x40000; // shortens every line
constexpr UINT DT_RTLREADING = 0x20000;
// Accepted and without effect here.
constexpr UINT DT_TABSTOP = 0x80;
constexpr UINT DT_INTERNAL = 0x1000;
constexpr UINT DT_MODIFYSTRING = 0x10000;
constexpr UINT DT_NOFULLWIDTHCHARBREAK = 0x80000;
constexpr UINT DT_HIDEPREFIX = 0x100000;
constexpr UINT DT_PREFIXONLY = 0x200000;

// Lines break at CR, LF, CR LF and LF CR, and between words with DT_WORDBREAK when the rectangle has a width. A length
// of -1 means up to the null character. Answers the height of the text.
int DrawTextExW(HDC context, const wchar_t* text, int length, RECT* rectangle, UINT format);

// ---- Bitmaps

// Opaque and black at first. CImage (image.h) makes bitmaps with alpha.
HBITMAP CreateCompatibleBitmap(HDC context, int width, int height);

constexpr DWORD SRCCOPY = 0x00CC0020;
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation);
BOOL StretchBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation);
// Leaves out the pixels that have the given colour.
BOOL TransparentBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                    int sourceWidth, int sourceHeight, COLORREF transparent);

constexpr BYTE AC_SRC_OVER = 0;
constexpr BYTE AC_SRC_ALPHA = 1;
struct BLENDFUNCTION {
    BYTE BlendOp;
    BYTE BlendFlags;
    BYTE SourceConstantAlpha; // times the alpha of each pixel, with AC_SRC_ALPHA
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
// Copies rows of the bitmap as 32-bit pixels. `lines` counts from the bottom row when the height is positive. Answers
// the number of rows copied.
int GetDIBits(HDC context, HBITMAP bitmap, UINT firstLine, UINT lines, void* bits, const BITMAPINFOHEADER* header);

// ---- Buffered painting

using HPAINTBUFFER = struct PaintBuffer*;
enum BP_BUFFERFORMAT {
    BPBF_COMPATIBLEBITMAP = 0,
};
struct BP_PAINTPARAMS {
    DWORD cbSize;
    DWORD dwFlags;
};

// Between these two the thread keeps its buffers, so that repainting allocates nothing.
HRESULT BufferedPaintInit();
HRESULT BufferedPaintUnInit();

// The buffer's context has the coordinates of the target and shows at first what the target shows. Null when there is
// nothing to paint into: paint straight into the target then.
HPAINTBUFFER BeginBufferedPaint(HDC target, const RECT* rectangle, BP_BUFFERFORMAT format,
                                const BP_PAINTPARAMS* parameters, HDC* buffer);
HRESULT EndBufferedPaint(HPAINTBUFFER buffer, BOOL update);
