/*
 * Turns the points of a film curve into entries of a 16-bit table. PlacePoints scales the points
 * to the wanted range, EvaluateFilmCurve draws a spline through them, and ComputeFilmCurve mixes
 * the results of two neighbouring curves. ApplyFilmCurveToTable16 lets such a curve choose the
 * places at which an existing tone table is read. The functions keep nothing between calls and
 * write only to the table they get.
 */
#include "engine/film/film_curves.h"

#include <algorithm>
#include <cmath>

#include "engine/base/math/spline.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr size_t kFewestPoints = 3;
constexpr size_t kMostPoints = 60;

struct LevelPair {
    int input = 0;
    int output = 0;
};

LevelPair FindLevels(const FilmPoint& point, int channel) {
    if (channel >= 1 && channel <= 3) {
        const auto c = static_cast<size_t>(channel - 1);
        return {point.input[c], point.output[c]};
    }
    // Rounded to the nearest level: 10, 11 and 11 give 33 / 3 = 11.
    return {(point.input[0] + point.input[1] + point.input[2] + 1) / 3,
            (point.output[0] + point.output[1] + point.output[2] + 1) / 3};
}

struct TablePoints {
    std::vector<double> inputs;
    std::vector<double> outputs;
};

// Empty when the curve can't be used.
TablePoints PlacePoints(const FilmCurve& curve, const FilmTableRange& range, int channel,
                        double gamma) {
    if (curve.size() < kFewestPoints || curve.size() > kMostPoints) return {};
    const LevelPair top = FindLevels(curve.back(), channel);
    if (top.input <= 0 || top.output <= 0) return {};
    TablePoints points;
    for (const FilmPoint& point : curve) {
        const LevelPair levels = FindLevels(point, channel);
        const double x = std::min(double(levels.input) / top.input, 1.0);
        double y = double(levels.output) / top.output;
        if (gamma > 0) y = std::pow(y, 1 / gamma);
        const double input = range.inLow + (range.inHigh - range.inLow) * x;
        const double output = range.outLow + (range.outHigh - range.outLow) * std::min(y, 1.0);
        // Neighbouring points that fall on the same input become one with the later output, so the
        // spline gets no step without width.
        if (!points.inputs.empty() && points.inputs.back() == input) {
            points.outputs.back() = output;
        } else {
            points.inputs.push_back(input);
            points.outputs.push_back(output);
        }
    }
    return points.inputs.size() < kFewestPoints ? TablePoints() : points;
}

}  // namespace

void EvaluateFilmCurve(const FilmCurve& curve, std::span<uint16_t> table,
                       const FilmTableRange& range, int channel, double gamma) {
    // Only whole entries inside both the range and the table are written; the others keep their
    // values.
    const auto first = static_cast<int64_t>(std::ceil(std::max(range.inLow, 0.0)));
    const auto last = std::min(static_cast<int64_t>(std::floor(range.inHigh)),
                               static_cast<int64_t>(table.size()) - 1);
    if (first > last) return;
    const auto part = table.subspan(first, last - first + 1);
    const double low = std::min(range.outLow, range.outHigh);
    const double high = std::max(range.outLow, range.outHigh);

    const TablePoints points = PlacePoints(curve, range, channel, gamma);
    if (!points.inputs.empty() && part.size() > 1) {
        EvaluateFilmCurveSpline(points.inputs, points.outputs, part);
        // A spline can swing past its points, so the result is held within the wanted levels,
        // whichever end is larger.
        for (uint16_t& value : part)
            value = static_cast<uint16_t>(std::clamp<double>(value, low, high));
        return;
    }
    const double width = range.inHigh - range.inLow;
    for (int64_t i = first; i <= last; ++i) {
        double x = width > 0 ? (static_cast<double>(i) - range.inLow) / width : 0;
        if (gamma > 0) x = std::pow(x, 1 / gamma);
        const double value = x * (range.outHigh - range.outLow) + range.outLow + 0.5;
        table[i] = static_cast<uint16_t>(std::clamp(value, 0.0, 65535.0));
    }
}

bool ComputeFilmCurve(std::span<uint16_t> table, const FilmTableRange& range, int channel,
                      const FilmProfile& profile, float position, double gamma) {
    if (profile.curves.empty()) return false;
    const auto last = static_cast<float>(profile.curves.size() - 1);
    // The comparison also turns a NaN into 0. With five curves, 0.3 gives place 1.2: four fifths
    // of curve 1 and a fifth of curve 2.
    const float place = last * (position > 0 ? std::min(position, 1.0F) : 0.0F);
    const auto index = static_cast<size_t>(place);
    EvaluateFilmCurve(profile.curves[index], table, range, channel, gamma);
    const float part = place - static_cast<float>(index);
    // Position 1 ends here too, so that index + 1 never runs past the last curve.
    if (part == 0) return true;

    // A copy of the filled table, so entries outside the range are equal in both and come through
    // the mixing unchanged.
    std::vector<uint16_t> next(table.begin(), table.end());
    EvaluateFilmCurve(profile.curves[index + 1], next, range, channel, gamma);
    for (size_t i = 0; i < table.size(); ++i) {
        table[i] =
            static_cast<uint16_t>(double(table[i]) * (1 - part) + double(next[i]) * part + 0.5);
    }
    return true;
}

void ApplyFilmCurveToTable16(std::span<uint16_t> table, const FrameSettings& frame, int channel,
                             const FilmProfile& profile, double gamma) {
    const auto count = static_cast<int32_t>(table.size());
    const ToneChannelBlock& block = frame.toneBlocks[channel];
    const auto position = [&](int32_t level) {
        return static_cast<int32_t>(int64_t{std::clamp(level, 0, 255)} * (count - 1) / 255);
    };
    const int32_t low = position(block.shadowPoint);
    const int32_t top = position(block.highlightPoint);
    if (top <= low) return;

    // Short tables take the curve in sixteenths of a step, so that little is rounded.
    const int32_t fine = count > 4096 ? 1 : 16;
    std::vector<uint16_t> curve(table.size());
    const FilmTableRange range{double(low), double(top), double(fine) * low, double(fine) * top};
    if (!ComputeFilmCurve(curve, range, channel, profile, frame.filmProfilePosition, gamma)) return;
    // Read from a copy, as the loop overwrites entries that later ones may still need.
    const std::vector<uint16_t> old(table.begin(), table.end());
    for (int32_t i = low; i <= top; ++i) {
        // In sixteenths, 1000 is entry 62 and a half, the mean of the old entries 62 and 63. A
        // whole place is copied without rounding.
        const int32_t place = curve[i] / fine;
        const double part = double(curve[i] % fine) / fine;
        const auto index = static_cast<size_t>(std::min(place, count - 1));
        const uint16_t next = old[std::min(index + 1, old.size() - 1)];
        table[i] =
            static_cast<uint16_t>(old[index] * (1 - part) + next * part + (part > 0 ? 0.5 : 0));
    }
}

}  // namespace qm
