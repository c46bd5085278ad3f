/*
 * Places the lines of a wheel of six components and turns presses and drags on it into
 * percentages. WheelDrag::Begin looks for handles on the same lines that LineOf gives for drawing.
 * It copies the wheel and the row, and MoveTo starts from these copies, so the result depends on
 * where the mouse is now and not on its path.
 */
#include "engine/selective/color_wheel.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

constexpr double kDesignSize = 128;  // for which the sizes below are given
constexpr double kDegree = 6.2831852 / 360;
constexpr int kReach = 60;  // degrees to both sides of a direction that belong to it

POINT PolarOffset(POINT from, int distance, int angle) {
    return {from.x + static_cast<int>(distance * std::cos(angle * kDegree) + 0.5),
            from.y - static_cast<int>(distance * std::sin(angle * kDegree) + 0.5)};
}

// Gives 0 to 359. The arctangent covers only the right half, so points on the left get 180 more:
// 10 left and 10 down is 45, then 225. Two equal points give 90.
int AngleOfPoint(POINT from, POINT to) {
    const int up = from.y - to.y;
    const int right = to.x - from.x;
    if (right == 0) return up < 0 ? 270 : 90;
    int angle = static_cast<int>(std::atan(double(up) / right) / kDegree + 0.5);
    if (right < 0) angle += 180;
    return angle < 0 ? angle + 360 : angle;
}

int DistanceOf(POINT a, POINT b) {
    return static_cast<int>(std::hypot(a.x - b.x, a.y - b.y) + 0.5);
}

// In the square around a point.
bool IsOn(POINT point, POINT centre, int radius) {
    return std::max(std::abs(point.x - centre.x), std::abs(point.y - centre.y)) <= radius;
}

// The direction of a component in degrees, counter-clockwise from the right.
int WheelAngle(int component) { return RangeOfRow(kSixColors, component) * 30; }

}  // namespace

ColorWheel::ColorWheel(SIZE size) {
    const double scale = std::min(size.cx, size.cy) / kDesignSize;
    const auto scaled = [scale](int length) { return static_cast<int>(length * scale + 0.5); };
    centre = {size.cx / 2, size.cy / 2};
    radius = scaled(58);
    pointRadius = scaled(5);
    handleRadius = scaled(2);
    // Leaves a gap before the point: at size 128 this is 58 - 15 = 43, so a full line runs from 6
    // to 49 and the point begins at 53.
    fullLength = radius - 3 * pointRadius;
}

POINT ColorWheel::PointOf(int component) const {
    return PolarOffset(centre, radius, WheelAngle(component));
}

// `scale` must be above 0. With a full length of 43, the value 50 of 100 gives 21.5, rounded to
// 22.
std::optional<WheelLine> ColorWheel::LineOf(int component, int value, int scale) const {
    if (value == 0) return {};
    const int size = std::abs(value);
    const int length = static_cast<int>(double(fullLength * std::min(size, scale)) / scale + 0.5);
    const int angle = WheelAngle(component) + (value < 0 ? 180 : 0);
    const POINT start = value < 0 ? PointOf(component) : centre;
    const POINT from = PolarOffset(start, pointRadius + 1, angle);
    return WheelLine{from, PolarOffset(from, length, angle), size > scale};
}

std::optional<WheelDrag> WheelDrag::Begin(const ColorWheel& wheel, POINT pressed,
                                          std::span<const int16_t, kColorComponents> row, int scale,
                                          bool allTogether) {
    WheelDrag drag;
    drag.m_wheel = wheel;
    std::ranges::copy(row, drag.m_before.begin());
    drag.m_scale = scale;
    drag.m_allTogether = allTogether;
    const auto pull = [&](int component, bool inwards) {
        drag.m_component = component;
        drag.m_sign = inwards ? -1 : 1;
        drag.m_start = inwards ? wheel.PointOf(component) : wheel.centre;
        drag.m_direction = (WheelAngle(component) + (inwards ? 180 : 0)) % 360;
        return drag;
    };
    // Handles come before the centre because they can overlap: at size 128 the handle of the value
    // 1 lies 6 from the centre, whose square reaches 5, and a press there must still take that
    // component.
    for (int component : kWheelComponents) {
        const int value = row[component];
        const auto line = wheel.LineOf(component, value, scale);
        if (line && IsOn(pressed, line->to, wheel.handleRadius)) return pull(component, value < 0);
    }
    for (int component : kWheelComponents) {
        if (IsOn(pressed, wheel.PointOf(component), wheel.pointRadius)) {
            return pull(component, true);
        }
    }
    if (!IsOn(pressed, wheel.centre, wheel.pointRadius)) return {};
    drag.m_start = wheel.centre;
    return drag;
}

int WheelDrag::ValueAt(POINT point, int component) const {
    const int length = std::max(DistanceOf(m_start, point) - m_wheel.pointRadius, 0);
    if (m_component) {
        const int turn = std::abs(AngleOfPoint(m_start, point) - m_direction);
        // Beside its direction a short drag means none, and a long one gives the drag up.
        if (std::min(turn, 360 - turn) > kReach) {
            // With the old value MoveTo leaves the whole row as it was, even when all components
            // are dragged together.
            return length < m_wheel.radius ? 0 : m_before[component];
        }
    }
    // Not limited to `scale`: twice the full length gives 200 for a scale of 100. The 1 prevents a
    // division by zero on a tiny wheel.
    const float value = static_cast<float>(m_sign * m_scale * length) /
                        static_cast<float>(std::max(m_wheel.fullLength, 1));
    return static_cast<int>(value + 0.5F);
}

void WheelDrag::MoveTo(POINT point, ColorRow row) const {
    const int component =
        m_component.value_or(RowOfHue(kSixColors, AngleOfPoint(m_start, point) % 360));
    const int value = ValueAt(point, component);
    // Restored first, so that a component chosen by an earlier move gets its old value back when
    // the direction now chooses another.
    std::ranges::copy(m_before, row.begin());
    if (value == m_before[component]) return;
    if (m_allTogether) {
        std::ranges::fill(row, ToPercentage(value));
    } else {
        row[component] = ToPercentage(value);
    }
}

}  // namespace qm
