/*
 * Draws a tone curve step by step at a chosen resolution and turns it into byte or 16-bit look-up
 * tables. BuildCurve runs the steps of ChannelCurve in a fixed order on one table, each working on
 * what the last one left. The byte gradation tables are that curve scaled down. BuildToneTable16
 * puts a gamma curve in front of it, and BuildNegativeTable16 also takes the samples back to light
 * before that. The table for curve drawing uses the tone points alone.
 */
#include "engine/tone/gradation_tables.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/math/spline.h"
#include "engine/base/math/table_math.h"
#include "engine/film/film_curves.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/tone_points.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/temperature_curves.h"
#include "engine/tone/tone_curve.h"

namespace qm {
namespace {

constexpr int32_t kLevels = 65536;
constexpr int kTonePoints = 7;
constexpr int kLimitedRamp = 10;  // levels of a short highlight ramp

// The tone curve of one channel with as many entries as levels, step by step. Set points and
// outputs are given for 256 levels; `scale` takes them to the table's own.
class ChannelCurve {
 public:
    // The set points are clamped to 0-255, and a highlight below the shadow is raised to it. So at
    // least one entry lies between them, which DrawSpline needs for its first and last value. The
    // block is kept by reference and must outlive this object.
    ChannelCurve(const ToneChannelBlock& block, int32_t levels, double scale)
        : m_block(block),
          m_scale(scale),
          m_top(levels - 1),
          m_table(levels),
          m_shadow(Position(std::clamp<int>(block.shadowPoint, 0, 255))),
          m_highlight(std::max(m_shadow, Position(std::clamp<int>(block.highlightPoint, 0, 255)))) {
    }

    // The spline between the set points; beyond them its ends go on.
    void DrawSpline() {
        std::array<int32_t, kTonePoints> positions;
        std::array<int32_t, kTonePoints> values;
        for (int i = 0; i < kTonePoints; ++i) {
            const TonePoint point =
                ComputeTonePoint(i, m_block.outputs[i], m_block.inputs[i], m_block);
            positions[i] = static_cast<int32_t>(point.position * m_scale);
            values[i] = static_cast<int32_t>(point.value * m_scale);
        }
        const auto curve = std::span(m_table).subspan(m_shadow, m_highlight - m_shadow + 1);
        BuildSplineTable16(positions, values, curve);
        // The spline writes 16-bit values, but a table of 256 levels must not go above 255.
        for (uint16_t& value : curve) value = std::min(value, static_cast<uint16_t>(m_top));
        std::fill_n(m_table.begin(), m_shadow, curve.front());
        std::fill(m_table.begin() + m_highlight, m_table.end(), curve.back());
    }

    void BalanceGrey(const FrameSettings& frame, int channel, const ToneContext& context) {
        LoadToneCurvePoints(frame).ApplyToTable(
            std::span(m_table), m_top + 1, m_shadow, m_highlight, Position(m_block.minimumOutput),
            Position(m_block.maximumOutput), frame, channel, context);
    }

    // Straight ramps from the outer outputs of the colour-space compression to the curve.
    void DrawRamps(bool limitHighlightRamp) {
        // The ramps start from the table's values at the set points, so spline and grey balance
        // must be done by now. With 256 levels, a floor of 0 and a value of 40 at a shadow of 10,
        // entry 5 becomes 20. A shadow at 0 leaves the loop empty, so nothing is divided by 0.
        const double floor = m_block.compressionShadow * m_scale;
        const double first = m_table[m_shadow];
        for (int32_t i = 0; i < m_shadow; ++i) {
            Store(i, floor, i * (first - floor) / m_shadow);
        }

        int32_t end = m_top;
        if (limitHighlightRamp) {
            // With 256 levels and a highlight at 200 the short ramp ends at 210, and the entries
            // from there on hold the ceiling. With 65536 levels it spans 2570 entries.
            end = std::min(end, m_highlight + static_cast<int32_t>(kLimitedRamp * m_scale));
        }
        // A highlight at the top leaves no ramp, and the division below would be by 0.
        if (end <= m_highlight) return;
        const double ceiling = std::min<int>(m_block.compressionHighlight, 255) * m_scale;
        const double last = m_table[m_highlight];
        for (int32_t i = m_highlight; i < end; ++i) {
            Store(i, last, (i - m_highlight) * (ceiling - last) / (end - m_highlight));
        }
        for (int32_t i = end; i <= m_top; ++i) Store(i, ceiling, 0);
    }

