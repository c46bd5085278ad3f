/*
 * Computes the tone settings of one frame from its histograms. The points are found first, shadows
 * before highlights, then the motive may override them, and middle tones, colour cast and contrast
 * are derived from them in that order. Until the end the points are kept as plain ints in m_shadow
 * and m_highlight; Run then writes them to the frame's tone blocks. Thresholds and factors come
 * from the general settings, and an optional callback supplies measured colours instead of
 * per-channel levels.
 */
#include "engine/tone/auto_levels.h"

#include <algorithm>
#include <cmath>

#include "engine/frames/frame_settings.h"
#include "engine/frames/tone_points.h"
#include "engine/settings/preferences_document.h"

namespace qm {
namespace {

using Histogram = std::array<int32_t, 256>;

constexpr int kHighestShadow = 235;
constexpr int kSmallestRange = 20;  // between shadow and highlight point
constexpr int kFilmSteps = 20;

// One adjustment, step by step over the channels of the frame.
class AutoLevels {
 public:
    // Colour frames use the channels 1 to 3, all others only channel 0. The same index serves the
    // histograms, the tone blocks and the points, so the order of LevelHistograms must match that
    // of the blocks.
    AutoLevels(const LevelHistograms& histograms, const AutoLevelsInput& input,
               const GeneralSettings& settings, const ResourceFile& motives, FrameSettings& frame)
        : m_histograms(histograms),
          m_input(input),
          m_settings(settings),
          m_motives(motives),
          m_frame(frame),
          m_first(frame.imageKind == kColorImageKind ? 1 : 0),
          m_last(frame.imageKind == kColorImageKind ? 3 : 0) {
        // The grey histogram is enough for the number of pixels, as all five count the same ones.
        for (const int32_t count : histograms.counts[LevelHistograms::kGrey]) m_pixels += count;
    }

    bool Run() {
        CastChoice cast = m_input.cast;
        // Stored before the check for pixels, so the frame gets its removal value even when Run
        // then answers false.
        m_frame.colorCastRemoval =
            cast.keepAll ? 0 : Number(&GeneralSettings::autoColourCaseRemove);
        // Cleared only after it has set the stored removal to 0; otherwise ShareCast would give
        // all channels the same points, though here each shall keep its own.
        if (m_input.levelsOnly) cast.keepAll = false;
        if (m_pixels < 1) return false;

        // The steps depend on each other: the search for highlights is bounded by the shadows, the
        // middle tones need the points as the motive left them, and they are taken before
        // ShareCast moves the points. FindContrast reads both the moved points and the finished
        // middle tone.
        SetOutputs();
        FindShadows();
        FindHighlights();
        const bool findsContrast = ApplyMotive();
        FindMiddleTones();
        if (IsColor()) ShareCast(cast);
        if (findsContrast) FindContrast();
        for (int c = m_first; c <= m_last; ++c) {
            m_frame.toneBlocks[c].shadowPoint = static_cast<int16_t>(m_shadow[c]);
            m_frame.toneBlocks[c].highlightPoint = static_cast<int16_t>(m_highlight[c]);
            m_frame.toneBlocks[c].greyBalance = {};
        }
        if (!m_input.levelsOnly) AverageChannelTones(m_frame);
        return true;
    }

 private:
    bool IsColor() const { return m_last > 0; }
    int Channels() const { return m_last - m_first + 1; }
    bool IsNegative() const { return m_settings.internalNegative != 0; }
    bool MeasuresColors() const { return m_input.measureColor && !IsNegative(); }
    const Histogram& Counts(int channel) const { return m_histograms.counts[channel]; }

    template <class Field>
    Field Number(Field GeneralSettings::*setting) const {
        return UsableNumber(m_settings, setting);
    }
    int WhiteThreshold() const {
        return Number(m_input.fromCamera ? &GeneralSettings::autoThresholdWhiteDC
                                         : &GeneralSettings::autoThresholdWhite);
    }
    int BlackThreshold() const {
        return Number(m_input.fromCamera ? &GeneralSettings::autoThresholdBlackDC
                                         : &GeneralSettings::autoThresholdBlack);
    }
    // Pixels that may lie outside a point; a threshold is in twentieths of a percent.
    int64_t PixelsOutside(int threshold) const {
        // A threshold of 10 in a million pixels gives 1000000 / (2000 / 10) = 5000, half a
        // percent. At least one pixel is asked for, so that the search from either end goes on to
        // an occupied level.
        return threshold == 0 ? 1 : std::max<int64_t>(m_pixels / (2000 / threshold), 1);
    }

