#include "engine/retouch/dust/dust_sets.h"

#include <algorithm>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

// Brings all values into the ranges that the dialog has.
void LimitDustSettings(DustSettings& settings) {
    const auto limit = [](int32_t& value, int32_t lowest, int32_t highest) {
        value = std::clamp(value, lowest, highest);
    };
    settings.maskName.back() = 0;
    limit(settings.intensity, 1, 100);
    limit(settings.correctionExtension, 0, 4);
    limit(settings.defectSize, 1, 12);
    limit(settings.detection, 1, 100);
    limit(settings.defectType, kAllDefects, kWhiteDefects);
    limit(settings.scratchWidth, 1, 10);
    limit(settings.scratchContrast, 1, 50);
    limit(settings.scratchLength, 5, 200);
    limit(settings.scratchContinuity, 0, 10);
    limit(settings.infraredDetection, 1, 20);
    settings.infraredDefectSize = std::clamp<uint16_t>(settings.infraredDefectSize, 1, 10);
}

}  // namespace

uint8_t NextDustRemovalMode(const FrameSettings& frame, bool hasInfrared) {
    std::vector<uint8_t> modes{kDustOff};
    if (hasInfrared) {
        modes.insert(modes.end(), {kAutomaticInfraredDust, kInfraredDust});
    } else if (!IsUnprocessed(frame)) {
        modes.push_back(kVisibleDust);
    }
    const auto present = std::ranges::find(modes, frame.dustMode);
    // A mode that isn't offered here counts as off.
    const size_t index = present == modes.end() ? 0 : static_cast<size_t>(present - modes.begin());
    return modes[(index + 1) % modes.size()];
}

bool HasDustValues(const FrameSettings& frame) {
    if (frame.bitsPerChannel < 8) return false;
    return frame.dustMode == kInfraredDust ||
           (frame.dustMode == kVisibleDust && !IsUnprocessed(frame));
}

bool HaveEqualDustValues(const DustSettings& a, const DustSettings& b, bool comparesInfrared) {
    DustSettings x = a;
    DustSettings y = b;
    for (DustSettings* settings : {&x, &y}) {
        settings->maskName = {};
        settings->reserved105 = {};
        settings->reserved113 = {};
        settings->reserved122 = {};
        settings->reserved124 = {};
        if (comparesInfrared) continue;
        settings->infraredRemoval = 0;
        settings->infraredDetection = 0;
        settings->infraredDefectSize = 0;
    }
    return x == y;
}

DustSettings PrepareDustSetForRun(const DustSettings& settings, int index, bool isExpert,
                                  bool hasInfrared) {
    DustSettings prepared = settings;
    LimitDustSettings(prepared);
    DustSettings defaults;
    SetDefaultDustSettings(defaults, index, hasInfrared);
    const bool lacksInfrared = prepared.infraredRemoval && !hasInfrared;
    if (lacksInfrared) prepared.infraredRemoval = 0;
    if (prepared.generalRemoval && prepared.infraredRemoval) {
        prepared.generalRemoval = defaults.generalRemoval;
        prepared.scratchRemoval = defaults.scratchRemoval;
        prepared.infraredRemoval = defaults.infraredRemoval;
    }
    if (!isExpert) {
        prepared.scratchRemoval = 0;
        prepared.correctionExtension = defaults.correctionExtension;
        prepared.scratchWidth = defaults.scratchWidth;
        prepared.scratchContrast = defaults.scratchContrast;
        prepared.scratchLength = defaults.scratchLength;
        prepared.scratchContinuity = defaults.scratchContinuity;
        prepared.verticalScratches = defaults.verticalScratches;
    }
    // The set was made for a scan with the channel, and dust is removed by it all the same.
    if (lacksInfrared && !prepared.scratchRemoval) prepared.generalRemoval = 1;
    return prepared;
}

std::vector<DustSettings> PrepareDustSets(const FrameSettings& frame, bool isExpert,
                                          bool hasInfrared) {
    std::vector<DustSettings> sets;
    const int count = std::clamp<int>(frame.dustSetCount, 1, kMaximumDustSets);
    for (int index = 1; index <= count; ++index) {
        const DustSettings& set = frame.dustSets[index - 1];
        if (set.inUse) sets.push_back(PrepareDustSetForRun(set, index, isExpert, hasInfrared));
    }
    return sets;
}

}  // namespace qm
