// Small drawing routines for the items of dialogs: frames, fills, texts and bitmaps. Items are
// named by dialog and id (0: the window itself), rectangles are in the item's client coordinates. A
// routine that gets no device context takes one of its own for the time of the call.
#pragma once

#include <string>
#include <string_view>

#include "engine/image/packed_bitmap.h"
#include "platform/gdi.h"

namespace qm {

HFONT GetWindowFont(HWND window);

// The device context to draw with: the given one, else that of the window while this lives.
class DrawingContext {
 public:
    explicit DrawingContext(HWND window, HDC given = nullptr)
        : m_window(window), m_dc(given ? given : GetDC(window)), m_isOwn(!given) {}
    ~DrawingContext() {
        if (m_isOwn) ReleaseDC(m_window, m_dc);
    }
    DrawingContext(const DrawingContext&) = delete;
    DrawingContext& operator=(const DrawingContext&) = delete;
    operator HDC() const { return m_dc; }

 private:
    HWND m_window;
    HDC m_dc;
    bool m_isOwn;
};

// A pen that is selected as long as this lives.
class SelectedPen {
 public:
    SelectedPen(HDC dc, int style, int width, COLORREF color)
        : m_dc(dc), m_pen(CreatePen(style, width, color)), m_old(SelectObject(dc, m_pen)) {}
    ~SelectedPen() {
        SelectObject(m_dc, m_old);
        DeleteObject(m_pen);
    }
    SelectedPen(const SelectedPen&) = delete;
    SelectedPen& operator=(const SelectedPen&) = delete;

 private:
    HDC m_dc;
    HPEN m_pen;
    HPEN m_old;
};

// A brush of one colour, as long as this lives: `FillRect(dc, rect, SolidBrush(color))`.
class SolidBrush {
 public:
    explicit SolidBrush(COLORREF color) : m_brush(CreateSolidBrush(color)) {}
    ~SolidBrush() { DeleteObject(m_brush); }
    SolidBrush(const SolidBrush&) = delete;
    SolidBrush& operator=(const SolidBrush&) = delete;
    operator HBRUSH() const { return m_brush; }

 private:
    HBRUSH m_brush;
};

// --- Colours --------------------------------------------------------------------------------

bool IsDarkDesktop();        // its windows are dark, and their texts light
COLORREF GetWarningColor();  // a red that can be read on them
// A grey behind histograms and curves, darker on dark desktops: no plot outshines the picture.
COLORREF GetPlotGrey(int level);

// --- Lines and areas ------------------------------------------------------------------------

void FrameItemRect(HWND window, int item, const RECT& rect);  // black, one pixel wide
void DrawSunkenRect(HWND window, int item, const RECT& rect);
// Inverts an outline; drawn twice, the picture is as before.
void DrawInvertedRect(HWND window, int item, const RECT& rect, HDC dc = nullptr);
void FillItem(HWND window, int item, COLORREF color, HDC dc = nullptr);
void FillItemRect(HWND window, int item, const RECT& rect, COLORREF color, HDC dc = nullptr);

// --- Texts ----------------------------------------------------------------------------------

struct ItemFont {
    int points = 0;  // 0: the size of the window's font
    std::string face = {};
    bool bold = false;
    bool italic = false;
};
// Gives the item a variant of the window's font. The caller deletes it when the dialog ends.
HFONT CreateItemFont(HWND window, int item, const ItemFont& font);
// One line; `format` has DT_ flags for its place in the rectangle.
void DrawTextTransparent(HWND window, std::string_view text, RECT rect, unsigned format,
                         HDC dc = nullptr);
// Fills a picture that isn't there yet with a text that says how to get it.
void DrawHint(HWND window, int item, std::string_view text);
// The text shortened to the item's width, in the middle of a path or, with `atEnd`, at its end.
std::string CompactPathForItem(HWND window, int item, std::string_view text, bool atEnd = false);
// Size of a text in the item's font, broken into lines of at most `width` pixels.
SIZE MeasureItemText(HWND window, int item, std::string_view text, int width);

// --- Bitmaps --------------------------------------------------------------------------------

// Copies the bitmap from (0, 0), or from `source`, into the rectangle, in its size.
void DrawBitmapInRect(HDC dc, HBITMAP bitmap, const RECT& rect, POINT source = {},
                      uint32_t operation = SRCCOPY);
// The same on an item. Null: the whole item.
void BlitBitmapToItem(HWND window, int item, HBITMAP bitmap, const RECT* rect = nullptr,
                      POINT source = {}, uint32_t operation = SRCCOPY);
// Where the mask is black the bitmap is drawn, where it is white the picture below stays.
void DrawMaskedBitmap(HDC dc, HBITMAP bitmap, HBITMAP mask, POINT place);
// Stretches a bitmap of the resources over a visible item.
void DrawStretchedBitmapResource(HWND window, int item, int bitmapId);
// Draws the bitmap half transparent; pixels of the colour `key` (0x00RRGGBB) stay out.
void AlphaBlendBitmap(HDC dc, HBITMAP bitmap, POINT place, uint8_t alpha, uint32_t key);

void StretchBitmapToDC(HBITMAP bitmap, const RECT& source, HDC dc, const RECT& target);
void CopyBitmap(HBITMAP source, HBITMAP destination);
// Null: the colour of menus.
void FillBitmapRect(HBITMAP bitmap, const RECT& rect, HBRUSH brush = nullptr);

}  // namespace qm