    void SetOutputs() {
        for (int c = m_first; c <= m_last; ++c) {
            ToneChannelBlock& block = m_frame.toneBlocks[c];
            // Settings are scaled to levels and cut to whole ones: with 2 for both, the outputs
            // run from 5 to 250.
            block.minimumOutput = static_cast<int16_t>(Number(&GeneralSettings::autoShadow) * 2.55);
            block.maximumOutput = static_cast<int16_t>(
                255 - static_cast<int>(Number(&GeneralSettings::autoLight) * 2.55));
            block.compressionShadow = 0;
            block.compressionHighlight = 255;
        }
    }

    // The last level that is needed to gather `pixels`, from the dark and from the bright end.
    static int LevelFromBelow(const Histogram& counts, int64_t pixels) {
        int64_t sum = 0;
        int level = 0;
        while (level < kHighestShadow && sum < pixels) sum += counts[level++];
        // The loop has already stepped past the level that completed the sum. With counts 0, 0, 3,
        // 5 and 4 pixels wanted it stops at 4, and 3 is returned. If too few pixels lie below
        // kHighestShadow, the result is 234.
        return std::max(level - 1, 0);
    }
    static int LevelFromAbove(const Histogram& counts, int64_t pixels, int lowest) {
        int64_t sum = 0;
        int level = 255;
        while (level >= lowest && sum < pixels) sum += counts[level--];
        // `lowest` is still counted and is the result when the pixels don't suffice. A shadow of
        // 235 makes it 256; then the loop doesn't run, and the limit keeps the result at 255.
        return std::min(level + 1, 255);
    }

    // Three ways to the shadow points: a fixed number of levels from the first occupied one, the
    // measured colour of the darkest pixels, or each channel's own histogram.
    void FindShadows() {
        const int64_t outside = PixelsOutside(BlackThreshold());
        if (m_settings.autoUseLevelThrBlack != 0) {
            for (int c = m_first; c <= m_last; ++c) {
                int level = 0;
                while (level < kHighestShadow && Counts(c)[level] == 0) ++level;
                // Here the threshold counts levels, not pixels: first occupied level 12 and
                // threshold 5 give 16. Threshold 0 would lead one below, hence the lower limit.
                m_shadow[c] = std::clamp(level + BlackThreshold() - 1, 0, kHighestShadow);
            }
        } else if (MeasuresColors()) {
            if (IsColor()) {
                const int level = LevelFromBelow(Counts(LevelHistograms::kMean), outside);
                const auto color = MeasureColor(0, level, false);
                // One level of the mean histogram picks the dark pixels, and their mean colour
                // supplies the three points; entry 0 belongs to grey and is skipped.
                std::copy(color.begin(), color.end(), m_shadow.begin() + 1);
            } else {
                m_shadow[0] = MeasureGrey(LevelFromBelow(Counts(0), outside));
            }
        } else {
            for (int c = m_first; c <= m_last; ++c) {
                m_shadow[c] = LevelFromBelow(Counts(c), outside);
            }
        }
    }

    void FindHighlights() {
        const int64_t outside = PixelsOutside(WhiteThreshold());
        if (m_settings.autoUseLevelThrWhite != 0) {
            for (int c = m_first; c <= m_last; ++c) {
                const int lowest = m_shadow[c] + kSmallestRange;
                int level = 255;
                while (level > lowest && Counts(c)[level] == 0) --level;
                // Shadow 10, brightest occupied level 240 and threshold 5 give max(235, 30) + 1 =
                // 236. The distance to the shadow is kept even in an empty or dark histogram; 255
                // is the upper end.
                m_highlight[c] = std::min(255, std::max(level - WhiteThreshold(), lowest) + 1);
            }
        } else if (MeasuresColors()) {
            if (IsColor()) {
                const int level =
                    LevelFromAbove(Counts(LevelHistograms::kMean), outside, kSmallestRange + 1);
                const auto color = MeasureColor(level, 255, false);
                std::copy(color.begin(), color.end(), m_highlight.begin() + 1);
            } else {
                m_highlight[0] =
                    MeasureGrey(LevelFromAbove(Counts(0), outside, kSmallestRange + 1));
            }
            // Measured colours know nothing of the shadow points and may fall below them. Shadows
            // set by level stand, and the highlight moves up; as they are at most 235, it stays
            // within 255. Otherwise the shadow gives way and may coincide with the highlight,
            // which FindMiddleTones has to expect.
            for (int c = m_first; c <= m_last; ++c) {
                if (m_settings.autoUseLevelThrBlack != 0) {
                    m_highlight[c] = std::max(m_highlight[c], m_shadow[c] + kSmallestRange);
                } else {
                    m_shadow[c] = std::min(m_shadow[c], m_highlight[c]);
                }
            }
        } else {
            for (int c = m_first; c <= m_last; ++c) {
                m_highlight[c] =
                    LevelFromAbove(Counts(c), outside, m_shadow[c] + kSmallestRange + 1);
            }
        }
    }

