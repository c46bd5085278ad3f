// Drawing on windows and bitmaps in device pixels: pens, brushes, fonts, raster modes, copies and
// texts. Drawn windows (panes, pictures, owner-drawn items, dialogs that are painted on) keep what
// was drawn; a dc of a native control draws nothing.
#pragma once

#include <span>

#include "platform/window.h"

namespace qm {

class Region;

// --- Device contexts ------------------------------------------------------------------------

HDC GetDC(HWND window);
// The transparent layer above a picture's own image, for outlines, masks and rubber bands. Clear
// it and draw again as often as you like; the picture below stays untouched.
HDC GetOverlayDC(HWND picture);
void ClearOverlay(HWND picture);
bool ReleaseDC(HWND window, HDC dc);
HDC CreateCompatibleDC(HDC dc = nullptr);  // draws into the bitmap selected into it
bool DeleteDC(HDC dc);
int SaveDC(HDC dc);
bool RestoreDC(HDC dc, int saved = -1);

// Only inside WM_PAINT. The dc is clipped to what is invalid; EndPaint makes it valid.
struct PAINTSTRUCT {
    HDC hdc;
    bool fErase = false;
    RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
bool EndPaint(HWND window, const PAINTSTRUCT& paint);

int GetPixelsPerInch(HDC dc);

// --- Drawing objects ------------------------------------------------------------------------

enum PenStyle { PS_SOLID, PS_DASH, PS_DOT, PS_NULL };
HPEN CreatePen(int style, int width, COLORREF color);
HBRUSH CreateSolidBrush(COLORREF color);
HBRUSH CreatePatternBrush(HBITMAP bitmap);

struct LOGFONT {
    int lfHeight = 0;  // device pixels; negative: of the characters, positive: of the line
    int lfWeight = 400;
    bool lfItalic = false;
    bool lfUnderline = false;
    bool lfStrikeOut = false;
    int lfEscapement = 0;  // tenths of a degree, counterclockwise
    std::string lfFaceName;
};
HFONT CreateFontIndirect(const LOGFONT& font);
bool GetLogFont(HFONT font, LOGFONT* result);

HPEN GetStockPen(int style);      // PS_SOLID: black, PS_NULL
HBRUSH GetStockBrush(int which);  // below
inline constexpr int WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, DKGRAY_BRUSH = 3,
                     BLACK_BRUSH = 4, NULL_BRUSH = 5;
HFONT GetStockFont();  // the desktop's font

// Each answers the object selected before. Objects are counted: one that is deleted while it is
// selected stays until the dc lets it go.
HPEN SelectObject(HDC dc, HPEN pen);
HBRUSH SelectObject(HDC dc, HBRUSH brush);
HFONT SelectObject(HDC dc, HFONT font);
HBITMAP SelectObject(HDC dc, HBITMAP bitmap);
bool DeleteObject(HPEN pen);
bool DeleteObject(HBRUSH brush);
bool DeleteObject(HFONT font);
bool DeleteObject(HBITMAP bitmap);

enum SystemColor {
    COLOR_MENU = 4,
    COLOR_WINDOW = 5,
    COLOR_MENUTEXT = 7,
    COLOR_WINDOWTEXT = 8,
    COLOR_APPWORKSPACE = 12,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16,
    COLOR_GRAYTEXT = 17,
    COLOR_BTNTEXT = 18,
    COLOR_BTNHIGHLIGHT = 20,
    COLOR_3DDKSHADOW = 21,
    COLOR_3DLIGHT = 22,
    COLOR_HOTLIGHT = 26,
};
COLORREF GetSysColor(int color);
HBRUSH GetSysColorBrush(int color);

// --- Bitmaps --------------------------------------------------------------------------------

// Bitmaps are in memory, one 32-bit word 0x00RRGGBB for each pixel, the top row first.
HBITMAP CreateBitmap(int width, int height);  // black
struct BitmapPixels {
    uint32_t* rows = nullptr;
    int width = 0;
    int height = 0;
    int rowStep = 0;  // in words
};
BitmapPixels GetBitmapPixels(HBITMAP bitmap);  // valid until the bitmap is deleted
SIZE GetBitmapSize(HBITMAP bitmap);

// Packed pixels. Source points count from the top left, whatever the order of the rows in memory.
// 1, 8, 24 and 32 bits; biClrUsed colours follow the header, without them the pixels are grey.
int SetDIBitsToDevice(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY,
                      const BITMAPINFOHEADER* header, const void* rows);
int StretchDIBits(HDC dc, const RECT& target, const RECT& source, const BITMAPINFOHEADER* header,
                  const void* rows);
// Reads the bitmap's pixels in the form the header names (24 or 32 bits, rows padded to 4 bytes).
bool GetDIBits(HBITMAP bitmap, const BITMAPINFOHEADER& header, std::span<uint8_t> rows);

enum RasterOperation : uint32_t {
    SRCCOPY = 0x00CC0020,
    SRCPAINT = 0x00EE0086,
    SRCAND = 0x008800C6,
    NOTSRCCOPY = 0x00330008,
};
bool BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            uint32_t operation = SRCCOPY);
inline constexpr int COLORONCOLOR = 3, HALFTONE = 4;
int SetStretchBltMode(HDC dc, int mode);
bool StretchBlt(HDC target, const RECT& to, HDC source, const RECT& from,
                uint32_t operation = SRCCOPY);
// Words are 0xAARRGGBB with colours already multiplied by alpha; `alpha` fades the whole.
bool AlphaBlend(HDC target, const RECT& to, HBITMAP source, int alpha = 255);

// --- Lines and areas ------------------------------------------------------------------------

inline constexpr int R2_NOT = 6, R2_COPYPEN = 13;
int SetROP2(HDC dc, int mode);
bool MoveToEx(HDC dc, int x, int y, POINT* old = nullptr);
bool LineTo(HDC dc, int x, int y);  // leaves out its last pixel
bool Polyline(HDC dc, std::span<const POINT> points);
bool Polygon(HDC dc, std::span<const POINT> points);
bool Ellipse(HDC dc, int left, int top, int right, int bottom);
bool Arc(HDC dc, const RECT& bounds, POINT from, POINT to);
bool FillRect(HDC dc, const RECT& rect, HBRUSH brush);
bool FrameRect(HDC dc, const RECT& rect, HBRUSH brush);
bool DrawFocusRect(HDC dc, const RECT& rect);
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);
COLORREF GetPixel(HDC dc, int x, int y);  // 0xFFFFFFFF outside

