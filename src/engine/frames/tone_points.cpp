/*
 * Works out where the seven tone points of a gradation lie once contrast, brightness and middle
 * act on them, and undoes that to find the values to store. The recompute functions apply this
 * pair to the shared master tone record: they take effective points, correct them there and store
 * the inverse. An edit of a colour frame begins with the averages of the selected channels in the
 * master and ends by adding the master's change to each of them, so the caller must keep a copy of
 * the master from before the edit.
 */
#include "engine/frames/tone_points.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/math/spline.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/master_tone_record.h"

namespace qm {
namespace {

constexpr int kPoints = 7;
constexpr int kSmallestStep = 6;  // between two effective positions

// How far a middle value of -20 or 20 moves each point.
constexpr int kDarkerLogShift[kPoints] = {0, 10, 8, 4, 0, 0, 0};
constexpr int kDarkerLogOffset[kPoints] = {0, -29, -47, -41, -25, -14, 0};
constexpr int kLighterLogShift[kPoints] = {0, 0, 0, 15, 9, 7, 0};
constexpr int kLighterLogOffset[kPoints] = {0, 20, 36, 55, 34, 21, 0};
constexpr int kDarkerOffset[kPoints] = {0, -11, -23, -33, -23, -14, 0};
constexpr int kLighterOffset[kPoints] = {0, 15, 24, 31, 29, 17, 0};

// The output is stretched by the gain around 128 and then offset; the defaults change nothing.
struct Bend {
    double gain = 1;  // around the middle level 128
    int shift = 0;    // of the position
    int offset = 0;   // of the output
};

// Only the gain depends on the position, so a caller that wants to undo a bend has to pass the
// same stored position again.
Bend FindBend(int index, int position, const ToneChannelBlock& block) {
    Bend bend;
    // The end points take neither contrast nor middle. Brightness still reaches them, since it is
    // added outside the bend.
    if (index == 0 || index == kPoints - 1) return bend;
    // The weight is 1.5 at position 128, 1 at 80 and 176, and 0.5 at 32 and 224. A contrast of 20
    // thus gives a gain of 1.3 at 128 but 1.1 at 224.
    const double weight = 1.5 - std::abs(position - 128) / 96.0;
    // Channels that are changed one by one and together may get more than a slider gives.
    const auto weighted = [weight](int value) {
        return std::clamp(static_cast<int>(value * weight), -128, 127);
    };
    int contrast = weighted(block.contrast);
    // Point 3 gets the general contrast alone. Each part is limited before it is added, so the sum
    // may exceed 127.
    if (index < 3) contrast += weighted(block.shadowContrast);
    if (index > 3) contrast += weighted(block.highlightContrast);
    bend.gain = 1 + contrast / 100.0;

    const int middle = block.middle;
    if (block.logarithmicMiddle != 0) {
        // Both signs of middle move positions down: point 3 by 4 for -20 and by 15 for 20. A low
        // point may end below 0.
        bend.shift = middle < 0 ? kDarkerLogShift[index] * middle / 20
                                : -(kLighterLogShift[index] * middle / 20);
        bend.offset = middle < 0 ? kDarkerLogOffset[index] * middle / 20
                                 : -(kLighterLogOffset[index] * middle / 20);
    } else {
        // A negative middle raises the output, a positive one lowers it. Multiplying before the
        // integer division keeps values under 20 effective: -10 at point 3 gives -33 * -10 / 20 =
        // 16.
        bend.offset = middle < 0 ? kDarkerOffset[index] * middle / 20
                                 : -(kLighterOffset[index] * middle / 20);
    }
    return bend;
}

// Points are stored unsigned, but may lie below 0: contrast and brightness bring them back into the
// range, and changes of all channels together move them beyond it.
int Signed(int stored) { return static_cast<int16_t>(stored); }

// Where a point will be when the frame is read again: places beyond the ends are only kept while it
// is edited, so that moving all channels back gives the old ones.
int PlaceOf(int stored) { return std::clamp(Signed(stored), 0, 255); }

bool IsSelected(size_t channel) { return (gChannelSelection >> channel & 1) != 0; }

// Moves a (low, high) pair by what changed in the master, keeps the two `gap` apart, and each of
// them on its side of a neighbouring value.
struct PairLimits {
    int gap;
    int lowBelow;   // the low value stays at or below this
    int highAbove;  // the high value stays at or above this
};

int16_t Limited(int value) { return static_cast<int16_t>(std::clamp(value, 0, 255)); }

// The gap and the neighbours bind only a value that changes, so an unrelated edit doesn't push a
// close pair apart. With a gap of 20, raising a low of 0 by 240 under a high of 255 ends at 235.
void MovePair(int16_t& low, int16_t& high, int lowChange, int highChange, PairLimits limits) {
    int newLow = low + lowChange;
    int newHigh = high + highChange;
    if (lowChange != 0) newLow = std::min({newLow, newHigh - limits.gap, limits.lowBelow});
    if (highChange != 0) newHigh = std::max({newHigh, newLow + limits.gap, limits.highAbove});
    low = Limited(newLow);
    high = Limited(newHigh);
}

void MoveBlock(ToneChannelBlock& block, const ToneChannelBlock& from, const ToneChannelBlock& to) {
    constexpr int kFree = 32767;
    const auto change = [&](auto field) { return to.*field - from.*field; };
    const auto move = [&](auto field) {
        auto& value = block.*field;
        value = static_cast<std::remove_reference_t<decltype(value)>>(value + change(field));
    };
    for (int i = 0; i < kPoints; ++i) {
        // A sum below 0 wraps in the unsigned store and is read back signed: 10 moved by -15
        // becomes 65531, read as -5, and a later +15 restores 10.
        block.outputs[i] =
            static_cast<uint16_t>(block.outputs[i] + to.outputs[i] - from.outputs[i]);
        block.inputs[i] = static_cast<uint16_t>(block.inputs[i] + to.inputs[i] - from.inputs[i]);
    }
    MovePair(block.shadowPoint, block.highlightPoint, change(&ToneChannelBlock::shadowPoint),
             change(&ToneChannelBlock::highlightPoint), {20, kFree, -kFree});
    // Output and compression limits hold each other 10 levels apart, crosswise. This call uses the
    // compression values from before the change, the next one the outputs just moved, so their
    // order decides which pair gives way.
    MovePair(block.minimumOutput, block.maximumOutput, change(&ToneChannelBlock::minimumOutput),
             change(&ToneChannelBlock::maximumOutput),
             {10, block.compressionHighlight - 10, block.compressionShadow + 10});
    MovePair(block.compressionShadow, block.compressionHighlight,
             change(&ToneChannelBlock::compressionShadow),
             change(&ToneChannelBlock::compressionHighlight),
             {10, block.maximumOutput - 10, block.minimumOutput + 10});
    // Gamma moves by the difference, not the ratio: a master going from 1.0 to 1.2 takes a channel
    // from 1.5 to 1.7.
    move(&ToneChannelBlock::gamma);
    move(&ToneChannelBlock::contrast);
    move(&ToneChannelBlock::brightness);
    move(&ToneChannelBlock::middle);
    move(&ToneChannelBlock::highlightContrast);
    move(&ToneChannelBlock::shadowContrast);
}

}  // namespace

// With contrast 20 alone, point 5 at position 224 and output 224 has a gain of 1.1 and comes to
// 1.1 * 96 + 128 = 233.6, cut to 233. The returned position is not limited.
TonePoint ComputeTonePoint(int index, int output, int position, const ToneChannelBlock& block) {
    position = PlaceOf(position);
    const Bend bend = FindBend(index, position, block);
    const double distance = Signed(output) - 128;
    const double value = bend.gain * distance + block.brightness + 128 + bend.offset;
    return {position + bend.shift, static_cast<int>(std::clamp(value, 0.0, 255.0))};
}

// Undoes the steps in reverse order. Fractions are cut both ways, so a level can be lost: 233 from
// a gain of 1.1 comes back as 223, not 224.
TonePoint InverseTonePoint(int index, int output, int position, const ToneChannelBlock& block) {
    const Bend bend = FindBend(index, PlaceOf(position), block);
    const double offset = output - block.brightness - bend.offset - 128;
    // Without any contrast left every output would do.
    const double value = bend.gain != 0 ? offset / bend.gain + 128 : 128;
    return {position - bend.shift, static_cast<int>(value)};
}

void RecomputeTonePoints() {
    ToneChannelBlock& master = WritableMasterToneRecord();
    int previous = master.inputs[0];
    for (int i = 1; i < kPoints - 1; ++i) {
        int position = ComputeTonePoint(i, master.outputs[i], master.inputs[i], master).position;
        // Each point is measured against the one before it after that one was moved, so a push can
        // travel upwards. Effective positions 32 and 34 become 32 and 38.
        position = std::max(position, previous + kSmallestStep);
        master.inputs[i] = static_cast<uint16_t>(
            std::max(0, InverseTonePoint(i, master.outputs[i], position, master).position));
        previous = position;
    }
}

// The curve runs through effective points, not stored ones, so each result has to go back through
// the inverse before it is stored.
void RecomputeEnabledTonePoints() {
    ToneChannelBlock& master = WritableMasterToneRecord();
    std::vector<uint16_t> positions;
    std::vector<uint16_t> values;
    std::array<int, kPoints> shifted;
    for (int i = 0; i < kPoints; ++i) {
        const TonePoint point = ComputeTonePoint(i, master.outputs[i], master.inputs[i], master);
        shifted[i] = point.position;
        // A nonzero entry marks an active point, which shapes the curve and is not changed itself.
        if (gTonePointLocks[i] == 0) continue;
        positions.push_back(static_cast<uint16_t>(std::max(0, point.position)));
        values.push_back(static_cast<uint16_t>(point.value));
    }
    if (positions.size() < 2) return;

    // One entry for each input level from the first active point to the last.
    const int first = positions.front();
    // Keeps at least two entries in the curve, even if the last active point lies at or below the
    // first.
    const int last = std::max<int>(positions.back(), first + 1);
    std::vector<uint8_t> curve(last - first + 1);
    BuildSplineTable(positions, values, curve);
    for (int i = 0; i < kPoints; ++i) {
        if (gTonePointLocks[i] != 0) continue;
        // Inactive points outside the active range take the curve's value at its nearer end.
        const int value = curve[std::clamp(shifted[i], first, last) - first];
        master.outputs[i] =
            static_cast<uint16_t>(InverseTonePoint(i, value, master.inputs[i], master).value);
    }
}

void AverageChannelTones(const FrameSettings& frame) {
    if (frame.imageKind != kColorImageKind) {
        WritableMasterToneRecord() = frame.toneBlocks[kMasterTone];
        return;
    }
    std::vector<const ToneChannelBlock*> blocks;
    for (size_t channel = 1; channel < frame.toneBlocks.size(); ++channel) {
        if (IsSelected(channel)) blocks.push_back(&frame.toneBlocks[channel]);
    }
    // With no channel selected the master keeps its former content.
    if (blocks.empty()) return;

    const auto count = static_cast<int>(blocks.size());
    // The sum has the type that the reader returns. The 16-bit fields are therefore read as int,
    // or adding channels could overflow.
    const auto mean = [&](auto read) {
        auto sum = read(*blocks[0]);
        for (int i = 1; i < count; ++i) sum += read(*blocks[i]);
        return sum / count;
    };
    ToneChannelBlock& master = WritableMasterToneRecord();
    for (int i = 0; i < kPoints; ++i) {
        // Mean positions are limited to 0..255, while mean outputs may stay outside and keep their
        // sign.
        master.inputs[i] = static_cast<uint16_t>(
            std::clamp(mean([i](auto& block) { return Signed(block.inputs[i]); }), 0, 255));
        master.outputs[i] =
            static_cast<uint16_t>(mean([i](auto& block) { return Signed(block.outputs[i]); }));
    }
    for (const auto field :
         {&ToneChannelBlock::shadowPoint, &ToneChannelBlock::highlightPoint,
          &ToneChannelBlock::minimumOutput, &ToneChannelBlock::maximumOutput,
          &ToneChannelBlock::compressionShadow, &ToneChannelBlock::compressionHighlight,
          &ToneChannelBlock::contrast, &ToneChannelBlock::brightness, &ToneChannelBlock::middle,
          &ToneChannelBlock::highlightContrast, &ToneChannelBlock::shadowContrast}) {
        master.*field =
            static_cast<int16_t>(mean([field](auto& block) { return int{block.*field}; }));
    }
    master.gamma = mean([](auto& block) { return block.gamma; });
    const auto logarithmic = std::count_if(
        blocks.begin(), blocks.end(), [](auto* block) { return block->logarithmicMiddle != 0; });
    // A tie counts as set: one of two channels is enough, one of three is not.
    master.logarithmicMiddle = 2 * logarithmic >= count ? 1 : 0;
}

// The span points into the frame, so writing through it changes the frame, which must outlive it.
std::span<ToneChannelBlock> TonesInUse(FrameSettings& frame) {
    const std::span blocks(frame.toneBlocks);
    return frame.imageKind == kColorImageKind ? blocks.subspan(kRedTone) : blocks.first(1);
}

ToneChannelBlock ConvertOldToneRecord(std::span<const uint8_t, kOldToneRecordSize> record) {
    ToneChannelBlock block;
    auto* bytes = reinterpret_cast<uint8_t*>(&block);
    std::fill_n(bytes, sizeof(block), uint8_t{0});
    // Bytes 0 to 58 lie as in the present block and end with logarithmicMiddle. Byte 59 is
    // skipped, and the next four hold the two compression limits; the grey balance stays 0.
    std::copy_n(record.begin(), 59, bytes);
    std::copy_n(record.begin() + 60, 4, bytes + 60);
    block.curveVersion = 1;
    return block;
}

void ApplyMasterToneToChannels(const ToneChannelBlock& previous, FrameSettings& frame) {
    if (frame.imageKind != kColorImageKind) {
        frame.toneBlocks[kMasterTone] = gMasterToneRecord;
        return;
    }
    for (size_t channel = 1; channel < frame.toneBlocks.size(); ++channel) {
        if (IsSelected(channel)) MoveBlock(frame.toneBlocks[channel], previous, gMasterToneRecord);
    }
}

}  // namespace qm
