/*
 * Draws a field of hue and saturation and a bar of lightness pixel by pixel, and turns mouse
 * points on them into colours. FieldPlot and BarPlot work out the geometry afresh for each use
 * from the item's size and the current colour; Plot then converts between pixels and places, and
 * ColorChoice between places and colours. Attach has to come first, as it names the window and the
 * items. The click functions only change the colour, while FollowMouse also redraws and reports
 * each change.
 */
#include "windows/kit/controls/drawn_color_control.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kInset = 3;  // units from the edge of an item to its outermost places
constexpr int kMarkerReach = 2;
// Part of half the item that the wheel's radius takes up; the rest leaves room for a marker on the
// rim.
constexpr double kWheelPart = 0.85;

// Rounds to the nearest level, so 0.5 becomes 128. Red is in the high byte, the other way round
// from a COLORREF.
uint32_t ToPixel(const RgbColor& color) {
    const auto level = [](double value) {
        return static_cast<uint32_t>(std::clamp(value, 0.0, 1.0) * 255 + 0.5);
    };
    return level(color.red) << 16 | level(color.green) << 8 | level(color.blue);
}

// White with a black edge, so that it is seen on every colour. It stands above the picture, which
// needn't be drawn again.
void DrawMarker(HWND picture, const RECT& marker) {
    // Removes the marker from its former place.
    ClearOverlay(picture);
    const HDC dc = GetOverlayDC(picture);
    FillRect(dc, marker, GetStockBrush(WHITE_BRUSH));
    FrameRect(dc, marker, GetStockBrush(BLACK_BRUSH));
    ReleaseDC(picture, dc);
}

// Calls colorOf for each pixel and copies the finished bitmap to the item in one go. The bitmap
// belongs to this function and is freed after the copy.
template <class Color>
void DrawPixels(HWND window, int item, SIZE size, const Color& colorOf) {
    const HBITMAP bitmap = CreateBitmap(size.cx, size.cy);
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    for (int y = 0; y < size.cy; ++y) {
        // The step counts pixels, not bytes, since the rows are uint32_t.
        uint32_t* const row = pixels.rows + y * pixels.rowStep;
        for (int x = 0; x < size.cx; ++x) row[x] = colorOf(x, y);
    }
    BlitBitmapToItem(window, item, bitmap);
    DeleteObject(bitmap);
}

}  // namespace

// Where colours lie on an item. Places run from 0 to 1; the second one goes up, or outwards.
struct DrawnColorControl::Plot {
    SIZE size;
    int unit = 1;
    // On a wheel the first place is the angle as a part of a full turn, and the second the
    // distance from the middle.
    bool isWheel = false;
    bool isUpright = true;  // of the bar

    // False when the insets use up the item, at unit 1 with 6 pixels or fewer either way. Callers
    // test this before they draw or read a point.
    explicit operator bool() const {
        return size.cx > 2 * kInset * unit && size.cy > 2 * kInset * unit;
    }
    double Inset() const { return kInset * unit; }

    // In a width of 107 pixels at unit 1, places 0 and 1 lie at x = 3 and 103. The height is
    // counted from the bottom, as pixels run downwards.
    POINT ToPoint(double along, double up) const {
        double x = Inset() + along * (size.cx - 1 - 2 * Inset());
        double y = size.cy - 1 - Inset() - up * (size.cy - 1 - 2 * Inset());
        if (isWheel) {
            // Hues run clockwise on the screen: 0.25 is below the middle. With a radius for each
            // direction, the wheel becomes an ellipse in an item that isn't square.
            const double angle = 2 * std::numbers::pi * along;
            x = size.cx / 2.0 + kWheelPart * size.cx / 2 * up * std::cos(angle);
            y = size.cy / 2.0 + kWheelPart * size.cy / 2 * up * std::sin(angle);
        }
        return {static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))};
    }
    // The reverse of ToPoint. Off the wheel, up goes above 1 and the caller has to deal with it;
    // on a flat field or bar both places are held within 0 to 1.
    void ToPlace(double x, double y, double& along, double& up) const {
        if (isWheel) {
            const double dx = (x - size.cx / 2.0) / (kWheelPart * size.cx / 2);
            const double dy = (y - size.cy / 2.0) / (kWheelPart * size.cy / 2);
            along = std::atan2(dy, dx) / (2 * std::numbers::pi);
            // atan2 gives half a turn either way, so -0.25 becomes 0.75.
            if (along < 0) along += 1;
            up = std::hypot(dx, dy);
            return;
        }
        along = std::clamp((x - Inset()) / (size.cx - 1 - 2 * Inset()), 0.0, 1.0);
        up = std::clamp((size.cy - 1 - Inset() - y) / (size.cy - 1 - 2 * Inset()), 0.0, 1.0);
    }
    RECT marker{};
};

