#include "engine/tone/color_balance.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/base/math/hls_color.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int kPoints = 5;  // 1 to 5 of the curve

// The points of each range: one moves by the whole amount, its neighbour towards the end of the
// curve by half of it.
struct RangePoints {
    ToneRange range;
    int whole;
    int half;  // 0: none
};
constexpr RangePoints kRangePoints[] = {
    {kQuarterTones, 4, 5}, {kHalfTones, 3, 0}, {kThreeQuarterTones, 2, 1}};

template <class Values>
auto& ValueAt(Values& values, size_t block, int point) {
    return values[block * FrameSettings::kGlobalColorStep + static_cast<size_t>(point) - 1];
}

int Divisor(BalanceStrength strength) {
    return strength == BalanceStrength::kFull ? 1 : strength == BalanceStrength::kHalf ? 2 : 4;
}

void MoveRanges(FrameSettings& frame, int color, uint8_t ranges, int distance) {
    const auto block = static_cast<size_t>(kRedTone + color);
    const auto move = [&](int point, int way) {
        frame.toneBlocks[block].outputs[point] = static_cast<uint16_t>(
            std::clamp(ValueAt(frame.globalColorBase, block, point) + way, 0, 255));
    };
    for (const RangePoints& points : kRangePoints) {
        if ((ranges & points.range) == 0) continue;
        move(points.whole, distance);
        if (points.half != 0) move(points.half, distance / 2);
    }
}

// How far the first of these ranges was moved.
int DistanceOf(const FrameSettings& frame, int color, uint8_t ranges) {
    const auto block = static_cast<size_t>(kRedTone + color);
    for (const RangePoints& points : kRangePoints) {
        if ((ranges & points.range) == 0) continue;
        const auto output = static_cast<int16_t>(frame.toneBlocks[block].outputs[points.whole]);
        return output - ValueAt(frame.globalColorBase, block, points.whole);
    }
    return 0;
}

// In turns, from red over yellow.
double HueAt(DoublePoint place) {
    const double turns = std::atan2(place.y, place.x) / (2 * std::numbers::pi);
    return turns < 0 ? turns + 1 : turns;
}

template <class Action>
void ForPoints(FrameSettings& frame, const Action& action) {
    for (size_t block = 0; block < frame.toneBlocks.size(); ++block)
        for (int point = 1; point <= kPoints; ++point)
            action(frame.toneBlocks[block].outputs[point],
                   ValueAt(frame.globalColorBase, block, point),
                   ValueAt(frame.globalColorOffsets, block, point));
}

}  // namespace

void BeginColorBalance(FrameSettings& frame) {
    ForPoints(frame, [](uint16_t output, int16_t& base, int16_t offset) {
        base = static_cast<int16_t>(std::clamp(static_cast<int16_t>(output) - offset, 0, 255));
    });
}

void EndColorBalance(FrameSettings& frame, uint8_t ranges) {
    ForPoints(frame, [](uint16_t output, int16_t base, int16_t& offset) {
        offset = static_cast<int16_t>(static_cast<int16_t>(output) - base);
    });
    frame.globalColorChannels = ranges;
}

uint8_t GetBalancedRanges(const FrameSettings& frame) {
    const uint8_t ranges = frame.globalColorChannels & kAllTones;
    return ranges == 0 ? uint8_t{kAllTones} : ranges;
}

void SetColorBalance(FrameSettings& frame, int color, int amount, const BalanceReach& reach) {
    MoveRanges(frame, color, reach.ranges, amount / Divisor(reach.strength));
}

int GetColorBalance(const FrameSettings& frame, int color, const BalanceReach& reach) {
    return std::clamp(DistanceOf(frame, color, reach.ranges) * Divisor(reach.strength),
                      -kMostBalance, kMostBalance);
}

void ShareColorBalance(FrameSettings& frame, uint8_t ranges) {
    for (int color = 0; color < 3; ++color)
        MoveRanges(frame, color, ranges, DistanceOf(frame, color, ranges));
}

void ResetColorBalance(FrameSettings& frame) {
    ForPoints(frame, [](uint16_t& output, int16_t base, int16_t& offset) {
        output = static_cast<uint16_t>(base);
        offset = 0;
    });
}

// --- The colour circle ----------------------------------------------------------------------

BalanceAmounts ColorBalanceFromCircle(DoublePoint place) {
    const double saturation = std::min(std::hypot(place.x, place.y), 1.0);
    const auto rgb = HlsToRgb({HueAt(place), 0.5, saturation});
    const auto amount = [](double part) { return static_cast<int>(100 * part) - kMostBalance; };
    return {amount(rgb.red), amount(rgb.green), amount(rgb.blue)};
}

DoublePoint PlaceOfBalance(const BalanceAmounts& amounts) {
    const auto part = [&](size_t color) { return (amounts[color] + kMostBalance) / 100.0; };
    const HlsColor color = RgbToHls({part(0), part(1), part(2)});
    const double angle = 2 * std::numbers::pi * color.hue;
    // Greys have no saturation and lie in the middle.
    return {std::cos(angle) * color.saturation, std::sin(angle) * color.saturation};
}

BalanceAmounts NudgeColorBalance(DoublePoint place, BalanceAmounts amounts) {
    // Beginning with red, one for each sixth of the circle.
    constexpr BalanceAmounts kSteps[] = {{1, -1, -1}, {1, 1, -1},  {-1, 1, -1},
                                         {-1, 1, 1},  {-1, -1, 1}, {1, -1, 1}};
    const auto sector = static_cast<size_t>(std::lround(HueAt(place) * 6)) % std::size(kSteps);
    for (size_t color = 0; color < amounts.size(); ++color) {
        amounts[color] =
            std::clamp(amounts[color] + kSteps[sector][color], -kMostBalance, kMostBalance);
    }
    return amounts;
}

}  // namespace qm
