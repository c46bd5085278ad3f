// The wheel on which the six components of a colour are seen and dragged: where its points and
// lines lie, and what a drag makes of the values. Around a disc lie six points in the colours of
// the components. A positive value is a line from the centre towards its point, a negative one runs
// from the point inwards.
#pragma once

#include <array>
#include <optional>

#include "engine/selective/color_ranges.h"

namespace qm {

// In the order in which they lie above each other, the last one on top.
inline constexpr std::array<int, kColorComponents> kWheelComponents{kRed,    kGreen, kBlue,
                                                                    kYellow, kCyan,  kMagenta};

struct WheelLine {
    POINT from;
    POINT to;               // where its handle lies
    bool isLonger = false;  // the value is larger than the wheel shows
};

struct ColorWheel {
    explicit ColorWheel(SIZE size);

    POINT PointOf(int component) const;
    // `scale` is the value that is drawn at full length. None for the value 0.
    std::optional<WheelLine> LineOf(int component, int value, int scale) const;

    POINT centre;
    int radius;        // of the circle on which the points lie
    int pointRadius;   // of these and of the centre
    int handleRadius;  // of the ends of lines
    int fullLength;
};

class WheelDrag {
 public:
    // Nothing when no point, handle or centre lies there. With `allTogether` every component gets
    // the value that is dragged.
    static std::optional<WheelDrag> Begin(const ColorWheel& wheel, POINT pressed,
                                          std::span<const int16_t, kColorComponents> row, int scale,
                                          bool allTogether);

    void MoveTo(POINT point, ColorRow row) const;
    // Values become smaller: for the cursor.
    bool PullsInwards() const { return m_sign < 0; }

 private:
    int ValueAt(POINT point, int component) const;

    ColorWheel m_wheel{SIZE{}};
    std::array<int16_t, kColorComponents> m_before{};
    int m_scale = 0;
    bool m_allTogether = false;
    std::optional<int> m_component;  // none: the direction of the mouse chooses it
    POINT m_start;
    int m_direction = 0;  // degrees
    int m_sign = 1;
};

}  // namespace qm
