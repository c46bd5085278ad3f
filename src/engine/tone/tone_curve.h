// `ToneCurve` holds the grey-balance measuring points of a frame: where each lies on the image and,
// for each channel, which level was measured there and which it should become. Applied to a
// finished tone table it bends the table so that every source level comes out as its destination.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/tone/tone_context.h"

namespace qm {

struct FrameSettings;

struct ToneCurvePoint {
    double x = 0;  // fractions of the full image
    double y = 0;
    std::array<double, 4> source{};  // 0 .. 1; master, red, green, blue
    std::array<double, 4> destination{};

    // The position doesn't count: a point is used when one of its levels is above 0.
    bool IsUsed() const;
    bool operator==(const ToneCurvePoint&) const = default;
};

class ToneCurve {
 public:
    static constexpr int kFramePoints = 4;  // as many as a frame stores

    explicit ToneCurve(int count = kFramePoints);

    int Count() const { return static_cast<int>(m_points.size()); }
    const ToneCurvePoint& Point(int index) const { return m_points[index]; }

    // For each point its rank by source level, -1 when unused. None when two points are ordered
    // differently in two channels.
    std::optional<std::vector<int>> CheckOrder() const;
    // The setters answer false and change nothing for a bad index or an unused point.
    bool SetPoint(const ToneCurvePoint& point, int index);
    // Into the first free slot, unless the order would become inconsistent.
    bool AddPoint(const ToneCurvePoint& point);
    void ClearPointAt(int index);
    void Compact();             // moves used points forward over free slots
    int FindFreePoint() const;  // -1: none
    // Nearest point closer than both distances, -1 when there is none.
    int FindNearestPoint(double x, double y, double maxDistanceX, double maxDistanceY) const;

    // Bends `table` between the indexes `first` and `last` and scales it there into `low` ..
    // `high`. `levels` is the table's range. Answers false and leaves the table when the order
    // fails.
    template <class Sample>
    bool ApplyToTable(std::span<Sample> table, int32_t levels, int32_t first, int32_t last,
                      int32_t low, int32_t high, const FrameSettings& frame, int channel,
                      const ToneContext& context) const;

 private:
    std::vector<ToneCurvePoint> m_points;
};

ToneCurve LoadToneCurvePoints(const FrameSettings& frame);
void StoreToneCurvePoints(ToneCurve curve, FrameSettings& frame);
// Measuring points of the frame whose position is not (0, 0).
int CountToneCurvePoints(const FrameSettings& frame);

}  // namespace qm
