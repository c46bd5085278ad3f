#include "engine/frames/dust_settings.h"

#include "engine/frames/frame_settings.h"

namespace qm {

void SetDefaultDustSettings(DustSettings& settings, int index, bool useInfrared) {
    const bool infrared = useInfrared && index == 1;
    settings.inUse = 1;
    settings.generalRemoval = !infrared;
    settings.scratchRemoval = 0;
    settings.maskName = {};
    settings.intensity = 100;
    settings.correctionExtension = 1;
    settings.defectSize = 1;
    settings.detection = 25;
    settings.defectType = kAllDefects;
    settings.scratchWidth = 5;
    settings.scratchContrast = 5;
    settings.scratchLength = 30;
    settings.scratchContinuity = 4;
    settings.whiteScratches = 1;
    settings.verticalScratches = 1;
    settings.infraredRemoval = infrared;
    settings.infraredDetection = 12;
    settings.infraredDefectSize = 5;
}

void ResetFrameDustSets(FrameSettings& frame, bool imageHasInfrared) {
    frame.dustSetCount = 1;
    frame.dustSetCurrent = 1;
    frame.dustSets = {};
    SetDefaultDustSettings(frame.dustSets[0], 1, imageHasInfrared);
}

bool HasValidDustSets(const FrameSettings& frame) {
    return frame.dustSetCount >= 1 && frame.dustSetCount <= kMaximumDustSets &&
           frame.dustSetCurrent >= 1 && frame.dustSetCurrent <= frame.dustSetCount;
}

}  // namespace qm
