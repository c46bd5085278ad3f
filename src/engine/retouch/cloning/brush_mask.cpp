#include "engine/retouch/cloning/brush_mask.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace qm {
namespace {

enum Shape {
    kCone = 1,
    kWideBell,
    kBell,
    kSoftBell,  // the only one that has a softness
    kTent,
    kPyramid,
    kUprightCapsule,
    kLyingCapsule,
    kFlat,
    kRampAcross,
    kRampDown,
    kBottomDisc,
    kTopDisc,
    kRightDisc,
    kLeftDisc,
};

// One direction of the brush. Both halves are alike, and the pixels beside the middle of an even
// length count as the middle.
struct Side {
    explicit Side(int32_t sideLength) : length(sideLength), half(std::max(length / 2, 1)) {}

    int32_t FromEdge(int32_t place) const { return std::min(place, length - 1 - place); }
    int32_t FromMiddle(int32_t place) const {
        const int32_t edge = FromEdge(place);
        return length % 2 == 0 && edge == length / 2 - 1 ? 0 : length / 2 - edge;
    }

    int32_t length;
    int32_t half;
};

class Values {
 public:
    Values(const CloneBrush& brush, int32_t width, int32_t height)
        : m_shape(brush.shape),
          m_softness(static_cast<float>(std::max<int>(brush.softness, 1)) / 10),
          m_full(static_cast<int32_t>(brush.opacity * double{2.55f})),  // of 100: 254
          m_across(width),
          m_down(height) {}

    uint8_t At(int32_t x, int32_t y) const {
        return static_cast<uint8_t>(std::clamp(ValueAt(x, y), 0, 255));
    }

 private:
    // Up and down distances are stretched, so that round shapes fill the brush.
    static int32_t Distance(int32_t across, int32_t down, int32_t scale, int32_t divisor) {
        const auto stretched = static_cast<float>(int64_t{down} * scale / std::max(divisor, 1));
        const auto other = static_cast<float>(across);
        return static_cast<int32_t>(std::sqrt(stretched * stretched + other * other));
    }
    int32_t Fall(int32_t distance, int32_t radius) const {
        return distance < radius ? m_full - distance * m_full / std::max(radius, 1) : 0;
    }
    int32_t Ramp(const Side& side, int32_t place) const {
        return (side.half - std::min(side.FromMiddle(place), side.half)) * m_full / side.half;
    }
    int32_t Bell(int32_t distance, float deviations) const {
        const float deviation = static_cast<float>(m_across.half) / deviations;
        const auto reach = static_cast<float>(distance);
        return static_cast<int32_t>(static_cast<float>(m_full) *
                                    std::exp(-reach * reach / (2 * deviation * deviation)));
    }
    int32_t Pyramid(int32_t x, int32_t y) const {
        const bool isWide = m_down.half <= m_across.half;
        const Side& longer = isWide ? m_across : m_down;
        const Side& shorter = isWide ? m_down : m_across;
        const int32_t alongLonger = isWide ? longer.FromEdge(x) : longer.FromEdge(y);
        const int32_t alongShorter = isWide ? shorter.FromEdge(y) : shorter.FromEdge(x);
        if (m_across.FromMiddle(x) == 0 && m_down.FromMiddle(y) == 0) return m_full;
        const int32_t ring = ((alongShorter + 1) * longer.half + shorter.half - 1) / shorter.half;
        return std::min(std::min(alongLonger, ring - 1), longer.half) * m_full / longer.half;
    }

    int32_t ValueAt(int32_t x, int32_t y) const {
        const int32_t u = m_across.FromMiddle(x);
        const int32_t v = m_down.FromMiddle(y);
        const int32_t halfWidth = m_across.half;
        const int32_t halfHeight = m_down.half;
        const int32_t distance = Distance(u, v, halfWidth, halfHeight);
        switch (m_shape) {
            case kCone:
                return Fall(distance, halfWidth);
            case kWideBell:
                return Bell(distance, 3.0f);
            case kBell:
                return Bell(distance, 3.5f);
            case kSoftBell:
                return Bell(distance, m_softness);
            case kTent:
                return (Ramp(m_across, x) + Ramp(m_down, y)) / 2;
            case kPyramid:
                return Pyramid(x, y);
            case kUprightCapsule: {
                const int32_t quarter = m_down.length / 4;
                const int32_t edge = m_down.FromEdge(y);
                if (edge >= quarter) return Ramp(m_across, x);
                return Fall(Distance(u, quarter - edge, halfWidth, quarter), halfWidth);
            }
            case kLyingCapsule: {
                const int32_t quarter = m_across.length / 4;
                const int32_t edge = m_across.FromEdge(x);
                if (edge >= quarter) return Ramp(m_down, y);
                return Fall(Distance(quarter - edge, v, quarter, halfHeight), quarter);
            }
            case kRampAcross:
                return Ramp(m_across, x);
            case kRampDown:
                return Ramp(m_down, y);
            case kBottomDisc:
                return Fall(Distance(u, m_down.length - y, halfWidth, m_down.length), halfWidth);
            case kTopDisc:
                return Fall(Distance(u, y, halfWidth, m_down.length), halfWidth);
            case kRightDisc:
                return Fall(Distance(m_across.length - x, v, m_across.length, halfHeight),
                            m_across.length);
            case kLeftDisc:
                return Fall(Distance(x, v, m_across.length, halfHeight), m_across.length);
            default:
                return m_full;
        }
    }

    int m_shape;
    float m_softness;
    int32_t m_full;
    Side m_across;
    Side m_down;
};

}  // namespace

BrushMask::BrushMask(const CloneBrush& brush) : m_width(brush.width), m_height(brush.height) {
    constexpr int64_t kMostValues = int64_t{1} << 24;
    if (m_width < 1 || m_height < 1) {
        m_width = m_height = 0;
        return;
    }
    while ((int64_t{m_width} >> m_shift) * (int64_t{m_height} >> m_shift) > kMostValues) ++m_shift;
    m_storedWidth = ((m_width - 1) >> m_shift) + 1;
    const int32_t storedHeight = ((m_height - 1) >> m_shift) + 1;
    const Values values(brush, m_storedWidth, storedHeight);
    m_values.reserve(size_t{1} * m_storedWidth * storedHeight);
    for (int32_t y = 0; y < storedHeight; ++y) {
        for (int32_t x = 0; x < m_storedWidth; ++x) m_values.push_back(values.At(x, y));
    }
}

uint8_t OrientBrushShape(uint8_t shape, Orientation orientation) {
    const auto exchange = [&](Shape a, Shape b) {
        if (shape == a) {
            shape = b;
        } else if (shape == b) {
            shape = a;
        }
    };
    if (orientation.mirrorX) exchange(kLeftDisc, kRightDisc);
    if (orientation.mirrorY) exchange(kTopDisc, kBottomDisc);
    if (!orientation.swapAxes) return shape;
    exchange(kUprightCapsule, kLyingCapsule);
    exchange(kRampAcross, kRampDown);
    // A quarter turn clockwise.
    constexpr std::array<uint8_t, 4> kTurn{kTopDisc, kRightDisc, kBottomDisc, kLeftDisc};
    const auto found = std::ranges::find(kTurn, shape);
    if (found == kTurn.end()) return shape;
    return kTurn[static_cast<size_t>(found - kTurn.begin() + 1) % kTurn.size()];
}

}  // namespace qm
