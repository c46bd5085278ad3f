#include "windows/kit/drawing/drawing.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kBoldWeight = 700;

// Draws into or reads from a bitmap while it lives.
class BitmapContext {
 public:
    explicit BitmapContext(HBITMAP bitmap) : m_dc(CreateCompatibleDC()) {
        SelectObject(m_dc, bitmap);
    }
    ~BitmapContext() { DeleteDC(m_dc); }
    BitmapContext(const BitmapContext&) = delete;
    BitmapContext& operator=(const BitmapContext&) = delete;
    operator HDC() const { return m_dc; }

 private:
    HDC m_dc;
};

RECT ClientRect(HWND window) {
    RECT rect;
    GetClientRect(window, &rect);
    return rect;
}

void CopyBitmapRect(HBITMAP source, POINT sourcePoint, HBITMAP destination, const RECT& rect) {
    DrawBitmapInRect(BitmapContext(destination), source, rect, sourcePoint);
}

// A top-down copy of the pixels, 24 or 32 bits each; empty when it can't be made.
PackedDib ReadBitmapBits(HBITMAP bitmap, int bitsPerPixel) {
    const SIZE size = GetBitmapSize(bitmap);
    PackedDib dib = CreateDib(size, bitsPerPixel);
    if (!dib) return dib;
    const auto bytes = static_cast<size_t>(GetDibRowBytes(dib)) * static_cast<size_t>(size.cy);
    return GetDIBits(bitmap, dib.Header(), {GetDibBits(dib), bytes}) ? std::move(dib) : PackedDib();
}

}  // namespace

HFONT GetWindowFont(HWND window) {
    const HFONT font = HFONT::FromParam(SendMessage(window, WM_GETFONT));
    return font ? font : GetStockFont();
}

bool IsDarkDesktop() { return GetGValue(GetSysColor(COLOR_BTNFACE)) < 128; }

COLORREF GetPlotGrey(int level) {
    const int shown = IsDarkDesktop() ? level * 3 / 4 : level;
    return RGB(shown, shown, shown);
}

COLORREF GetWarningColor() { return IsDarkDesktop() ? RGB(255, 110, 110) : RGB(208, 0, 0); }

void FrameItemRect(HWND window, int item, const RECT& rect) {
    FrameRect(DrawingContext(ItemOrWindow(window, item)), rect, GetStockBrush(BLACK_BRUSH));
}

void DrawSunkenRect(HWND window, int item, const RECT& rect) {
    const DrawingContext dc(ItemOrWindow(window, item));
    const int right = rect.right - 1, bottom = rect.bottom - 1;
    const HPEN shadow = CreatePen(PS_SOLID, 1, GetSysColor(COLOR_BTNSHADOW));
    const HPEN light = CreatePen(PS_SOLID, 1, GetSysColor(COLOR_BTNHIGHLIGHT));
    const HPEN old = SelectObject(dc, shadow);
    Polyline(dc, std::vector<POINT>{{rect.left, bottom}, {rect.left, rect.top}, {right, rect.top}});
    SelectObject(dc, light);
    Polyline(dc, std::vector<POINT>{{right, rect.top}, {right, bottom}, {rect.left, bottom}});
    SelectObject(dc, old);
    DeleteObject(shadow);
    DeleteObject(light);
}

void DrawInvertedRect(HWND window, int item, const RECT& rect, HDC given) {
    const DrawingContext dc(ItemOrWindow(window, item), given);
    const int mode = SetROP2(dc, R2_NOT);
    const HPEN old = SelectObject(dc, GetStockPen(PS_SOLID));
    const POINT corners[] = {{rect.left, rect.top},
                             {rect.right, rect.top},
                             {rect.right, rect.bottom},
                             {rect.left, rect.bottom},
                             {rect.left, rect.top}};
    Polyline(dc, corners);
    SelectObject(dc, old);
    SetROP2(dc, mode);
}

void FillItem(HWND window, int item, COLORREF color, HDC given) {
    FillItemRect(window, item, ClientRect(ItemOrWindow(window, item)), color, given);
}

void FillItemRect(HWND window, int item, const RECT& rect, COLORREF color, HDC given) {
    FillRect(DrawingContext(ItemOrWindow(window, item), given), rect, SolidBrush(color));
}

HFONT CreateItemFont(HWND window, int item, const ItemFont& wanted) {
    LOGFONT font;
    GetLogFont(GetWindowFont(window), &font);
    if (wanted.points > 0) {
        const DrawingContext dc(window);
        font.lfHeight = -(wanted.points * GetPixelsPerInch(dc) / 72);
    }
    font.lfItalic = wanted.italic;
    font.lfWeight = wanted.bold ? kBoldWeight : 400;
    if (!wanted.face.empty()) font.lfFaceName = wanted.face;
    const HFONT created = CreateFontIndirect(font);
    SendMessage(ItemOrWindow(window, item), WM_SETFONT, static_cast<uintptr_t>(created.Param()));
    return created;
}

