#include "engine/tone/gamma_tables.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/math/table_math.h"
#include "engine/color/grey_calibration.h"
#include "engine/film/film_curves.h"
#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

// Entries first .. last on the line through two points, rounded and kept within 0 .. range - 1.
void FillLine(std::span<uint16_t> table, int32_t first, int32_t last, double x1, double y1,
              double x2, double y2) {
    const double top = static_cast<double>(table.size() - 1);
    const double slope = x2 > x1 ? (y2 - y1) / (x2 - x1) : 0;
    for (int32_t i = first; i <= last; ++i) {
        const double value = y1 + (i - x1) * slope;
        table[i] = static_cast<uint16_t>(std::clamp(value + 0.5, 0.0, top));
    }
}

constexpr float kMiddleExposure = 0.5F;

struct FilmBase {
    double low;  // table positions
    double high;
};

FilmBase FindFilmBase(double top, double gamma, int channel, const FrameSettings* frame,
                      const ToneContext& context) {
    FilmBase base{0, 0};
    const bool isMeasured =
        frame && (frame->filmMaskByHand || frame->filmMask != kUnmeasuredFilmMask);
    if (context.picture.fullToneRange && isMeasured) {
        base = {top * frame->filmMask[2 * channel], top * frame->filmMask[2 * channel + 1]};
    }
    if (!(base.high * 0.99 > base.low)) {
        const auto position = [&](int index) {
            return top * std::pow(context.filmBase[index] / 255.0, gamma);
        };
        base = {position(2 * channel), position(2 * channel + 1)};
    }
    base.high = std::clamp(base.high, 1.0, top);
    base.low = std::clamp(base.low, 0.0, base.high - 1);
    return base;
}

// Lifts the highlights of a negative's channel, most where the film is densest.
void ApplyHighlightGain(std::span<uint16_t> middle, int32_t first, FilmBase base, double gain) {
    for (size_t i = 0; i < middle.size(); ++i) {
        const double position =
            (first + static_cast<double>(i) - base.low) / (base.high - base.low);
        const double fade = std::pow(1 - position, 4);
        const double value = middle[i] * ((1 - fade) * (gain - 1) + 1);
        middle[i] = value > 0 ? static_cast<uint16_t>(std::min(value, 65535.0)) : 0;
    }
}

}  // namespace

void BuildGammaTable(std::span<uint16_t> table, int32_t range, double gamma, bool limitSlope) {
    if (table.empty()) return;
    const double exponent = 1 / gamma;
    // The toe ends where the power curve's value is ten times its input; value and slope agree
    // there.
    const bool hasToe = limitSlope && gamma >= 1.1;
    const double toeEnd = hasToe ? std::pow(10, 1 / (exponent - 1)) : 0;
    const double toeSlope = 10 * exponent;
    const double toeLift = 10 * toeEnd - toeSlope * toeEnd;
    table[0] = 0;
    const auto last = static_cast<double>(table.size() - 1);
    for (size_t i = 1; i < table.size(); ++i) {
        const double x = static_cast<double>(i) / last;
        const double y = x < toeEnd ? toeLift * (1 - std::pow(1 - x / toeEnd, 1.5)) + toeSlope * x
                                    : std::pow(x, exponent);
        table[i] = static_cast<uint16_t>((range - 1) * y + 0.5);
    }
}

int BuildCalibrationCurve(std::span<uint16_t> table, int channel, int32_t range) {
    const auto count = static_cast<int32_t>(table.size());
    if (range == 0) range = count;
    const auto points = GetGreyCalibrationPoints(count, range, channel == 0 ? 2 : channel - 1);
    if (points.size() < 2) {
        FillLinearTable16(table, range);
        return 0;
    }
    for (size_t k = 0; k + 1 < points.size(); ++k) {
        const auto& [x1, y1] = points[k];
        const auto& [x2, y2] = points[k + 1];
        const double slope = (y2 - y1) / (x2 - x1);
        const double intercept = y1 - x1 * slope;
        for (auto i = static_cast<int32_t>(std::ceil(x1)); i < x2 && i < count; ++i) {
            table[i] = static_cast<uint16_t>(
                std::clamp(i * slope + intercept + 0.5, 0.0, static_cast<double>(range - 1)));
        }
    }
    return static_cast<int>(points.size());
}