void DrawnColorControl::Attach(HWND window, int field, int bar, double gamma, bool isWheel) {
    if (!window) return;
    m_window = window;
    m_field = field;
    m_bar = bar;
    m_isWheel = isWheel;
    // Starts afresh: colour, limits and zoom set before are lost, so set them after attaching.
    m_color = ColorChoice(gamma);
}

DrawnColorControl::Plot DrawnColorControl::FieldPlot() const {
    Plot plot;
    RECT client;
    if (!m_window || !GetItemClientRect(m_window, m_field, &client)) return plot;
    plot = {.size = {client.right, client.bottom},
            .unit = GetWindowScale(m_window),
            .isWheel = m_isWheel};
    const HlsColor color = m_color.Hls();
    // The wheel shows the whole circle of hues, so zoom and centre apply to the flat field only.
    const double along = m_isWheel ? color.hue : m_color.HueToPosition(color.hue);
    const POINT middle = plot.ToPoint(along, std::clamp(color.saturation, 0.0, 1.0));
    const int reach = kMarkerReach * plot.unit;
    // Right and bottom lie outside a RECT, hence the 1: at unit 1 the marker is 5 pixels wide.
    plot.marker = {middle.x - reach, middle.y - reach, middle.x + reach + 1, middle.y + reach + 1};
    return plot;
}

DrawnColorControl::Plot DrawnColorControl::BarPlot() const {
    Plot plot;
    RECT client;
    if (!m_window || !GetItemClientRect(m_window, m_bar, &client)) return plot;
    plot = {.size = {client.right, client.bottom},
            .unit = GetWindowScale(m_window),
            .isUpright = client.right < client.bottom};
    const double position = m_color.LightnessToPosition(m_color.Hls().lightness);
    // Only the coordinate along the bar is used below, so the same position can serve for both.
    const POINT middle = plot.ToPoint(position, position);
    const int reach = kMarkerReach * plot.unit, edge = plot.unit;
    plot.marker = plot.isUpright
                      ? RECT{edge, middle.y - reach, plot.size.cx - edge, middle.y + reach + 1}
                      : RECT{middle.x - reach, edge, middle.x + reach + 1, plot.size.cy - edge};
    return plot;
}

void DrawnColorControl::Draw() const {
    // Each plot is tested by itself, so a missing field doesn't keep the bar from being drawn.
    if (const Plot plot = FieldPlot()) DrawField(plot);
    if (const Plot plot = BarPlot()) DrawBar(plot);
}

void DrawnColorControl::DrawField(const Plot& plot) const {
    const uint32_t surroundings = ToPixel({0.94, 0.94, 0.94});
    DrawPixels(m_window, m_field, plot.size, [&](int x, int y) {
        double along, up;
        plot.ToPlace(x, y, along, up);
        // Only happens on a wheel, outside its rim.
        if (up > 1) return surroundings;
        return ToPixel(HlsToRgb({m_isWheel ? along : m_color.PositionToHue(along), 0.5, up}));
    });
    // Has to follow the pixels, which cover the whole item.
    if (!m_isWheel) FrameItemRect(m_window, m_field, {0, 0, plot.size.cx, plot.size.cy});
    DrawMarker(GetDlgItem(m_window, m_field), plot.marker);
}

