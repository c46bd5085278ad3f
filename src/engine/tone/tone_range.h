// The tone range of a frame: which levels of the picture become black and white, how bright these
// come out, and how far the finished picture is compressed. Here stand the limits that its six
// levels set to each other, for typed and for dragged values, the marks of the middle tones, and
// the degree to which a colour cast is removed. The histogram dialog edits them in the master tone
// record.
#pragma once

#include <array>
#include <cstdint>

#include "engine/frames/tone_channel_block.h"

namespace qm {

struct FrameSettings;

using ToneLevel = int16_t ToneChannelBlock::*;
inline constexpr ToneLevel kInputShadow = &ToneChannelBlock::shadowPoint;
inline constexpr ToneLevel kInputHighlight = &ToneChannelBlock::highlightPoint;
inline constexpr ToneLevel kOutputShadow = &ToneChannelBlock::minimumOutput;
inline constexpr ToneLevel kOutputHighlight = &ToneChannelBlock::maximumOutput;
inline constexpr ToneLevel kCompressionShadow = &ToneChannelBlock::compressionShadow;
inline constexpr ToneLevel kCompressionHighlight = &ToneChannelBlock::compressionHighlight;

struct LevelLimits {
    int lowest = 0;
    int highest = 255;
    bool operator==(const LevelLimits&) const = default;
};
// What a person may type, beside the present other values.
LevelLimits TypedLimits(const ToneChannelBlock& tones, ToneLevel level);
// Sets a dragged level inside its limits. The compression encloses the output all the time: its
// value on the same side follows, and returns to where it was in `start` when the drag does.
void DragToneLevel(ToneChannelBlock& tones, const ToneChannelBlock& start, ToneLevel level,
                   int value);

// Typed values may leave the compression inside the output. Then the typed ones hold: these put the
// others right and answer whether they had to.
bool WidenCompression(ToneChannelBlock& tones);
bool NarrowOutput(ToneChannelBlock& tones);

// The middle value (-20 ... 20) has its mark between the input levels.
int MidValueToLevel(int middle, int shadow, int highlight);
double LevelToMidValue(double level, int shadow, int highlight);
inline constexpr int kMostMiddle = 20;

enum class ChannelMark { kShadow, kHighlight, kMiddle };
// Moves a mark of one channel by `distance` levels from where it was in `start`.
void DragChannelMark(ToneChannelBlock& block, const ToneChannelBlock& start, ChannelMark mark,
                     int distance);

// Levels shown as ink, in percent, and the level for an ink that was typed, in whole percents.
int LevelToInk(int level);
int InkToLevel(int ink);
LevelLimits InkLimits(const LevelLimits& levels);

// Between the range that all colours share, which keeps a colour cast, and one for each of them,
// which removes it.
class CastRemoval {
 public:
    // From a frame whose colours each have their own range.
    explicit CastRemoval(const FrameSettings& measured);
    void Apply(int percent, FrameSettings& frame) const;
    // Whether the frame's colours have the ranges of this percentage.
    bool IsApplied(int percent, const FrameSettings& frame) const;

 private:
    struct Range {
        int shadow;
        int highlight;
    };
    Range RangeOf(size_t color, int percent) const;

    Range m_shared;
    std::array<Range, 3> m_own;
};

}  // namespace qm
