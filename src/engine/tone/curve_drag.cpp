#include "engine/tone/curve_drag.h"

#include <algorithm>
#include <cmath>

#include "engine/frames/master_tone_record.h"

namespace qm {
namespace {

constexpr int kLast = 6;
// Levels between neighbouring points, so that each can be taken hold of.
constexpr int kGapBelow = 6, kGapAbove = 4;

int NextActivePoint(int index, int step) {
    do {
        index += step;
    } while (index > 0 && index < kLast && gTonePointLocks[index] == 0);
    return index;
}

// The inactive points between a fixed one and the dragged one.
void KeepProportions(const ToneChannelBlock& start, int fixed, int dragged) {
    ToneChannelBlock& master = WritableMasterToneRecord();
    const auto before = [&](int point) { return int{start.inputs[point]}; };
    const int end = master.inputs[fixed];
    const int oldDistance = before(dragged) - before(fixed);
    const int newDistance = master.inputs[dragged] - end;
    if (oldDistance == 0) return;
    for (int point = std::min(fixed, dragged) + 1; point < std::max(fixed, dragged); ++point) {
        const double distance =
            static_cast<double>(newDistance) * (before(point) - before(fixed)) / oldDistance;
        const int lower = master.inputs[point - 1];
        master.inputs[point] = static_cast<uint16_t>(std::clamp(
            std::max(end + static_cast<int>(std::lround(distance)), lower + kGapBelow), 0, 255));
    }
}

}  // namespace

void DragTonePoint(const ToneChannelBlock& start, int index, TonePoint place) {
    ToneChannelBlock& master = WritableMasterToneRecord();
    const auto k = static_cast<size_t>(index);
    const int below = NextActivePoint(index, -1), above = NextActivePoint(index, 1);
    if (index > 0 && index < kLast) {
        // Room for the inactive points in between too.
        const int lowest = master.inputs[below] + (index - below) * kGapBelow;
        const int highest = master.inputs[above] - (above - index - 1) * kGapBelow - kGapAbove;
        const int input = InverseTonePoint(index, 0, place.position, master).position;
        if (lowest <= highest) {
            master.inputs[k] = static_cast<uint16_t>(std::clamp(input, lowest, highest));
        }
        KeepProportions(start, below, index);
        KeepProportions(start, above, index);
    }
    const int output = std::clamp(place.value, 0, 255);
    master.outputs[k] =
        static_cast<uint16_t>(InverseTonePoint(index, output, master.inputs[k], master).value);
    RecomputeEnabledTonePoints();
}

}  // namespace qm