bool DrawPushButton(HDC dc, const RECT& rect);  // in the desktop's own look

// --- Clipping -------------------------------------------------------------------------------

// Null: no clipping beyond the window. The region is in device coordinates of the dc.
bool SelectClipRgn(HDC dc, const Region* region);
bool IntersectClipRect(HDC dc, const RECT& rect);
bool FillRgn(HDC dc, const Region& region, HBRUSH brush);

// --- Texts ----------------------------------------------------------------------------------

COLORREF SetTextColor(HDC dc, COLORREF color);
inline constexpr int TRANSPARENT = 1, OPAQUE = 2;
int SetBkMode(HDC dc, int mode);

inline constexpr int DT_LEFT = 0, DT_TOP = 0, DT_CENTER = 0x0001, DT_RIGHT = 0x0002,
                     DT_VCENTER = 0x0004, DT_BOTTOM = 0x0008, DT_WORDBREAK = 0x0010,
                     DT_SINGLELINE = 0x0020, DT_NOCLIP = 0x0100,
                     DT_CALCRECT = 0x0400,  // draws nothing, sets right and bottom of the rectangle
    DT_NOPREFIX = 0x0800,                   // "&" is drawn as it stands
    DT_PATH_ELLIPSIS = 0x4000, DT_END_ELLIPSIS = 0x8000;
int DrawText(HDC dc, std::string_view text, RECT* rect, unsigned format);  // answers the height
bool TextOut(HDC dc, int x, int y, std::string_view text);
SIZE GetTextExtent(HDC dc, std::string_view text);
struct TEXTMETRIC {
    int tmHeight = 0;
    int tmAscent = 0;
    int tmDescent = 0;
    int tmAveCharWidth = 0;
};
bool GetTextMetrics(HDC dc, TEXTMETRIC* metrics);
// Shortens the text to the width, at its end or (a path) in its middle.
std::string FitText(HDC dc, std::string_view text, int width, bool path);

}  // namespace qm
