/*
 * Keeps the six levels of a tone record and the marks of its colour channels within reach of each
 * other, and blends the input ranges of the three colours. Typed values get their limits from
 * TypedLimits, which lets compression and output cross; WidenCompression or NarrowOutput then
 * repairs the pair. Drags start from an untouched copy of the record, `start`, so that a level
 * pushed along comes back when the mouse does. CastRemoval takes its ranges once, from a measured
 * frame, and afterwards only computes from them.
 */
#include "engine/tone/tone_range.h"

#include <algorithm>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

constexpr int kInputGap = 20;   // levels between shadow and highlight
constexpr int kOutputGap = 10;  // between levels of the output

int16_t ToLevel(int value) { return static_cast<int16_t>(value); }

// How far the middle mark can move to each side of `centre`.
double MiddleReach(int highlight, double centre) { return highlight - 10 - centre; }

}  // namespace

// Each output level is held against the compression level of the opposite end, and each
// compression level against the output level of the opposite end. Levels of the same end are left
// unchecked. With a highlight of 200 the shadow may go from 0 to 180.
LevelLimits TypedLimits(const ToneChannelBlock& tones, ToneLevel level) {
    if (level == kInputShadow) return {0, tones.highlightPoint - kInputGap};
    if (level == kInputHighlight) return {tones.shadowPoint + kInputGap, 255};
    if (level == kOutputShadow) return {0, tones.compressionHighlight - kOutputGap};
    if (level == kOutputHighlight) return {tones.compressionShadow + kOutputGap, 255};
    if (level == kCompressionShadow) return {0, tones.maximumOutput - kOutputGap};
    return {tones.minimumOutput + kOutputGap, 255};
}

void DragToneLevel(ToneChannelBlock& tones, const ToneChannelBlock& start, ToneLevel level,
                   int value) {
    LevelLimits limits = TypedLimits(tones, level);
    // A drag must respect both upper levels, since the partner on its own side moves along. With
    // an output highlight of 240 and a compression highlight of 250, neither lower level can pass
    // 230.
    const int lowestTop = std::min(tones.maximumOutput, tones.compressionHighlight) - kOutputGap;
    const int highestBottom = std::max(tones.minimumOutput, tones.compressionShadow) + kOutputGap;
    if (level == kOutputShadow || level == kCompressionShadow) limits.highest = lowestTop;
    if (level == kOutputHighlight || level == kCompressionHighlight) limits.lowest = highestBottom;
    // Levels that stand too close leave no valid value, and std::clamp needs its bounds in order,
    // so the record stays as it is.
    if (limits.lowest > limits.highest) return;
    const int16_t dragged = ToLevel(std::clamp(value, limits.lowest, limits.highest));
    tones.*level = dragged;
    if (level == kOutputShadow) {
        // Taken from `start`, not from the present value: with 10 there, a drag down to 4 pulls
        // the compression to 4, and a drag back up to 30 returns it to 10.
        tones.compressionShadow = std::min(start.compressionShadow, dragged);
    } else if (level == kOutputHighlight) {
        tones.compressionHighlight = std::max(start.compressionHighlight, dragged);
    } else if (level == kCompressionShadow) {
        tones.minimumOutput = std::max(start.minimumOutput, dragged);
    } else if (level == kCompressionHighlight) {
        tones.maximumOutput = std::min(start.maximumOutput, dragged);
    }
}

bool WidenCompression(ToneChannelBlock& tones) {
    const ToneChannelBlock old = tones;
    // Here the output stands and the compression gives way: 12 to 240 around an output of 5 to 250
    // becomes 5 to 250. NarrowOutput would cut the output to 12 to 240 instead.
    tones.compressionShadow = std::min(tones.compressionShadow, tones.minimumOutput);
    tones.compressionHighlight = std::max(tones.compressionHighlight, tones.maximumOutput);
    return tones != old;
}

bool NarrowOutput(ToneChannelBlock& tones) {
    const ToneChannelBlock old = tones;
    tones.minimumOutput = std::max(tones.minimumOutput, tones.compressionShadow);
    tones.maximumOutput = std::min(tones.maximumOutput, tones.compressionHighlight);
    return tones != old;
}

int MidValueToLevel(int middle, int shadow, int highlight) {
    const double centre = (shadow + highlight) / 2.0;
    // For 0 to 255 the centre is 127.5 and the reach 117.5, so -20, 0 and 20 land on levels 10,
    // 128 and 245.
    return static_cast<int>(centre + MiddleReach(highlight, centre) * middle / kMostMiddle + 0.5);
}

