#include "windows/kit/panes/pane_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/geometry/rects.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

// From the outside inwards: what is lit comes from the top left.
struct FrameColors {
    COLORREF black, white, light, mid, dark;
};

FrameColors ColorsOfScheme(int scheme) {
    constexpr std::array<FrameColors, 6> kMarked{{
        {0x000000, 0xFFFFFF, 0x0000DF, 0x0000C0, 0x00007F},  // red
        {0x000000, 0xFFFFFF, 0x00DF00, 0x00DF00, 0x00DF00},  // green
        {0x000000, 0xFFFFFF, 0xDF0000, 0xDF0000, 0xDF0000},  // blue
        {0x000000, 0xFFFFFF, 0xDFDF00, 0xFFC000, 0xDF7F00},  // cyan
        {0x000000, 0xFFFFFF, 0xDF00DF, 0xDF00C0, 0xDF007F},  // magenta
        {0x000000, 0xFFFFFF, 0x00DFDF, 0x00C0C0, 0x007F7F},  // yellow
    }};
    if (scheme >= 1 && scheme <= 6) return kMarked[scheme - 1];
    return {GetSysColor(COLOR_3DDKSHADOW), GetSysColor(COLOR_BTNHIGHLIGHT),
            GetSysColor(COLOR_3DLIGHT), GetSysColor(COLOR_BTNFACE), GetSysColor(COLOR_BTNSHADOW)};
}

void Fill(HDC dc, const RECT& rect, COLORREF color) { FillRect(dc, rect, SolidBrush(color)); }

int ScaleOf(HDC dc) { return std::max(GetPixelsPerInch(dc) / 96, 1); }

}  // namespace

void Draw3DFrame(HDC dc, const RECT& rect, int scheme) {
    const FrameColors colors = ColorsOfScheme(scheme);
    const int width = ScaleOf(dc);
    RECT ring = rect;
    for (const auto& [lit, shaded] :
         {std::pair(colors.light, colors.black), std::pair(colors.white, colors.dark),
          std::pair(colors.mid, colors.mid)}) {
        Fill(dc, {ring.left, ring.top, ring.left + width, ring.bottom}, lit);
        Fill(dc, {ring.left, ring.top, ring.right, ring.top + width}, lit);
        Fill(dc, {ring.right - width, ring.top, ring.right, ring.bottom}, shaded);
        Fill(dc, {ring.left, ring.bottom - width, ring.right, ring.bottom}, shaded);
        ShrinkRect(ring, width, width);
    }
}

void DrawPaneBitmap(HDC dc, const RECT& rect, int bitmapId) {
    const HBITMAP bitmap = LoadBitmap(bitmapId);
    const SIZE size = GetBitmapSize(bitmap);
    RECT place{0, 0, size.cx, size.cy};
    CenterRectOn(place, rect);
    AlphaBlend(dc, place, bitmap);
}

ScaledFont::ScaledFont(HDC dc, int points, FontStyle style) : m_dc(dc) {
    constexpr int kPointsOfInch = 72, kBold = 700, kNormal = 400;
    LOGFONT font;
    GetLogFont(GetStockFont(), &font);
    font.lfHeight =
        -static_cast<int>(std::lround(double(points) * GetPixelsPerInch(dc) / kPointsOfInch));
    font.lfWeight = style.bold ? kBold : kNormal;
    font.lfItalic = style.italic;
    m_font = CreateFontIndirect(font);
    m_old = SelectObject(dc, m_font);
}

ScaledFont::~ScaledFont() {
    SelectObject(m_dc, m_old);
    DeleteObject(m_font);
}

void DrawPaneHint(HDC dc, RECT content, std::string_view text) {
    constexpr int kPoints = 10;
    const ScaledFont font(dc, kPoints);
    SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
    SetBkMode(dc, TRANSPARENT);
    DrawText(dc, text, &content,
             DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

}  // namespace qm
