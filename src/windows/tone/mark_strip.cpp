#include "windows/tone/mark_strip.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/geometry/rects.h"
#include "platform/gdi.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kTopLevel = 255;
constexpr int kHalfWidth = 5;  // units, of a triangle
constexpr COLORREF kOutline = RGB(122, 130, 140);

}  // namespace

void MarkStrip::Align() const {
    RECT strip, picture;
    if (!GetItemRect(m_window, m_item, &strip) || !GetItemRect(m_window, m_picture, &picture))
        return;
    const int height = GetRectHeight(strip), reach = UnitsToPixels(m_window, kHalfWidth + 1);
    const int top = m_side == Side::kBelowPicture ? picture.bottom : picture.top - height;
    MoveItemToRect(m_window, m_item,
                   {picture.left - reach, top, picture.right + reach, top + height});
}

int MarkStrip::PixelOf(int level) const {
    RECT strip{}, picture{};
    GetItemRect(m_window, m_item, &strip);
    GetItemRect(m_window, m_picture, &picture);
    const int width = GetRectWidth(picture) - 3;  // between the lines around it
    return picture.left + 1 + (level * width + kTopLevel / 2) / kTopLevel - strip.left;
}

int MarkStrip::LevelsOf(int pixels) const {
    RECT picture{};
    GetItemRect(m_window, m_picture, &picture);
    return static_cast<int>(
        std::lround(double(pixels) * kTopLevel / std::max(GetRectWidth(picture) - 3, 1)));
}

void MarkStrip::Draw(std::span<const StripMark> marks) const {
    RECT client;
    if (!GetItemClientRect(m_window, m_item, &client)) return;
    const HBITMAP drawn = CreateBitmap(client.right, client.bottom);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, drawn);
    FillRect(dc, client, GetSysColorBrush(COLOR_BTNFACE));
    const int reach = UnitsToPixels(m_window, kHalfWidth);
    // They point at the picture.
    const bool pointsUp = m_side == Side::kBelowPicture;
    const int tip = pointsUp ? 0 : client.bottom - 1;
    const int foot = pointsUp ? client.bottom - 1 : 0;
    const HPEN pen = CreatePen(PS_SOLID, GetWindowScale(m_window), kOutline);
    SelectObject(dc, pen);
    for (const StripMark& mark : marks) {
        const int x = PixelOf(mark.level);
        const SolidBrush brush(mark.color);
        const HBRUSH old = SelectObject(dc, brush);
        Polygon(dc, std::array<POINT, 3>{{{x, tip}, {x + reach, foot}, {x - reach, foot}}});
        SelectObject(dc, old);
    }
    BlitBitmapToItem(m_window, m_item, drawn);
    DeleteDC(dc);
    DeleteObject(pen);
    DeleteObject(drawn);
}

int MarkStrip::HitTestMark(std::span<const StripMark> marks, POINT screenPoint) const {
    RECT strip;
    if (!GetItemWindowRect(m_window, m_item, &strip) || screenPoint.y < strip.top ||
        screenPoint.y >= strip.bottom) {
        return -1;
    }
    const int reach = UnitsToPixels(m_window, kHalfWidth);
    int nearest = -1, smallest = reach + 1;
    for (size_t i = 0; i < marks.size(); ++i) {
        const int distance = std::abs(screenPoint.x - strip.left - PixelOf(marks[i].level));
        if (distance >= smallest) continue;
        smallest = distance;
        nearest = static_cast<int>(i);
    }
    return nearest;
}

void DrawGradientBar(HWND window, int item, bool beginsBlack) {
    RECT client;
    if (!GetItemClientRect(window, item, &client) || client.right < 3) return;
    const HBITMAP drawn = CreateBitmap(client.right, client.bottom);
    const BitmapPixels pixels = GetBitmapPixels(drawn);
    for (int x = 1; x < pixels.width - 1; ++x) {
        const int level = (x - 1) * kTopLevel / (pixels.width - 3);
        const uint32_t grey = static_cast<uint32_t>(beginsBlack ? level : kTopLevel - level);
        for (int y = 1; y < pixels.height - 1; ++y)
            pixels.rows[ptrdiff_t{y} * pixels.rowStep + x] = grey << 16 | grey << 8 | grey;
    }
    BlitBitmapToItem(window, item, drawn);
    DeleteObject(drawn);
}

}  // namespace qm