    // Levels without pixels stand for themselves. Dark pictures have none where the search for the
    // highlight ends, and the grey histogram spreads a colour over two levels.
    std::array<uint8_t, 3> MeasureColor(int low, int high, bool byGreyValue) const {
        std::array<uint8_t, 3> color = m_input.measureColor(low, high, byGreyValue);
        // The shadow search passes `low` as 0, so black stays black there; for a highlight the
        // level that was searched for takes its place.
        if (color == std::array<uint8_t, 3>{}) color.fill(static_cast<uint8_t>(low));
        return color;
    }

    int MeasureGrey(int level) const {
        const auto color = MeasureColor(level, level, true);
        return (color[0] + color[1] + color[2]) / 3;
    }

    // Answers whether the contrast is to be found from the picture.
    bool ApplyMotive() {
        const int motive = m_frame.imageType;
        // The person's own values stay as they are, and no contrast is computed over them.
        if (motive == kUserDefinedMotive) return false;
        const auto preset = GetMotivePreset(m_motives, motive);
        // Without a preset nothing is changed, not even the points for snow and night, but the
        // answer below is still given.
        for (int c = m_first; preset && c <= m_last; ++c) {
            ToneChannelBlock& block = m_frame.toneBlocks[c];
            if (preset->useContrast != 0) block.contrast = preset->contrast;
            if (preset->useBrightness != 0) block.brightness = preset->brightness;
            if (preset->useHighlights != 0) block.highlightContrast = preset->highlights;
            if (preset->useShadows != 0) block.shadowContrast = preset->shadows;
            if (motive == kSnowMotive) m_shadow[c] = 0;
            if (motive == kNightMotive) m_highlight[c] = 255;
        }
        // These motives keep the contrast of their preset. For the others FindContrast may
        // overwrite it, if the setting for the kind of original asks for that.
        if (motive == kLandscapeMotive || motive == kSkinTonesMotive ||
            motive >= kFirstStoredMotive) {
            return false;
        }
        return (m_input.transparent ? m_settings.autoContrastTransp : m_settings.autoContrast) != 0;
    }

    // The number of levels that hold the darker half of the pixels.
    int MedianLevel(int channel) const {
        int64_t sum = 0;
        int level = 0;
        while (level < 256 && sum < m_pixels / 2) sum += Counts(channel)[level++];
        // One more than the level where half is reached: if all pixels lie at 120, the result is
        // 121.
        return level;
    }

    // Measures how far the median lies from the centre between the points, in steps of -20 to 20,
    // and gives every channel the mean of these values, so that the middle tone itself adds no
    // cast.
    void FindMiddleTones() {
        const bool usesFilmCurve =
            !m_input.fullToneRange && IsNegative() && m_settings.internalNegativeNikon == 0;
        const bool limitsSlope = m_settings.specialLimitGammaslope != 0;
        double filmSum = 0;
        std::array<int, 4> middle{};
        for (int c = m_first; c <= m_last; ++c) {
            const int half = (m_highlight[c] - m_shadow[c]) / 2;
            // Points that coincide or are a single level apart would lead to a division by zero.
            // The channel then adds 0 but still counts in the mean.
            if (half <= 0) continue;
            const int median = MedianLevel(c);
            if (usesFilmCurve) {
                const int level = std::clamp(median, m_shadow[c], m_highlight[c]);
                // The film curve adds up the distances of all channels as shares of half the
                // range; the second loop turns their mean into steps.
                filmSum += static_cast<double>(level - m_shadow[c] - half) / half;
            } else {
                // Points 20 and 220 have half 100. A median of 90 gives 20 * (90 - 100 - 20) / 100
                // = -6, one of 150 gives 6. With the settings at 0 and the default base factors,
                // both factors are 1 and these values stay.
                const double ratio = 20.0 * (median - half - m_shadow[c]) / half;
                const double factor =
                    ratio < 0
                        ? (m_settings.autoMiddleFactorLight / 10 + m_input.lightBaseFactor) / -3
                        : (m_settings.autoMiddleFactorShadow / 10 + m_input.shadowBaseFactor) / 3;
                // Bounded before the cast, since a double beyond the range of int can't be
                // converted; the real limit follows below.
                middle[c] = static_cast<int>(std::clamp(factor * ratio, -1000.0, 1000.0));
            }
        }
        int sum = 0;
        for (int c = m_first; c <= m_last; ++c) {
            if (usesFilmCurve)
                middle[c] = static_cast<int>(filmSum / Channels() * kFilmSteps + 0.5);
            // Halved before the limit is applied: -60 becomes -30 and then -20, not -10.
            if (limitsSlope && middle[c] < 0) middle[c] /= 2;
            middle[c] = std::clamp(middle[c], -20, 20);
            sum += middle[c];
        }
        for (int c = m_first; c <= m_last; ++c) {
            ToneChannelBlock& block = m_frame.toneBlocks[c];
            block.middle = static_cast<int16_t>(sum / Channels());
            block.logarithmicMiddle = limitsSlope && block.middle < 0 ? 0 : 1;
        }
    }

