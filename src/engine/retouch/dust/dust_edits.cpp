#include "engine/retouch/dust/dust_edits.h"

#include <algorithm>
#include <utility>

#include "engine/frames/frame_settings.h"
#include "engine/retouch/dust/dust_sets.h"

namespace qm {

DustSettings& CurrentDustSet(FrameSettings& frame) {
    return frame.dustSets[frame.dustSetCurrent - 1];
}

DustSettings DefaultDustSet(int index, bool usesInfrared) {
    DustSettings defaults;
    SetDefaultDustSettings(defaults, index, usesInfrared);
    return defaults;
}

void RepairDustSets(FrameSettings& frame, bool isExpert, bool usesInfrared) {
    frame.dustSetCount = std::clamp<int16_t>(frame.dustSetCount, 1, kMaximumDustSets);
    frame.dustSetCurrent = std::clamp<int16_t>(frame.dustSetCurrent, 1, frame.dustSetCount);
    for (int index = 1; index <= frame.dustSetCount; ++index) {
        DustSettings& set = frame.dustSets[index - 1];
        constexpr bool kKeepsExpertValues = true;
        set = PrepareDustSetForRun(set, index, kKeepsExpertValues, usesInfrared);
        set.inUse = 1;
        const bool removesScratches = isExpert && set.scratchRemoval;
        if (!set.generalRemoval && !removesScratches && !set.infraredRemoval) {
            set.generalRemoval = 1;
        }
    }
}

bool AddDustSet(FrameSettings& frame, bool usesInfrared) {
    if (frame.dustSetCount == kMaximumDustSets) return false;
    frame.dustSetCurrent = ++frame.dustSetCount;
    CurrentDustSet(frame) = DefaultDustSet(frame.dustSetCurrent, usesInfrared);
    return true;
}

bool DeleteDustSet(FrameSettings& frame) {
    if (frame.dustSetCount == 1) return false;
    const auto deleted = frame.dustSets.begin() + frame.dustSetCurrent - 1;
    std::rotate(deleted, deleted + 1, frame.dustSets.begin() + frame.dustSetCount);
    frame.dustSets[--frame.dustSetCount] = {};
    frame.dustSetCurrent = std::min(frame.dustSetCurrent, frame.dustSetCount);
    return true;
}

bool MoveDustSet(FrameSettings& frame, int step) {
    const int target = frame.dustSetCurrent + step;
    if (target < 1 || target > frame.dustSetCount) return false;
    std::swap(CurrentDustSet(frame), frame.dustSets[target - 1]);
    frame.dustSetCurrent = static_cast<int16_t>(target);
    return true;
}

void ResetDustSet(FrameSettings& frame, bool usesInfrared) {
    ReplaceDustSet(frame, DefaultDustSet(frame.dustSetCurrent, usesInfrared));
}

void ReplaceDustSet(FrameSettings& frame, const DustSettings& values) {
    DustSettings& set = CurrentDustSet(frame);
    const auto mask = set.maskName;
    set = values;
    set.maskName = mask;
}

void SwitchDustRemoval(DustSettings& set, DustRemoval removal, bool isOn, bool isExpert,
                       bool usesInfrared) {
    if (removal == DustRemoval::kInfrared) {
        set.infraredRemoval = isOn;
        set.generalRemoval = !isOn;
        if (isOn) set.scratchRemoval = 0;
        return;
    }
    const bool isGeneral = removal == DustRemoval::kGeneral;
    (isGeneral ? set.generalRemoval : set.scratchRemoval) = isOn;
    const bool isAnyOn = set.generalRemoval || (isExpert && set.scratchRemoval);
    if (!isAnyOn) set.scratchRemoval = 0;
    set.infraredRemoval = !isAnyOn && usesInfrared;
    if (isAnyOn || set.infraredRemoval) return;
    (isGeneral && isExpert ? set.scratchRemoval : set.generalRemoval) = 1;
}

}  // namespace qm