void DrawnColorControl::DrawBar(const Plot& plot) const {
    const HlsColor color = m_color.Hls();
    // Towards the ends colours can't stay as strong as the chosen one.
    const double room = std::min(color.lightness, 1 - color.lightness);
    const int length = plot.isUpright ? plot.size.cy : plot.size.cx;
    // Colours change only along the bar, so they are worked out once for each place and repeated
    // across it.
    std::vector<uint32_t> line(length);
    for (int i = 0; i < length; ++i) {
        double along, up;
        plot.ToPlace(i, i, along, up);
        const double lightness = m_color.PositionToLightness(plot.isUpright ? up : along);
        const double here = std::min(lightness, 1 - lightness);
        // Lowers the saturation towards the middle so that the colour looks no stronger than the
        // chosen one: chosen at lightness 0.2, the bar has 0.4 of the saturation at 0.5.
        const double part = here > room && here > 0 ? room / here : 1;
        line[i] = ToPixel(HlsToRgb({color.hue, lightness, color.saturation * part}));
    }
    DrawPixels(m_window, m_bar, plot.size,
               [&](int x, int y) { return line[plot.isUpright ? y : x]; });
    FrameItemRect(m_window, m_bar, {0, 0, plot.size.cx, plot.size.cy});
    DrawMarker(GetDlgItem(m_window, m_bar), plot.marker);
}

bool DrawnColorControl::HitMarker(int item, const Plot& plot, POINT screenPoint) const {
    if (!plot) return false;
    ScreenToClient(GetDlgItem(m_window, item), &screenPoint);
    RECT marker = plot.marker;
    // Catches one pixel more to the right and below than is drawn.
    ++marker.right;
    ++marker.bottom;
    return IsPointInRect(screenPoint, marker);
}
bool DrawnColorControl::HitWheelMarker(POINT screenPoint) const {
    return HitMarker(m_field, FieldPlot(), screenPoint);
}
bool DrawnColorControl::HitBarMarker(POINT screenPoint) const {
    return HitMarker(m_bar, BarPlot(), screenPoint);
}

// The bar is looked at only if the field didn't set the cursor. False leaves the shape to the
// caller.
bool DrawnColorControl::ShowCursor() const {
    const auto isUnderMouse = [&](int item) {
        return IsWindowVisible(GetDlgItem(m_window, item)) &&
               IsPointInItem(m_window, item, GetCursorPos());
    };
    return (isUnderMouse(m_field) && SetCursorShape(IDC_CROSS)) ||
           (isUnderMouse(m_bar) && SetCursorShape(IDC_SIZENS));
}

void DrawnColorControl::ClickWheel(POINT screenPoint) {
    const Plot plot = FieldPlot();
    if (!plot) return;
    ScreenToClient(GetDlgItem(m_window, m_field), &screenPoint);
    // Both sides of the field are the same hue, which the field would be centred on.
    const int side = kInset * plot.unit + 1;
    // Place 0 or 1 would make ShowColor move the view under the mouse. At unit 1 and width 107, x
    // stays within 4 to 102, which is 0.01 to 0.99.
    const int x = std::clamp(screenPoint.x, side, plot.size.cx - 1 - side);
    double along, up;
    plot.ToPlace(x, screenPoint.y, along, up);
    // Beyond the rim the angle still gives the hue, at full saturation. The lightness isn't passed
    // and so starts from its present value.
    m_color.SetHsl(m_isWheel ? along : m_color.PositionToHue(along), std::min(up, 1.0), {});
}

void DrawnColorControl::ClickBar(POINT screenPoint) {
    const Plot plot = BarPlot();
    if (!plot) return;
    ScreenToClient(GetDlgItem(m_window, m_bar), &screenPoint);
    double along, up;
    plot.ToPlace(screenPoint.x, screenPoint.y, along, up);
    m_color.SetHsl({}, {}, m_color.PositionToLightness(plot.isUpright ? up : along));
}

// Chooses the colour at the pressed point first, so a click without movement counts too, and then
// at each point that FollowDrag reports. An item other than the field is treated as the bar.
bool DrawnColorControl::FollowMouse(int item, const std::function<void()>& changed) {
    const HWND window = GetDlgItem(m_window, item);
    const auto choose = [&](POINT place) {
        // The click functions expect screen points and convert them back themselves.
        ClientToScreen(window, &place);
        item == m_field ? ClickWheel(place) : ClickBar(place);
        // Comes before the callback, so the new colour is on the screen when the owner hears of
        // it.
        Draw();
        changed();
    };
    const POINT pressed = CursorInWindow(window);
    choose(pressed);
    return FollowDrag(window, pressed, choose).has_value();
}

}  // namespace qm
