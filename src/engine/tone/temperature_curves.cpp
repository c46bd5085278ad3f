/*
 * Bends a tone table so that it also carries exposure and colour temperature. Five lights from
 * 3000 to 9000 K each give a curve for red, green and blue; they are built once, and temperatures
 * in between get a mixture. ApplyTemperatureCurve takes each index as a position from 0 to 1,
 * bends it for exposure, sends it through the channel's curve and reads the old table there, so
 * the old gradation acts last.
 */
#include "engine/tone/temperature_curves.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace qm {
namespace {

constexpr int kCurveLength = 256;
constexpr double kReference = 5000;  // kelvin
constexpr double kGamma = 2.2;

using Curve = std::array<double, kCurveLength>;

struct Light {
    double kelvin;
    std::array<double, 3> white;  // X, Y, Z
};
constexpr std::array<Light, 5> kLights{{{3000, {1.0813, 1.0, 0.3934}},
                                        {4000, {1.0098, 1.0, 0.6445}},
                                        {5000, {0.9626, 1.0, 0.8268}},
                                        {7000, {0.968, 1.0, 1.1914}},
                                        {9000, {0.9707, 1.0, 1.4124}}}};
constexpr double kLowest = kLights.front().kelvin;
constexpr double kHighest = kLights.back().kelvin;

// From XYZ to the wide-gamut RGB space in which the curves are computed: primaries (0.7347,
// 0.2653), (0.1152, 0.8264), (0.1566, 0.0177), white of 5000 K.
constexpr double kFromXyz[3][3] = {{1.4666205699120671, -0.18507031715608174, -0.27418800609733207},
                                   {-0.5223448273949659, 1.4465388039467826, 0.06805796674360373},
                                   {0.03452709591502197, -0.09561649969380566, 1.2849307174238094}};

// For each light and each of red, green and blue the curve that the light makes of a neutral ramp.
std::array<std::array<Curve, 3>, kLights.size()> BuildTemperatureTables() {
    const std::array<double, 3> reference = kLights[2].white;
    std::array<std::array<Curve, 3>, kLights.size()> tables;
    for (size_t light = 0; light < kLights.size(); ++light) {
        const auto& [kelvin, white] = kLights[light];
        for (int k = 0; k < kCurveLength; ++k) {
            const double x = static_cast<double>(k) / (kCurveLength - 1);
            const double linear = std::pow(x, kGamma);
            for (int j = 0; j < 3; ++j) {
                double sum = 0;
                for (int i = 0; i < 3; ++i) {
                    // Neutral levels are scaled in linear light by this light's white relative to
                    // that of 5000 K. At 3000 K and full level, blue comes to 0.555, which is
                    // about 0.76 on the curve; red comes to 1.33 and is clamped to 1.
                    sum += kFromXyz[j][i] * (linear * (white[i] / reference[i]));
                }
                tables[light][j][k] =
                    kelvin == kReference ? x : std::pow(std::clamp(sum, 0.0, 1.0), 1 / kGamma);
            }
        }
    }
    return tables;
}

// The curve of one channel between the two lights around a temperature.
Curve MixCurves(int channel, double kelvin) {
    static const auto kTables = BuildTemperatureTables();
    size_t upper = 0;
    while (upper + 1 < kLights.size() && kLights[upper].kelvin < kelvin) ++upper;
    // An exact hit or a temperature beyond either end makes both indices equal, and one curve is
    // taken unmixed. 6000 K lies between 5000 and 7000 K and gets a weight of 0.5.
    const size_t lower = upper > 0 && kLights[upper].kelvin > kelvin ? upper - 1 : upper;
    Curve curve = kTables[lower][channel];
    if (lower == upper) return curve;
    const double weight =
        (kelvin - kLights[lower].kelvin) / (kLights[upper].kelvin - kLights[lower].kelvin);
    for (int k = 0; k < kCurveLength; ++k) {
        curve[k] = weight * kTables[upper][channel][k] + (1 - weight) * curve[k];
    }
    return curve;
}

}  // namespace

double TemperatureFromPosition(double position) {
    return position < 0 ? kReference * (position + 1) - position * kLowest
                        : (1 - position) * kReference + position * kHighest;
}

double PositionFromTemperature(double kelvin) {
    return kelvin < kReference ? (kelvin - kReference) / (kReference - kLowest)
                               : (kelvin - kReference) / (kHighest - kReference);
}

template <class Sample>
void ApplyTemperatureCurve(std::span<Sample> table, int channel, double position, double exposure) {
    // With a single entry, `last` would be 0 and the division by it meaningless.
    if (channel < 0 || channel > 3 || table.size() < 2) return;
    const Curve curve =
        MixCurves(channel == 0 ? 1 : channel - 1, TemperatureFromPosition(position));
    const double factor = std::exp2(exposure);
    const double slope = std::pow(factor, 1.3);
    // For positive exposure the bend makes the curve reach 1 at an input of 1 / factor, for
    // negative exposure it makes it end at `factor`: exposure 1 is full from 0.5 on, exposure -1
    // ends at 0.5.
    const double bend = (factor - slope) * std::max(factor, 1.0);
    const std::vector<Sample> old(table.begin(), table.end());
    const auto last = static_cast<double>(table.size() - 1);
    for (size_t i = 0; i < table.size(); ++i) {
        const double x = static_cast<double>(i) / last;
        // Exposures beyond 1 would bend the curve below 0.
        const double y = std::max(0.0, (kCurveLength - 1) * (x * (slope + x * bend)));
        double value = curve.back();
        if (y < kCurveLength - 1) {
            const auto k = static_cast<size_t>(y);
            const double fraction = y - static_cast<double>(k);
            value = (1 - fraction) * curve[k] + fraction * curve[k + 1];
        }
        const double target = last * value;
        const auto j = static_cast<size_t>(target);
        const double fraction = target - static_cast<double>(j);
        // Below `last`, entry j + 1 still exists. The copy is read because the position can lie on
        // either side of i.
        table[i] = target < last
                       ? static_cast<Sample>((1 - fraction) * old[j] + fraction * old[j + 1] + 0.5)
                       : old.back();
    }
}

template void ApplyTemperatureCurve(std::span<uint8_t>, int, double, double);
template void ApplyTemperatureCurve(std::span<uint16_t>, int, double, double);

}  // namespace qm