    // Film curve of negatives and the picture values of ordinary images.
    void ApplyPictureCurves(const FrameSettings& frame, int channel, const ToneContext& context) {
        if (context.FilmCurveActive()) {
            ApplyFilmCurveToTable16(m_table, frame, channel, *context.film, context.gamma);
        }
        if (!context.picture.cameraRaw && frame.bitsPerChannel != 1) {
            ApplyTemperatureCurve(std::span(m_table), channel, frame.pictureTemperature / 50.0,
                                  frame.pictureExposure / 50.0);
        }
    }

    std::vector<uint16_t> Take() { return std::move(m_table); }

 private:
    int32_t Position(int level) const {
        return std::clamp(static_cast<int32_t>(level * m_scale), 0, m_top);
    }
    // With 256 levels the step is rounded, with more the sum: they differ where a ramp falls.
    void Store(int32_t index, double start, double step) {
        // A step of -2.3 from 100 gives 99 with 256 levels, since -1.8 is cut to -1; otherwise the
        // sum of 98.2 gives 98.
        const double value =
            m_scale == 1 ? start + static_cast<int32_t>(step + 0.5) : start + step + 0.5;
        m_table[index] = static_cast<uint16_t>(std::clamp<double>(value, 0, m_top));
    }

    const ToneChannelBlock& m_block;
    // Position() reads the scale and the top while the set points are initialised, so these two
    // must stay declared before them.
    double m_scale;
    int32_t m_top;
    std::vector<uint16_t> m_table;
    int32_t m_shadow;  // table positions of the set points
    int32_t m_highlight;
};

// `levels` is the size of the table and `scale` leads from 256 levels to it, so they have to
// agree: 256 goes with 1, and 65536 with 257.
std::vector<uint16_t> BuildCurve(const ToneChannelBlock& block, const FrameSettings& frame,
                                 int channel, int32_t levels, double scale,
                                 const ToneContext& context) {
    ChannelCurve curve(block, levels, scale);
    curve.DrawSpline();
    curve.BalanceGrey(frame, channel, context);
    curve.DrawRamps(context.picture.limitHighlightRamp);
    curve.ApplyPictureCurves(frame, channel, context);
    return curve.Take();
}

// What the samples of the picture went through: its own transfer function or a gamma curve.
std::vector<uint16_t> BuildInputCurve(const FrameSettings& frame, int channel, int32_t levels,
                                      bool useFilm, double gamma, const ToneContext& context) {
    std::vector<uint16_t> curve(levels);
    const auto& readTransfer = context.picture.readTransferFunction;
    // The picture's own function is asked only when the context is not negative and no input
    // profile is in effect. If it returns false, the gamma curve fills the table instead. Channels
    // 1 to 3 are asked for as 0 to 2, the master as 2.
    const bool hasOwn = !context.negative && !context.inputProfileInEffect && readTransfer &&
                        readTransfer(curve, levels, channel == 0 ? 2 : channel - 1);
    if (!hasOwn) BuildGammaCurve(curve, gamma, channel, useFilm, &frame, context);
    if (context.picture.cameraRaw && context.picture.adjustRawGamma) {
        context.picture.adjustRawGamma(curve, levels);
    }
    return curve;
}

}  // namespace

std::vector<uint8_t> BuildFrameGradationTables(const ToneChannelBlock& block,
                                               const FrameSettings& frame, int channel,
                                               int32_t length, const ToneContext& context) {
    length = std::max(length, 256);
    // A length of 4096 gives a scale of 16 and a top of 4080, the place of level 255. The 15
    // entries above it repeat the curve's last value. A value of 4080 comes out as 4080 * 256 /
    // 4096 = 255.
    const double scale = length / 256.0;
    const auto top = static_cast<int32_t>(255 * scale);
    const std::vector<uint16_t> curve = BuildCurve(block, frame, channel, top + 1, scale, context);
    std::vector<uint8_t> table(length);
    for (int32_t i = 0; i < length; ++i) {
        const int64_t value = int64_t{curve[std::min(i, top)]} * 256 / length;
        table[i] = static_cast<uint8_t>(std::min<int64_t>(value, 255));
    }
    return table;
}

std::vector<uint8_t> BuildChannelGradationTable(const FrameSettings& frame, int channel,
                                                const ToneContext& context) {
    // The grey balance step gets the whole frame, so clearing the correction in a lone block would
    // not reach it.
    FrameSettings copy = frame;
    copy.toneBlocks[channel].greyBalance = {};
    return BuildFrameGradationTables(copy.toneBlocks[channel], copy, channel, 256, context);
}

std::vector<uint8_t> BuildCurveDisplayTable(const ToneChannelBlock& block, int32_t length) {
    std::array<uint16_t, kTonePoints> positions;
    std::array<uint16_t, kTonePoints> values;
    for (int i = 0; i < kTonePoints; ++i) {
        const TonePoint point = ComputeTonePoint(i, block.outputs[i], block.inputs[i], block);
        // A negative position would wrap round to a high one in 16 unsigned bits.
        positions[i] = static_cast<uint16_t>(std::max(point.position, 0));
        values[i] = static_cast<uint16_t>(point.value);
    }
    std::vector<uint8_t> table(std::max(length, 0));
    BuildSplineTable(positions, values, table);
    return table;
}

std::vector<uint16_t> BuildToneTable16(const ToneChannelBlock& block, const FrameSettings& frame,
                                       int channel, const ToneContext& context,
                                       const ToneTableOptions& options) {
    constexpr int32_t top = kLevels - 1;
    const int32_t length = options.length;
    const std::vector<uint16_t> curve =
        BuildCurve(block, frame, channel, kLevels, top / 255.0, context);
    // Samples that already carry a gamma need just the rest: with 2.2 in force and a divisor of
    // 1.1 the input curve gets 2. The film curve in BuildCurve still works with the full
    // `context.gamma`.
    const double gamma = context.gamma / (options.gammaDivisor > 0 ? options.gammaDivisor : 1.0);
    const std::vector<uint16_t> input =
        BuildInputCurve(frame, channel, kLevels, options.useFilm, gamma, context);

    const bool inverts = frame.invert != 0 && frame.bitsPerChannel != 1;
    std::vector<uint16_t> table(length);
    for (int32_t i = 0; i < length; ++i) {
        // Spreads the entries evenly over the input curve, both ends included. With 1024 entries,
        // entry 1 lies at 64.06 and mixes 94% of input 64 with 6% of input 65. With 65536 entries
        // each one meets its own index and nothing is mixed.
        const double position = length > 1 ? static_cast<double>(i) * top / (length - 1) : 0;
        const auto index = static_cast<int32_t>(position);
        int32_t value = input[std::min(index, top)];
        if (index < top) {
            const double fraction = position - index;
            value = static_cast<int32_t>(value * (1 - fraction) + input[index + 1] * fraction);
        }
        value = std::min(value, top);
        // Inverting mirrors the value after the gamma and before the curve: 1000 reads entry
        // 64535.
        table[i] = curve[inverts ? top - value : value];
    }
    return table;
}

std::vector<uint16_t> BuildNegativeTable16(const ToneChannelBlock& block,
                                           const FrameSettings& frame, int channel, int32_t length,
                                           double sampleGamma, const ToneContext& context,
                                           double maskGamma) {
    FrameSettings inLight = frame;
    // The mask goes to light as the samples do: 0.5 with a gamma of 2 becomes 0.25. An unmeasured
    // mask is left alone, so that it still compares equal to its marker.
    if (frame.filmMask != kUnmeasuredFilmMask) {
        const double gamma = maskGamma > 0 ? maskGamma : sampleGamma;
        for (float& value : inLight.filmMask)
            value = static_cast<float>(std::pow(std::clamp(value, 0.0F, 1.0F), gamma));
    }
    const std::vector<uint16_t> tones = BuildToneTable16(block, inLight, channel, context);
    if (sampleGamma == 1 && length == kLevels) return tones;
    // That needs a long table: the lowest 21 levels of a picture of 8 bits lie within one of 256
    // steps of light.
    std::vector<uint16_t> toSamples(kLevels);
    BuildGammaTable(toSamples, kLevels, sampleGamma);
    std::vector<uint16_t> table(length);
    // Each sample is looked up backwards in `toSamples` to find its light, and that light in the
    // tones.
    ComposeWithInverse16(table, tones, toSamples, kLevels);
    return table;
}

std::vector<uint8_t> ReduceToBytes(const std::vector<uint16_t>& table) {
    std::vector<uint8_t> bytes(table.size());
    std::ranges::transform(table, bytes.begin(), [](uint16_t value) {
        // Rounds to the nearest byte: 32767 gives 127 and 32768 gives 128.
        return static_cast<uint8_t>(value * 255.0 / 65535 + 0.5);
    });
    return bytes;
}

std::vector<uint8_t> BuildByteToneTable(const ToneChannelBlock& block, const FrameSettings& frame,
                                        int channel, const ToneContext& context,
                                        const ToneTableOptions& options) {
    return ReduceToBytes(BuildToneTable16(block, frame, channel, context, options));
}

}  // namespace qm