    // Moves the points of the channels together as far as the cast is to stay.
    void ShareCast(const CastChoice& cast) {
        // Colour only: entry 0 is left out because it is unused there and its zero would always be
        // the darkest shadow.
        const int shadow = *std::min_element(m_shadow.begin() + 1, m_shadow.end());
        const int highlight = *std::max_element(m_highlight.begin() + 1, m_highlight.end());
        const int removal = m_input.levelsOnly ? 100 : m_frame.colorCastRemoval;
        for (int c = m_first; c <= m_last; ++c) {
            // At 100 each channel keeps its points, at 0 all share the darkest shadow and the
            // brightest highlight. Shadows 10, 20 and 30 become 10, 15 and 20 at 50.
            m_shadow[c] = shadow + (m_shadow[c] - shadow) * removal / 100;
            m_highlight[c] = highlight + (m_highlight[c] - highlight) * removal / 100;
            // keepShadows counts only without keepHighlights; if both are set, just the highlights
            // are made equal. keepAll does it for both ends.
            if (cast.keepAll || (!cast.keepHighlights && cast.keepShadows)) m_shadow[c] = shadow;
            if (cast.keepAll || cast.keepHighlights) m_highlight[c] = highlight;
        }
    }

    // The more the levels crowd around the middle, the more contrast; none where the middle lies on
    // a set point.
    void FindContrast() {
        // Turns the middle tone of -20 to 20 into a level of 0 to 255; 0 lies at 127.5. The first
        // channel will do, as FindMiddleTones gave all the same value.
        const double middle = (m_frame.toneBlocks[m_first].middle + 20) * 255 / 40.0;
        double sum = 0;
        bool isDefined = true;
        for (int c = m_first; c <= m_last; ++c) {
            for (int level = 0; level < 256; ++level) {
                const int32_t count = Counts(c)[level];
                if (count <= 0) continue;
                // Each level is measured against the distance from the middle to the point on its
                // own side, so 1 means it lies on the point, and levels outside count more.
                const double width =
                    level < middle ? middle - m_shadow[c] : m_highlight[c] - middle;
                // One occupied level with no width is enough to make the contrast 0 for all
                // channels.
                isDefined &= width != 0;
                const double distance = width != 0 ? (level - middle) / width : 0;
                sum += count * distance * distance;
            }
        }
        const double spread = std::sqrt(sum / (static_cast<double>(Channels()) * m_pixels)) - 0.25;
        // A spread of 0 or less gives the most, 40. If all pixels lie on the points, the root is
        // 1, the spread 0.75, and 40 / 4.75 + 0.5 is cut to 8.
        const double contrast = isDefined ? 40 / (std::max(spread, 0.0) * 5 + 1) + 0.5 : 0;
        for (int c = m_first; c <= m_last; ++c) {
            m_frame.toneBlocks[c].contrast = static_cast<int16_t>(contrast);
        }
    }

    // References only: the object must not outlive the arguments of ComputeAutoLevels, which keeps
    // it for a single call.
    const LevelHistograms& m_histograms;
    const AutoLevelsInput& m_input;
    const GeneralSettings& m_settings;
    const ResourceFile& m_motives;
    FrameSettings& m_frame;
    int m_first;
    int m_last;
    int64_t m_pixels = 0;
    std::array<int, 4> m_shadow{};
    std::array<int, 4> m_highlight{};
};

}  // namespace

bool ComputeAutoLevels(const LevelHistograms& histograms, const AutoLevelsInput& input,
                       const GeneralSettings& settings, const ResourceFile& motives,
                       FrameSettings& frame) {
    return AutoLevels(histograms, input, settings, motives, frame).Run();
}

}  // namespace qm