double LevelToMidValue(double level, int shadow, int highlight) {
    const double centre = (shadow + highlight) / 2.0;
    const double reach = MiddleReach(highlight, centre);
    // Without any room the mark stands still.
    return reach > 0 ? (level - centre) * kMostMiddle / reach : 0;
}

void DragChannelMark(ToneChannelBlock& block, const ToneChannelBlock& start, ChannelMark mark,
                     int distance) {
    if (mark == ChannelMark::kMiddle) {
        const int middle = std::clamp<int>(start.middle, -kMostMiddle, kMostMiddle);
        // The mark's place comes from the range in `start`, but the new middle value is worked out
        // for the range that `block` has now.
        const int level =
            MidValueToLevel(middle, start.shadowPoint, start.highlightPoint) + distance;
        const double moved = LevelToMidValue(level, block.shadowPoint, block.highlightPoint);
        block.middle =
            ToLevel(static_cast<int>(std::clamp<double>(moved, -kMostMiddle, kMostMiddle)));
        return;
    }
    const bool isShadow = mark == ChannelMark::kShadow;
    const ToneLevel dragged = isShadow ? kInputShadow : kInputHighlight;
    const int other = start.*(isShadow ? kInputHighlight : kInputShadow);
    const int value = start.*dragged + distance;
    // Also for a range that stands the wrong way round.
    const LevelLimits limits = start.*dragged < other
                                   ? LevelLimits{0, std::max(other - kInputGap, 0)}
                                   : LevelLimits{std::min(other + kInputGap, 255), 255};
    // The other mark is read from `start` and isn't moved. With 200 as shadow and 50 as highlight
    // the shadow keeps to its side, 70 to 255.
    block.*dragged = ToLevel(std::clamp(value, limits.lowest, limits.highest));
}

int LevelToInk(int level) { return static_cast<int>((255 - level) / 2.55 + 0.5); }
int InkToLevel(int ink) { return static_cast<int>((100 - ink) * 2.55); }

LevelLimits InkLimits(const LevelLimits& levels) {
    const auto ink = [](int level) { return 100 - static_cast<int>(level / 2.55 + 0.5); };
    // More ink means a lower level, so the ends change places: levels 0 to 180 become inks 29 to
    // 100.
    return {ink(levels.highest), ink(levels.lowest)};
}

// The shared range starts inside out, so that the first colour replaces both ends; it ends up as
// the widest of the three.
CastRemoval::CastRemoval(const FrameSettings& measured) : m_shared{255, 0} {
    for (size_t color = 0; color < m_own.size(); ++color) {
        const ToneChannelBlock& block = measured.toneBlocks[kRedTone + color];
        m_own[color] = {block.shadowPoint, block.highlightPoint};
        m_shared.shadow = std::min(m_shared.shadow, m_own[color].shadow);
        m_shared.highlight = std::max(m_shared.highlight, m_own[color].highlight);
    }
}

CastRemoval::Range CastRemoval::RangeOf(size_t color, int percent) const {
    const Range own = m_own[color];
    // 0 percent gives the shared range and 100 the colour's own. With a shared shadow of 10 and an
    // own one of 30, 50 percent gives 20; fractions are cut off.
    return {m_shared.shadow + percent * (own.shadow - m_shared.shadow) / 100,
            m_shared.highlight + percent * (own.highlight - m_shared.highlight) / 100};
}

void CastRemoval::Apply(int percent, FrameSettings& frame) const {
    for (size_t color = 0; color < m_own.size(); ++color) {
        const Range range = RangeOf(color, percent);
        frame.toneBlocks[kRedTone + color].shadowPoint = ToLevel(range.shadow);
        frame.toneBlocks[kRedTone + color].highlightPoint = ToLevel(range.highlight);
    }
}

bool CastRemoval::IsApplied(int percent, const FrameSettings& frame) const {
    for (size_t color = 0; color < m_own.size(); ++color) {
        const Range range = RangeOf(color, percent);
        const ToneChannelBlock& block = frame.toneBlocks[kRedTone + color];
        // An exact comparison works because Apply gets its levels from the same RangeOf, with the
        // same rounding.
        if (block.shadowPoint != range.shadow || block.highlightPoint != range.highlight)
            return false;
    }
    return true;
}

}  // namespace qm
