/*
 * Shows a colour balance as a small square on a circle of hues, and turns a mouse position into a
 * place on that circle. Both directions count from the centre of the item with the radius as 1, so
 * hue is the angle and saturation the distance. The circle is painted at the first Draw and kept;
 * later calls only copy it and add the mark.
 */
#include "windows/tone/hue_circle.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/base/math/hls_color.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {

// Swapping hands the old picture to the other object, so each bitmap keeps exactly one owner.
HueCircle& HueCircle::operator=(HueCircle&& other) noexcept {
    std::swap(m_window, other.m_window);
    std::swap(m_item, other.m_item);
    std::swap(m_picture, other.m_picture);
    return *this;
}

void HueCircle::Draw(const BalanceAmounts& amounts) {
    if (!m_picture) Paint();
    const SIZE size = GetBitmapSize(m_picture);
    // The mark goes onto a copy, or old marks would stay in the kept picture.
    const HBITMAP shown = CreateBitmap(size.cx, size.cy);
    CopyBitmap(m_picture, shown);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, shown);
    const DoublePoint place = PlaceOfBalance(amounts);
    const int x = size.cx / 2 + static_cast<int>(std::lround(place.x * Radius()));
    const int y = size.cy / 2 + static_cast<int>(std::lround(place.y * Radius()));
    const int unit = GetWindowScale(m_window), reach = 3 * unit;
    // Seen on light and on dark colours.
    for (int line = 0; line < 2 * unit; ++line) {
        // At scale 1 a black frame of 7 by 7 pixels encloses a white one of 5 by 5.
        const int edge = reach - line;
        FrameRect(dc, {x - edge, y - edge, x + edge + 1, y + edge + 1},
                  GetStockBrush(line < unit ? BLACK_BRUSH : WHITE_BRUSH));
    }
    BlitBitmapToItem(m_window, m_item, shown);
    // The context goes first, since a bitmap still selected into one cannot be deleted.
    DeleteDC(dc);
    DeleteObject(shown);
}

DoublePoint HueCircle::PlaceOf(POINT point) const {
    RECT client{};
    GetItemClientRect(m_window, m_item, &client);
    // With a radius of 50 pixels, a point 25 to the right of the centre gives 0.5. Results beyond
    // 1 lie outside the circle.
    return {(point.x - client.right / 2) / Radius(), (point.y - client.bottom / 2) / Radius()};
}

double HueCircle::Radius() const {
    constexpr int kRadius = 50;  // units
    return UnitsToPixels(m_window, kRadius);
}

// The full colours lie at the edge; dots outside lead to them step by step.
void HueCircle::Paint() {
    RECT client{};
    GetItemClientRect(m_window, m_item, &client);
    m_picture = CreateBitmap(client.right, client.bottom);
    const BitmapPixels pixels = GetBitmapPixels(m_picture);
    const COLORREF face = GetSysColor(COLOR_BTNFACE);
    const RgbColor around{GetRValue(face) / 255.0, GetGValue(face) / 255.0,
                          GetBValue(face) / 255.0};
    constexpr double kDots = 1.17, kDotRadius = 0.08;
    for (int y = 0; y < pixels.height; ++y) {
        for (int x = 0; x < pixels.width; ++x) {
            const DoublePoint place = PlaceOf({x, y});
            const double distance = std::hypot(place.x, place.y);
            // atan2 gives -0.5 to 0.5 turns; adding 1 and dropping the whole part leaves 0 up to
            // 1. As y grows downwards, straight below the centre is 0.25.
            const double turns = std::atan2(place.y, place.x) / (2 * std::numbers::pi) + 1;
            const double hue = turns - std::floor(turns);
            // A hue of 0.95 rounds to 1, which is the same dot as 0; fmod below brings it back to
            // 0.
            const double nearest = std::round(hue * 6) / 6;
            const double angle = nearest * 2 * std::numbers::pi;
            const double toDot =
                std::hypot(place.x - kDots * std::cos(angle), place.y - kDots * std::sin(angle));
            // One pixel wide edges between colour and surroundings.
            const auto cover = [&](double inside) {
                // Half a pixel inside the edge covers fully, half a pixel outside not at all.
                return std::clamp(inside * Radius() + 0.5, 0.0, 1.0);
            };
            const double circle = cover(1 - distance), dot = cover(kDotRadius - toDot);
            // Pixels on the soft edge lie slightly beyond 1, so their saturation is capped.
            const RgbColor color = circle > 0 ? HlsToRgb({hue, 0.5, std::min(distance, 1.0)})
                                              : HlsToRgb({std::fmod(nearest, 1.0), 0.5, 1});
            const double part = std::max(circle, dot);
            const auto mix = [&](double RgbColor::*sample) {
                return static_cast<uint32_t>(
                    std::lround(255 * (part * color.*sample + (1 - part) * around.*sample)));
            };
            pixels.rows[ptrdiff_t{y} * pixels.rowStep + x] =
                mix(&RgbColor::red) << 16 | mix(&RgbColor::green) << 8 | mix(&RgbColor::blue);
        }
    }
}

}  // namespace qm