void BuildCalibratedGammaTable(std::span<uint16_t> table, double gamma, int channel,
                               bool limitSlope) {
    std::vector<uint16_t> curve(table.size());
    BuildCalibrationCurve(curve, channel);
    BuildGammaTable(table, static_cast<int32_t>(table.size()), gamma, limitSlope);
    for (uint16_t& value : table) value = curve[value];
}

void BuildNegativeGammaCurve(std::span<uint16_t> table, double gamma, int channel,
                             const FrameSettings* frame, const ToneContext& context) {
    const auto count = static_cast<int32_t>(table.size());
    const int32_t last = count - 1;
    const bool fullRange = context.picture.fullToneRange;
    const FilmBase base = FindFilmBase(last, gamma, channel, frame, context);
    const double top = fullRange ? last : 0.95 * count;
    const double bottom = fullRange ? 0 : 0.05 * count;

    const auto lowEnd = static_cast<int32_t>(base.low);
    if (lowEnd < 1) {
        table[0] = static_cast<uint16_t>(top + 0.5);
    } else {
        FillLine(table, 0, lowEnd, 0, last, base.low, top);
    }

    const int32_t first = lowEnd + 1;
    const auto highStart = static_cast<int32_t>(std::ceil(base.high));
    if (first < highStart) {
        const auto middle = table.subspan(first, highStart - first);
        FillLine(table, first, highStart - 1, base.low, top, base.high, bottom);
        const float exposure = frame ? frame->filmProfilePosition : kMiddleExposure;
        if (fullRange && context.film &&
            ComputeFilmCurve(table, {double(first), double(highStart - 1), bottom, top}, channel,
                             *context.film, exposure, gamma)) {
            ReverseTable16(middle);
        }
        if (frame != nullptr && frame->filmColorCastRemoval != 0 && channel != 0) {
            ApplyHighlightGain(middle, first, base, frame->filmChannelFactors[channel - 1]);
        }
    }

    if (highStart >= last) {
        table[last] = static_cast<uint16_t>(bottom + 0.5);
    } else {
        FillLine(table, highStart, last, base.high, bottom, last, 0);
    }
}

void BuildGammaCurve(std::span<uint16_t> table, double gamma, int channel, bool useFilm,
                     const FrameSettings* frame, const ToneContext& context) {
    const auto range = static_cast<int32_t>(table.size());
    const bool calibrated = context.inputToInternal == kCalibratedInput;
    if (!context.negative || !useFilm) {
        if (calibrated && channel >= 1) {
            BuildCalibratedGammaTable(table, gamma, channel, context.limitGammaSlope);
        } else {
            BuildGammaTable(table, range, gamma, context.limitGammaSlope);
        }
        return;
    }
    BuildNegativeGammaCurve(table, gamma, channel, frame, context);
    if (calibrated) {
        std::vector<uint16_t> linear(table.size());
        BuildCalibratedGammaTable(linear, 1.0, channel, context.limitGammaSlope);
        const std::vector<uint16_t> negative(table.begin(), table.end());
        ComposeTables16(table, range, negative, range, linear, range);
    }
}

void ClampShadowHighlightPairs(std::span<uint8_t, 8> pairs) {
    for (size_t i = 0; i < pairs.size(); i += 2) {
        uint8_t& low = pairs[i];
        uint8_t& high = pairs[i + 1];
        if (low > 249) {
            low = 250;
            high = 255;
        } else if (high < low + 5) {
            high = static_cast<uint8_t>(low + 5);
        }
    }
}

}  // namespace qm