void DrawTextTransparent(HWND window, std::string_view text, RECT rect, unsigned format,
                         HDC given) {
    const DrawingContext dc(window, given);
    const int mode = SetBkMode(dc, TRANSPARENT);
    DrawText(dc, text, &rect, format | DT_SINGLELINE | DT_NOCLIP);
    SetBkMode(dc, mode);
}

void DrawHint(HWND window, int item, std::string_view text) {
    constexpr int kInset = 5;
    const HWND picture = ItemOrWindow(window, item);
    const DrawingContext dc(picture);
    FillItem(picture, 0, GetSysColor(COLOR_WINDOW), dc);
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    RECT area = ClientRect(picture);
    ShrinkRect(area, kInset, kInset);
    DrawTextTransparent(picture, text, area, DT_CENTER | DT_WORDBREAK, dc);
}

std::string CompactPathForItem(HWND window, int item, std::string_view text, bool atEnd) {
    const HWND target = ItemOrWindow(window, item);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, GetWindowFont(target));
    std::string shortened = FitText(dc, text, ClientRect(target).right, !atEnd);
    DeleteDC(dc);
    return shortened;
}

SIZE MeasureItemText(HWND window, int item, std::string_view text, int width) {
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, GetWindowFont(ItemOrWindow(window, item)));
    RECT rect{0, 0, width, 0};
    DrawText(dc, text, &rect, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    DeleteDC(dc);
    return {rect.right, rect.bottom};
}

void DrawBitmapInRect(HDC dc, HBITMAP bitmap, const RECT& rect, POINT source, uint32_t operation) {
    if (!bitmap) return;
    BitBlt(dc, rect.left, rect.top, GetRectWidth(rect), GetRectHeight(rect), BitmapContext(bitmap),
           source.x, source.y, operation);
}

void BlitBitmapToItem(HWND window, int item, HBITMAP bitmap, const RECT* rect, POINT source,
                      uint32_t operation) {
    const HWND target = ItemOrWindow(window, item);
    DrawBitmapInRect(DrawingContext(target), bitmap, rect ? *rect : ClientRect(target), source,
                     operation);
}

void DrawMaskedBitmap(HDC dc, HBITMAP bitmap, HBITMAP mask, POINT place) {
    const SIZE size = GetBitmapSize(bitmap);
    const RECT rect{place.x, place.y, place.x + size.cx, place.y + size.cy};
    if (!mask) return DrawBitmapInRect(dc, bitmap, rect);
    // The picture without what the mask hides, so that it adds nothing there.
    const HBITMAP visible = CreateBitmap(size.cx, size.cy);
    const RECT all{0, 0, size.cx, size.cy};
    {
        const BitmapContext target(visible);
        DrawBitmapInRect(target, mask, all, {}, NOTSRCCOPY);
        DrawBitmapInRect(target, bitmap, all, {}, SRCAND);
    }
    DrawBitmapInRect(dc, mask, rect, {}, SRCAND);
    DrawBitmapInRect(dc, visible, rect, {}, SRCPAINT);
    DeleteObject(visible);
}

void DrawStretchedBitmapResource(HWND window, int item, int bitmapId) {
    const HWND target = ItemOrWindow(window, item);
    const HBITMAP bitmap = LoadBitmap(bitmapId);
    if (!bitmap || !IsWindowVisible(target)) return;
    const SIZE size = GetBitmapSize(bitmap);
    StretchBitmapToDC(bitmap, {0, 0, size.cx, size.cy}, DrawingContext(target), ClientRect(target));
    ValidateRect(target);
}

void AlphaBlendBitmap(HDC dc, HBITMAP bitmap, POINT place, uint8_t alpha, uint32_t key) {
    PackedDib pixels = ReadBitmapBits(bitmap, 32);
    if (!pixels) return;
    PrepareAlphaBits(pixels, alpha, key);
    const SIZE size = GetBitmapSize(bitmap);
    const HBITMAP blended = CreateBitmap(size.cx, size.cy);
    const BitmapPixels to = GetBitmapPixels(blended);
    const auto* from = reinterpret_cast<const uint32_t*>(GetDibBits(pixels));
    for (int y = 0; y < size.cy; ++y) {
        std::copy_n(from + ptrdiff_t{y} * size.cx, size.cx, to.rows + ptrdiff_t{y} * to.rowStep);
    }
    AlphaBlend(dc, {place.x, place.y, place.x + size.cx, place.y + size.cy}, blended);
    DeleteObject(blended);
}

void StretchBitmapToDC(HBITMAP bitmap, const RECT& source, HDC dc, const RECT& target) {
    const int mode = SetStretchBltMode(dc, HALFTONE);
    StretchBlt(dc, target, BitmapContext(bitmap), source);
    SetStretchBltMode(dc, mode);
}

void CopyBitmap(HBITMAP source, HBITMAP destination) {
    const SIZE size = GetBitmapSize(source);
    CopyBitmapRect(source, {}, destination, {0, 0, size.cx, size.cy});
}

void FillBitmapRect(HBITMAP bitmap, const RECT& rect, HBRUSH brush) {
    FillRect(BitmapContext(bitmap), rect, brush ? brush : GetSysColorBrush(COLOR_MENU));
}

}  // namespace qm
